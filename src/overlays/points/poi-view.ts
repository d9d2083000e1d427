/** Shows the stored points near the view in the sources of their styles. */
import type { GeoJSONSource } from 'maplibre-gl';
import type { ArchiveBounds } from '../../archives/archive-record';
import { boundsContain } from '../../archives/elevation-archives';
import { attempt } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { currentMap, getViewBounds } from '../../map/map-view';
import { activeStyleTweaks } from '../tweaks/tweak-choice';
import { isOverpassStyle, type OverpassStyleKey, type PoiFeature } from './overpass-styles';
import { findInGrid } from './poi-grid';
import { getOverpassStore, loadOverpassStores } from './poi-store';

const minZoom = 6;
/** Of the view's width and height, on each side: a short move then still finds its points. */
const padding = 0.6;

/** What a source was given: the stored points of an area; of none when the map shows too much. */
type Shown = { source: GeoJSONSource; area: ArchiveBounds | null; storeSize: number };

const state = moduleState(() => ({ shown: new Map<OverpassStyleKey, Shown>() }));

export const overpassSource = (style: OverpassStyleKey): string => `ql-op-${style}`;

function paddedViewBounds(): ArchiveBounds | null {
  const view = getViewBounds();
  if (!view || view.minLon >= view.maxLon || view.minLat >= view.maxLat) return null;
  const width = (view.maxLon - view.minLon) * padding;
  const height = (view.maxLat - view.minLat) * padding;
  return {
    minLat: view.minLat - height,
    minLon: view.minLon - width,
    maxLat: view.maxLat + height,
    maxLon: view.maxLon + width,
  };
}

/** Beyond the date line the map shows the world again. */
const worldCopies = [0, 360, -360];

export function featuresNear(style: OverpassStyleKey): PoiFeature[] {
  const { features, grid } = getOverpassStore(style);
  const view = paddedViewBounds();
  if (!view) return [...features.values()];
  const found = worldCopies
    .map((shift) => ({ ...view, minLon: view.minLon + shift, maxLon: view.maxLon + shift }))
    .filter(({ minLon, maxLon }) => minLon <= 180 && maxLon >= -180)
    .map((box) => findInGrid(grid, box));
  return [...new Set(found.flatMap((part) => [...part]))];
}

const isNear = (): boolean => (currentMap()?.getZoom() ?? 0) >= minZoom;

export function refreshOverpassSource(style: OverpassStyleKey): void {
  const source = currentMap()?.getSource<GeoJSONSource>(overpassSource(style));
  if (!source) return;
  const area = isNear() ? paddedViewBounds() : null;
  state.shown.set(style, { source, area, storeSize: getOverpassStore(style).features.size });
  source.setData({ type: 'FeatureCollection', features: isNear() ? featuresNear(style) : [] });
}

/** The renderer would lay out all names anew: it is given points only when others are to be seen. */
function needsRefresh(style: OverpassStyleKey): boolean {
  const shown = state.shown.get(style);
  if (!shown || shown.source !== currentMap()?.getSource(overpassSource(style))) return true;
  if (!isNear()) return shown.area !== null;
  const view = getViewBounds();
  const isCovered = shown.area && view && boundsContain(shown.area, view);
  return !isCovered || shown.storeSize !== getOverpassStore(style).features.size;
}

export const activeOverpassStyles = (): OverpassStyleKey[] => activeStyleTweaks().filter(isOverpassStyle);

/** To be called when the map has moved. */
export function refreshOverpassSources(): void {
  activeOverpassStyles().filter(needsRefresh).forEach(refreshOverpassSource);
}

/** Fills the sources of styles that have come onto the map. */
export async function showOverpassStyles(styles: readonly string[]): Promise<void> {
  const shown = activeOverpassStyles().filter((style) => styles.includes(style));
  await attempt('load-points', () => loadOverpassStores(shown));
  refreshOverpassSources();
}
