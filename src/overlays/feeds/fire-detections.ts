/** Fires that satellites saw in the last two days. There are too many for the whole world: they follow the view. */
import type { Feature } from 'geojson';
import { currentLocale, translatePlural, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isProviderBusy, logUnlessBusy } from '../../core/service-requests';
import { runLater, wait } from '../../core/timing';
import { currentMap, type MapView } from '../../map/map-view';
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { showToast } from '../../ui/toasts';
import { overlayName } from '../overlay-layers';
import { warnIfCut, warnOfOverlay } from '../service-failure';
import { type Received, styleFeature } from '../service-features';
import { fireDetectionStyle, type Properties } from './feed-styles';
import {
  beginLoad,
  feedLayer,
  feedUrl,
  fetchFeatures,
  loadedAt,
  noteFailure,
  renewal,
  showFeatures,
} from './load-feed';

const key = 'fireHotspots';
const pause = 30_000; // ms between two loads
const busyPause = 3000; // ms

type Box = [west: number, south: number, east: number, north: number];

const state = moduleState(() => ({
  followsMap: false,
  loads: 0,
  attemptEnded: Number.NEGATIVE_INFINITY,
  loadedBox: undefined as Box | undefined,
  /** The next look at a view that needs a load which it can't have yet. */
  cancelLook: () => {},
}));

/** Without `force` it loads only what the map needs by now, and not too often. */
export async function loadFireHotspots(force: boolean): Promise<void> {
  const map = currentMap();
  if (!map || !feedLayer(key) || !feedUrl(key)) return;
  followMap(map);
  state.cancelLook();
  const view = viewOf(map);
  if (!force) {
    if (state.loads > 0) return; // whose end looks again
    const due = Math.max(state.attemptEnded + pause, isCovered(view) ? loadedAt(key) + renewal : 0);
    const rest = due - Date.now();
    if (rest > 0) {
      state.cancelLook = runLater(lookAgain, rest);
      return;
    }
  }
  await load(widen(view), force);
}

function followMap(map: MapView): void {
  if (state.followsMap) return;
  state.followsMap = true;
  map.on('moveend', lookAgain);
}

function lookAgain(): void {
  if (isOverlayOnMap(key)) void loadFireHotspots(false);
}

/** Rounded outwards: however close the map is to a fire, the box has an area. */
const viewOf = (map: MapView): Box => {
  const bounds = map.getBounds();
  const [down, up] = [Math.floor, Math.ceil].map((round) => (edge: number) => round(edge * 100) / 100);
  return [down(bounds.getWest()), down(bounds.getSouth()), up(bounds.getEast()), up(bounds.getNorth())];
};

function isCovered([west, south, east, north]: Box): boolean {
  const box = state.loadedBox;
  return box !== undefined && west >= box[0] && south >= box[1] && east <= box[2] && north <= box[3];
}

function widen([west, south, east, north]: Box): Box {
  const [x, y] = [(east - west) / 2, (north - south) / 2];
  return [west - x, south - y, east + x, north + y];
}

/** Beyond the date line the map shows the world again, and the service has nothing. */
function cutToWorld([west, south, east, north]: Box): Box[] {
  const turns = east - west < 360 ? [0, 360, -360] : [0];
  return turns
    .map(
      (turn): Box => [
        Math.max(west + turn, -180),
        Math.max(south, -90),
        Math.min(east + turn, 180),
        Math.min(north, 90),
      ],
    )
    .filter((part) => part[0] < part[2]);
}

async function load(box: Box, force: boolean): Promise<void> {
  const isWanted = beginLoad(key);
  state.loads++;
  try {
    const parts = await Promise.all(cutToWorld(box).map((part) => fetchPatiently(part, isWanted)));
    if (!isWanted()) return;
    const received: Received = {
      features: parts.flatMap(({ features }) => features),
      isCut: parts.some(({ isCut }) => isCut),
    };
    showFeatures(
      key,
      received.features.map((detection) => {
        const properties = detection.properties ?? {};
        return styleFeature(detection, fireDetectionStyle(properties), describe(properties));
      }),
    );
    state.loadedBox = box;
    if (force) tellCount(received.features);
    warnIfCut(overlayName(key), received);
  } catch (error) {
    if (!isWanted()) return;
    logUnlessBusy(error, 'fire-hotspots-load');
    noteFailure(key, () => tellFailure(error), force);
  } finally {
    state.loads--;
    state.attemptEnded = Date.now();
    lookAgain();
  }
}

/** A busy service gets a second chance, unless the overlay was switched off meanwhile. */
async function fetchPatiently(box: Box, isWanted: () => boolean): Promise<Received> {
  const url = feedUrl(key).replace('{box}', box.map((edge) => edge.toFixed(3)).join());
  try {
    return await fetchFeatures(key, url);
  } catch (error) {
    if (!isProviderBusy(error)) throw error;
    await wait(busyPause);
    if (!isWanted()) throw error;
    return fetchFeatures(key, url);
  }
}

const describe = ({ esritimeutc, hours_old, frp, confidence }: Properties): Properties => ({
  Detected: esritimeutc ? new Date(esritimeutc).toLocaleString(currentLocale()) : '',
  'Hours ago': typeof hours_old === 'number' ? Math.round(hours_old) : '',
  'Fire power (MW)': frp ?? '',
  Confidence: confidence ?? '',
});

function tellCount({ length }: Feature[]): void {
  const message = translatePlural(
    '{length} satellite fire detection here in the last 48 h',
    '{length} satellite fire detections here in the last 48 h',
    length,
    { length },
  );
  showToast(message, 2500);
}

function tellFailure(error: unknown): void {
  warnOfOverlay(
    key,
    isProviderBusy(error)
      ? translateText('Satellite fire detections service is busy, try again in a minute')
      : translateText('Could not load satellite fire detections (offline?)'),
    3500,
  );
}
