/**
 * The wind of the moment, spread over the view. It is asked for again after each move, and from time to time. While the
 * service fails, the last reading stays for an hour.
 */
import type { LngLat } from 'maplibre-gl';
import { haversineDistance } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { httpError, logUnlessBusy, longerPause } from '../../core/service-requests';
import { settings } from '../../core/settings/settings';
import { runLater } from '../../core/timing';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import { isInFreeView } from '../../map/camera/free-view';
import { clearGlSource, type DrawingLayer } from '../../map/drawing/drawing-layers';
import { floors } from '../../map/drawing/floors';
import { drawTopLayers } from '../../map/drawing/top-layers';
import { transientLayers } from '../../map/map-hooks';
import { currentMap, type MapView } from '../../map/map-view';
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { createDrawnOverlay } from '../../map/overlays/drawn-overlay';
import { setOverlayOpacity, switchOverlay } from '../../map/overlays/overlay-switch';
import { showToast } from '../../ui/toasts';
import { warnOfOverlay } from '../service-failure';
import { poiLabelPaint, regularFont } from '../tweaks/palette';
import { paintWindBarb } from './wind-barbs';
import { type WindPoints, windPointsFromJson, windQueryUrl, windSampleGrid } from './wind-points';

const key = 'windPlot';
const sourceId = 'quarl-wind-plot';
const sampleCount = 64;
const timeLimit = 12_000; // ms
const pauseAfterMove = 900;
const pauseAfterFailure = 60_000;
const renewal = 900_000; // the service has new values as often
const longestUse = 3_600_000;
const toastTime = 4000;
const imageScale = 2;

const state = moduleState(() => ({
  lastWindPoints: null as WindPoints | null,
  readAt: 0,
  isAsking: false,
  /** The map has moved on since the request. */
  isAskedAgain: false,
  windBackoffMs: 0,
  windBackoffUntil: 0,
  /** The user knows that the service fails. */
  isFailureTold: false,
  /** Ends the waiting for the next request. */
  cancelNext: null as (() => void) | null,
}));

/** Without an argument it changes over. */
export function toggleWindPlot(isOn = !settings.windPlot): void {
  settings.windPlot = isOn;
  if (isOn && isOverlayOnMap(key)) return; // the start and the network both put it there
  if (!overlayLayers.has(key)) {
    const start = (): void => {
      state.isFailureTold = false;
      drawWindPlot();
      void refreshWindPlot();
    };
    overlayLayers.set(
      key,
      createDrawnOverlay(key, { sourceId, layers: windLayers, opacity: 1, draw: start, follow: scheduleWindRefresh }),
    );
  }
  switchOverlay(key, isOn);
}

export const setWindOpacity = (percent: number): void => setOverlayOpacity(key, percent);

const windLayers = (opacity: number): DrawingLayer[] => [
  {
    id: 'quarl-wind-barbs',
    type: 'symbol',
    layout: {
      'icon-image': ['get', 'icon'],
      'icon-rotate': ['get', 'rotation'],
      'icon-rotation-alignment': 'map',
      'icon-pitch-alignment': 'viewport',
      'icon-allow-overlap': true,
      'icon-ignore-placement': true,
      'icon-size': 0.85,
    },
    paint: { 'icon-opacity': opacity },
  },
  {
    id: 'quarl-wind-labels',
    type: 'symbol',
    filter: ['==', ['get', 'calm'], false],
    layout: {
      'text-field': ['concat', ['get', 'knots'], 'kt'],
      'text-font': regularFont,
      'text-size': 10,
      'text-offset': [0, 1.5],
    },
    // The colours are light: on most maps only a dark edge makes them readable.
    paint: { ...poiLabelPaint, 'text-color': ['get', 'color'], 'text-opacity': opacity },
  },
];

/** Also after a new style, which has dropped the images with the layers. */
function drawWindPlot(): void {
  const map = currentMap();
  const points = state.lastWindPoints;
  if (!map || !points || !isOverlayOnMap(key)) return;
  registerWindIcons(map, points);
  drawTopLayers(floors.ground + 1, sourceId, points, windLayers(overlayLayers.get(key)?.getOpacity() ?? 1));
}

function registerWindIcons(map: MapView, { features }: WindPoints): void {
  for (const { properties } of features) {
    const { icon, rounded, calm, color } = properties;
    if (map.hasImage(icon)) continue;
    const image = paintWindBarb(rounded, calm, color, imageScale);
    if (image) map.addImage(icon, image, { pixelRatio: imageScale });
  }
}

