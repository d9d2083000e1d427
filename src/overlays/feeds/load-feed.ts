/**
 * Brings features from a service into their overlay. What was there stays until the new ones have arrived, but not for
 * hours. While the overlay is on, a load that failed is tried again, and what happens at the moment is renewed.
 */
import type { Feature } from 'geojson';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { fetchJsonWithTimeout, longerPause } from '../../core/service-requests';
import { runLater } from '../../core/timing';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import type { GeoJsonOverlay } from '../../map/basemaps/layer-objects';
import { serviceUrl } from '../../map/basemaps/tile-urls';
import { currentMap } from '../../map/map-view';
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { syncOverlays } from '../../map/overlays/sync-overlays';
import { showToastIfSlow } from '../../ui/toasts';
import '../feature-popup'; // a tap on a feature asks for it
import { overlayName } from '../overlay-layers';
import { overlayTable } from '../overlay-table';
import { warnIfCut } from '../service-failure';
import { type FeatureStyle, type Received, readFeatures, styleFeature } from '../service-features';
import type { Properties } from './feed-styles';

/** Perimeters of a whole country over a weak signal take their time. */
const timeLimit = 60_000; // ms
/** Nobody wants to read yesterday's fires, nor to pay for the same ones every minute. */
export const renewal = 1_800_000; // ms
/** Older ones would pass for those of today. */
const longestUse = 10_800_000; // ms

const state = moduleState(() => ({
  /** When the features of each overlay arrived. */
  loadedAt: new Map<string, number>(),
  /** When the user heard that the service of an overlay fails. */
  toldAt: new Map<string, number>(),
  /** The latest load of each overlay: an earlier one that ends after it is dropped. */
  latest: new Map<string, symbol>(),
}));

export const feedLayer = (key: string): GeoJsonOverlay | undefined =>
  overlayLayers.get(key) as GeoJsonOverlay | undefined;

/** Empty when this deployment has no such data. */
export function feedUrl(key: string): string {
  const overlay = overlayTable.get(key);
  return overlay?.kind === 'feed' ? serviceUrl(overlay.host, overlay.path) : '';
}

/** Returns whether this load is still wanted: it is the latest, and the overlay wasn't switched off. */
export function beginLoad(key: string): () => boolean {
  const load = Symbol(key);
  state.latest.set(key, load);
  return () => state.latest.get(key) === load && isOverlayOnMap(key);
}

/** Until they are there, the user sees that they are on their way: an empty map would read as one without fires. */
export async function fetchFeatures(key: string, url: string, complaint = 'bad response'): Promise<Received> {
  const message = translateText('Loading {name}…', { name: overlayName(key) });
  const answer = await showToastIfSlow(message, fetchJsonWithTimeout(url, timeLimit));
  const received = readFeatures(answer);
  if (!received) throw new Error(complaint);
  return received;
}

export function showFeatures(key: string, features: Feature[]): void {
  feedLayer(key)?.clearLayers().addData({ type: 'FeatureCollection', features });
  state.loadedAt.set(key, Date.now());
  state.toldAt.delete(key);
  syncOverlays();
}

/** When the features arrived that are shown. */
export const loadedAt = (key: string): number => state.loadedAt.get(key) ?? Number.NEGATIVE_INFINITY;

/** Whether the last load failed: what is on the map, if anything, isn't all. */
export const isFeedFailing = (key: string): boolean => state.toldAt.has(key);

/**
 * For a load that failed. Without `isAsked`, the user is told once, and again when hours have passed: after a night, an
 * empty map would read as one without fires.
 */
export function noteFailure(key: string, tell: () => void, isAsked: boolean): void {
  if (document.hidden) return; // it is loaded again as soon as somebody looks
  const isKnown = Date.now() - (state.toldAt.get(key) ?? Number.NEGATIVE_INFINITY) <= longestUse;
  if (!dropOldFeatures(key) && isKnown && !isAsked) return;
  state.toldAt.set(key, Date.now());
  currentMap()?.triggerRepaint(); // when it rests, it names what is missing
  tell();
}

/** Returns whether there were features, and they had to go. */
function dropOldFeatures(key: string): boolean {
  if (!state.loadedAt.has(key) || Date.now() - loadedAt(key) <= longestUse) return false;
  feedLayer(key)?.clearLayers();
  state.loadedAt.delete(key);
  syncOverlays();
  return true;
}

export type Feed = {
  /** For how long the features are new enough, in ms. */
  reuse: number;
  style(properties: Properties): FeatureStyle;
  tell?(features: Feature[]): void;
  tellFailure(error: unknown): void;
  /** For the log, when the answer has no features. */
  complaint?: string;
};

/** `pause` is the one after the failure before this load. */
export async function loadFeed(key: string, feed: Feed, pause = 0): Promise<void> {
  const url = feedUrl(key);
  const age = Date.now() - loadedAt(key);
  if (!url || (feedLayer(key)?._geoJson?.features.length && age < feed.reuse)) return;
  const isWanted = beginLoad(key);
  const loadAgain = (delay: number, failurePause = 0): void => {
    runLater(() => isWanted() && void loadFeed(key, feed, failurePause), delay);
  };
  try {
    const received = await fetchFeatures(key, url, feed.complaint);
    if (!isWanted()) return;
    const features = received.features.map((feature) => styleFeature(feature, feed.style(feature.properties ?? {})));
    showFeatures(key, features);
    feed.tell?.(features);
    warnIfCut(overlayName(key), received);
    if (feed.reuse < renewal) loadAgain(renewal);
  } catch (error) {
    if (!isWanted()) return;
    noteFailure(key, () => feed.tellFailure(error), pause === 0);
    if (document.hidden) loadAgain(0, pause);
    else loadAgain(longerPause(pause), longerPause(pause));
  }
}
