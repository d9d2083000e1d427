/** Shows the stored points near the view in the sources of their styles. */
import type { FeatureCollection } from 'geojson';
import type { GeoJSONSource } from 'maplibre-gl';
import type { ArchiveBounds } from '../../archives/archive-record';
import { boundsContain } from '../../archives/elevation-archives';
import { attempt } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { getViewBounds } from '../../map/lat-lng-bounds';
import { currentMap } from '../../map/map-view';
import { activeStyleTweaks } from '../tweaks/tweak-choice';
import { isOverpassStyle, type OverpassStyleKey, type PoiFeature } from './overpass-styles';
import { findInGrid } from './poi-grid';
import { getOverpassStore, loadOverpassStores } from './poi-store';

const minZoom = 6;
/** Of the view's width and height, on each side: a short move then still finds its points. */
const padding = 0.6;

const state = moduleState(() => ({
  /** The area whose points each source has. */
  covered: new Map<OverpassStyleKey, ArchiveBounds | null>(),
}));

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

export const poiFeaturesForView = (style: OverpassStyleKey): FeatureCollection => ({
  type: 'FeatureCollection',
  features: isNear() ? featuresNear(style) : [],
});

export function refreshOverpassSource(style: OverpassStyleKey): void {
  state.covered.set(style, isNear() ? paddedViewBounds() : null);
  currentMap()?.getSource<GeoJSONSource>(overpassSource(style))?.setData(poiFeaturesForView(style));
}

export const activeOverpassStyles = (): OverpassStyleKey[] => activeStyleTweaks().filter(isOverpassStyle);

/** To be called when the map has moved. A short move needs no other points: the renderer would lay out all names anew. */
export function refreshOverpassSources(): void {
  const view = getViewBounds();
  for (const style of activeOverpassStyles()) {
    const covered = state.covered.get(style);
    if (!isNear() || !view || !covered || !boundsContain(covered, view)) refreshOverpassSource(style);
  }
}

/** Fills the sources of styles that have just come onto the map. */
export async function showOverpassStyles(styles: readonly string[]): Promise<void> {
  const shown = activeOverpassStyles().filter((style) => styles.includes(style));
  await attempt('load-points', () => loadOverpassStores(shown));
  for (const style of shown) refreshOverpassSource(style);
}