function dropOldReading(): void {
  if (!state.lastWindPoints || Date.now() - state.readAt < longestUse) return;
  Object.assign(state, { lastWindPoints: null, isFailureTold: false });
  clearGlSource(currentMap(), sourceId);
}

/** One request at a time: what is asked for meanwhile follows it. */
export async function refreshWindPlot(): Promise<void> {
  const map = currentMap();
  state.cancelNext?.();
  state.cancelNext = null;
  if (!map || !isOverlayOnMap(key)) return;
  dropOldReading();
  const rest = state.windBackoffUntil - Date.now();
  if (rest > 0) {
    tellIfBlank();
    askLater(rest);
    return;
  }
  if (state.isAsking) {
    state.isAskedAgain = true;
    return;
  }
  const url = windQueryUrl(windSampleGrid(map.getBounds(), sampleCount));
  if (!url) return;
  state.isAsking = true;
  try {
    await askForWind(url, nearMiddle(map));
  } catch (error) {
    reportFailure(error);
    askLater(pauseAfterFailure);
  }
  state.isAsking = false;
  if (!state.isAskedAgain) return;
  state.isAskedAgain = false;
  void refreshWindPlot();
}

/** The middle of the view, and high enough above it for the crosshair and the user's arrow to leave a barb readable. */
function nearMiddle(map: MapView): LngLat {
  const { x, y } = map.project(map.getCenter());
  return map.unproject([x, y - 48]);
}

async function askForWind(url: string, middle: LngLat): Promise<void> {
  const response = await fetch(url, { signal: AbortSignal.timeout(timeLimit) });
  if (response.status === 429) {
    backOff(Number(response.headers.get('Retry-After')) * 1000);
    tellIfBlank();
    return;
  }
  if (!response.ok) throw httpError(response);
  const points = windPointsFromJson(await response.json());
  Object.assign(state, { windBackoffMs: 0, isFailureTold: false });
  askLater(renewal);
  if (!isOverlayOnMap(key)) return;
  Object.assign(state, { lastWindPoints: bringIntoSight(points, middle), readAt: Date.now() });
  drawWindPlot();
  if (points.features.length === 0) showToast(translateText('No wind data for this area'), toastTime);
}

type WindPoint = WindPoints['features'][number];

const placeOf = ({ geometry }: WindPoint): LatLng => ({ lat: geometry.coordinates[1], lng: geometry.coordinates[0] });

const isInSight = (point: WindPoint): boolean => isInFreeView(placeOf(point), []);

/** The service answers with the middles of its cells. Close up, all can be out of view: its middle then shows the nearest. */
function bringIntoSight(points: WindPoints, middle: LngLat): WindPoints {
  if (points.features.length === 0 || points.features.some(isInSight)) return points;
  const distance = (point: WindPoint): number => haversineDistance(middle, placeOf(point));
  const nearest = points.features.reduce((best, point) => (distance(point) < distance(best) ? point : best));
  const geometry: WindPoint['geometry'] = { type: 'Point', coordinates: middle.toArray() };
  return { ...points, features: [{ ...nearest, geometry }] };
}

/** As long as the service asks for, else longer each time. */
function backOff(asked: number): void {
  state.windBackoffMs = asked > 0 ? asked : longerPause(state.windBackoffMs);
  state.windBackoffUntil = Date.now() + state.windBackoffMs;
  askLater(state.windBackoffMs);
}

function reportFailure(error: unknown): void {
  if ((error as Error).name === 'TimeoutError') {
    tellIfBlank();
    return;
  }
  logUnlessBusy(error, 'wind-plot', 'error');
  tellFailure();
}

/** A busy or slow service is no matter while there is a reading in sight. A map without any would look calm. */
function tellIfBlank(): void {
  if (!state.lastWindPoints?.features.some(isInSight)) tellFailure();
}

function tellFailure(): void {
  if (state.isFailureTold || !isOverlayOnMap(key)) return;
  state.isFailureTold = true;
  warnOfOverlay(key, translateText('Could not load wind data'), toastTime);
}

/** Unless a move makes it sooner. */
function askLater(pause: number): void {
  state.cancelNext ??= runLater(refreshWindPlot, pause);
}

function scheduleWindRefresh(): void {
  state.cancelNext?.();
  state.cancelNext = runLater(refreshWindPlot, pauseAfterMove);
}

transientLayers.add(drawWindPlot);
