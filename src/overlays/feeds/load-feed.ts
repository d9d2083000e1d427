/** Brings features from a service into their overlay. What was there stays until the new ones have arrived. */
import type { Feature, FeatureCollection } from 'geojson';
import { moduleState } from '../../core/module-state';
import { fetchJsonWithTimeout } from '../../core/service-requests';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import type { GeoJsonOverlay } from '../../map/basemaps/layer-objects';
import { serviceUrl } from '../../map/basemaps/tile-urls';
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { syncOverlays } from '../../map/overlays/sync-overlays';
import { showToast } from '../../ui/toasts';
import '../feature-popup'; // a tap on a feature asks for it
import { overlayTable } from '../overlay-table';
import type { FeedStyle, Properties } from './feed-styles';

/** Perimeters of a whole country over a weak signal take their time. */
const timeLimit = 60_000; // ms

const state = moduleState(() => ({
  /** When the features of each overlay arrived. */
  loadedAt: new Map<string, number>(),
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

export async function fetchFeatures(url: string, complaint = 'bad response'): Promise<Feature[]> {
  const answer = (await fetchJsonWithTimeout(url, timeLimit)) as Partial<FeatureCollection> | null;
  if (!Array.isArray(answer?.features)) throw new Error(complaint);
  return answer.features;
}

/** `popup` is what the user reads about a feature; without it, all that the service told. */
export const styleFeature = (feature: Feature, style: FeedStyle, popup?: Properties): Feature => ({
  ...feature,
  properties: popup
    ? { ...style, _popup: popup }
    : { ...feature.properties, ...style, _popup: feature.properties ?? {} },
});

export function showFeatures(key: string, features: Feature[]): void {
  feedLayer(key)?.clearLayers().addData({ type: 'FeatureCollection', features });
  syncOverlays();
}

export type Feed = {
  /** For how long the features are new enough, in ms. */
  reuse: number;
  style(properties: Properties): FeedStyle;
  tell?(features: Feature[]): void;
  tellFailure(error: unknown): void;
  /** For the log, when the answer has no features. */
  complaint?: string;
};

export async function loadFeed(key: string, feed: Feed): Promise<void> {
  const url = feedUrl(key);
  const age = Date.now() - (state.loadedAt.get(key) ?? Number.NEGATIVE_INFINITY);
  if (!url || (feedLayer(key)?._geoJson?.features.length && age < feed.reuse)) return;
  const isWanted = beginLoad(key);
  try {
    const received = await fetchFeatures(url, feed.complaint);
    if (!isWanted()) return;
    const features = received.map((feature) => styleFeature(feature, feed.style(feature.properties ?? {})));
    showFeatures(key, features);
    state.loadedAt.set(key, Date.now());
    feed.tell?.(features);
  } catch (error) {
    if (isWanted()) feed.tellFailure(error);
  }
}

export const warn = (message: string, duration = 3500): void => showToast(message, { type: 'warn', duration });
