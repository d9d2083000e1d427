/**
 * Tells what is at a point of the map. What the network knows comes later than the rest. While the panel is open, it goes
 * with the time: by the daylight left, people decide when to turn back.
 */
import { Marker } from 'maplibre-gl';
import { formatCoordinateAs } from '../../core/geo/coordinate-format';
import { getMagneticDeclination } from '../../core/geo/declination';
import { feetPerMetre } from '../../core/geo/elevations';
import type { LatLng } from '../../core/geo/lat-lng';
import { coordFormats } from '../../core/geo/units';
import { formatNumber } from '../../core/i18n/locale-formatting';
import { onLocaleChange, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { runLater } from '../../core/timing';
import { centreInFreeView, keepInFreeView } from '../../map/camera/free-view';
import { wrapPoint } from '../../map/input/map-click';
import { currentMap } from '../../map/map-view';
import { startAdd } from '../../objects/drawing/drawing-tools';
import { resetDrawingTools } from '../../objects/drawing/tool-control';
import { activeTool, addToolModes, sketch } from '../../objects/drawing/tool-state';
import { openDirectionsTo } from '../../objects/store/item-hooks';
import { lookupElevations } from '../../terrain/elevation/elevation-lookup';
import { draw, html, icon, nothing } from '../../ui/markup';
import { closePanel, openPanel } from '../../ui/sheets';
import { fetchCurrentWeather, type WeatherReading } from '../conditions/current-weather';
import { fetchTideForecast, formatTideTime, type TideForecast } from '../conditions/tides';
import { infoNote, infoRow, tideRowsHtml, weatherRowHtml } from './rows';
import { moonRows, sunRows } from './sky-rows';
import './point-info.css';

const closestZoom = 15;
const minute = 60_000; // ms
/** For so long, weather and tides are those of now. */
const freshness = 15 * minute;

/** What is known of one point. Answers are undefined until they are there, and null when there is none. */
type PointInfo = {
  point: LatLng;
  zoom: number;
  isOnline: boolean;
  elevation?: number | null;
  weather?: WeatherReading | null;
  tide?: TideForecast | null;
  /** When the weather and the tide were last asked for. */
  askedAt: number;
  /** When each answer arrived. */
  readAt: { elevation?: number; weather?: number; tide?: number };
  /** Shows which point it is, and is taken off when the panel moves on. */
  mark?: Marker;
  stop: AbortController;
};

const state = moduleState(() => ({
  shown: null as PointInfo | null,
  /** Ends the waiting for the next minute. */
  cancelNext: () => {},
}));

export function showPointInfo(place: LatLng): void {
  exitPointInfo(true);
  forgetPoint();
  const point = wrapPoint(place);
  const map = currentMap();
  const shown: PointInfo = {
    point,
    zoom: map?.getZoom() ?? 0,
    isOnline: isOnline(),
    askedAt: Number.NEGATIVE_INFINITY,
    readAt: {},
    stop: new AbortController(),
  };
  if (map) shown.mark = new Marker({ element: makeMark() }).setLngLat(point).addTo(map as never);
  state.shown = shown;
  render();
  openPanel('pointInfoPanel');
  document.getElementById('pointInfoContent')?.scrollTo(0, 0);
  keepInFreeView(point, 'pointInfoPanel');
  ask(shown);
  followTime(shown);
}

const makeMark = (): HTMLElement => Object.assign(document.createElement('div'), { className: 'pi-mark' });

function forgetPoint(): void {
  state.cancelNext();
  state.shown?.stop.abort();
  state.shown?.mark?.remove();
  state.shown = null;
}

function ask(shown: PointInfo): void {
  const { lat, lng } = shown.point;
  shown.isOnline = isOnline();
  if (shown.elevation == null) {
    const answer = lookupElevations([[lat, lng]], shown.stop.signal);
    void fill(
      shown,
      'elevation',
      answer.then(([metres]) => metres),
    );
  }
  if (!shown.isOnline) return;
  shown.askedAt = Date.now();
  void fill(shown, 'weather', fetchCurrentWeather(lat, lng));
  void fill(shown, 'tide', fetchTideForecast(lat, lng));
}

/** What is known stays when a later answer fails. One that comes when the panel shows another point is drawn nowhere. */
async function fill<Name extends keyof PointInfo['readAt']>(
  shown: PointInfo,
  name: Name,
  answer: Promise<PointInfo[Name]>,
): Promise<void> {
  try {
    shown[name] = await answer;
    shown.readAt[name] = Date.now();
  } catch {
    shown[name] ??= null as PointInfo[Name];
  }
  if (state.shown === shown) render();
}

function followTime(shown: PointInfo): void {
  state.cancelNext = runLater(() => {
    if (isOnline() && Date.now() - shown.askedAt >= freshness) ask(shown);
    render();
    followTime(shown);
  }, minute);
}

function render(): void {
  const { shown } = state;
  if (!shown) return;
  const { point, tide, readAt } = shown;
  draw(
    'pointInfoContent',
    html`
      <div class="pi-actions">
        <button type="button" class="ui-btn" @click=${centreOnPoint}>
          ${icon('br_center')} ${translateText('Center map')}
        </button>
        ${
          openDirectionsTo.exists()
            ? html`<button type="button" class="ui-btn" @click=${() => openDirectionsTo(point.lat, point.lng, '')}>
                ${icon('send')} ${translateText('Directions')}
              </button>`
            : nothing
        }
      </div>
      ${section(translateText('Position'), positionRows(shown))}
      ${section(translateText('Sun & daylight'), sunRows(point))}
      ${section(translateText('Elevation'), elevationRow(shown))}
      ${section(withAge(translateText('Weather'), readAt.weather), weatherRow(shown))}
      ${section(translateText('Moon'), moonRows(point))}
      ${tide ? section(withAge(translateText('Tide'), readAt.tide), tideRowsHtml(withoutPast(tide))) : nothing}
    `,
  );
}

const section = (title: string, rows: unknown) => html`<section><h3>${title}</h3>${rows}</section>`;

/** An old answer says from when it is. It gets a minute to be replaced. */
const withAge = (title: string, readAt = Date.now()): string =>
  Date.now() - readAt > freshness + minute ? `${title} · ${formatTideTime(readAt)}` : title;

/** A high water that has passed is no longer the next one. */
function withoutPast(tide: TideForecast): TideForecast {
  const [nextHigh, nextLow] = [tide.nextHigh, tide.nextLow].map((turn) => (turn && turn.t > Date.now() ? turn : null));
  return { ...tide, nextHigh, nextLow };
}

function positionRows({ point, zoom }: PointInfo) {
  const declination = getMagneticDeclination(point.lat, point.lng);
  const east = declination > 0;
  return html`
    ${coordFormats.map((format) => infoRow(format.toUpperCase(), formatCoordinateAs(point, format), 'pi-position'))}
    ${infoRow(translateText('Declination'), `${east ? '+' : ''}${declination.toFixed(1)}° ${east ? 'E' : 'W'}`)}
    ${infoRow(translateText('Zoom'), String(Number(zoom.toFixed(1))))}
  `;
}

function elevationRow({ elevation, isOnline: wasOnline }: PointInfo) {
  if (elevation === undefined) return infoNote(translateText('Loading elevation…'));
  const label = translateText('Elevation');
  if (elevation === null) {
    const reason = wasOnline ? translateText('Unavailable') : translateText('Offline — no cached data');
    return infoRow(label, reason, 'pi-muted');
  }
  const [v, v2] = [elevation * feetPerMetre, elevation].map((value) => formatNumber(Math.round(value)));
  return infoRow(label, translateText('{v} ft / {v2} m', { v, v2 }));
}

function weatherRow({ weather, isOnline: wasOnline }: PointInfo) {
  if (weather) return weatherRowHtml(weather.c, weather.imperial);
  if (!wasOnline) return infoNote(translateText('Weather needs a connection'));
  return infoNote(weather === null ? translateText('Weather unavailable') : translateText('Loading weather…'));
}

function centreOnPoint(): void {
  const zoom = currentMap()?.getZoom() ?? 0;
  if (state.shown) centreInFreeView(state.shown.point, { zoom: Math.max(zoom, closestZoom) });
}

// The tool

const markButton = (isActive: boolean): void => {
  document.getElementById('btnPointInfo')?.classList.toggle('active', isActive);
};

addToolModes({
  pointinfo: {
    icon: 'point_info',
    cursor: 'help',
    hint: () => translateText('Click any point for detailed info'),
    click: showPointInfo,
    cancel: () => markButton(false),
  },
});

/** Switches the tool on or off. */
export async function activatePointInfo(): Promise<void> {
  if (activeTool() === 'pointinfo') {
    resetDrawingTools();
    return;
  }
  await startAdd('pointinfo');
  if (activeTool() !== 'pointinfo') return; // the user would rather keep the drawing in hand
  markButton(true);
}

export function exitPointInfo(keepPanel = false): void {
  if (sketch.activeTool === 'pointinfo') resetDrawingTools();
  if (keepPanel) return;
  closePanel('pointInfoPanel');
  forgetPoint();
}

export const closePointInfo = (): void => exitPointInfo();

onLocaleChange(render);
