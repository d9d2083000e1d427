/** The style document of each basemap. */
import type { LayerSpecification, StyleSpecification } from 'maplibre-gl';
import { offlineArchives } from '../../archives/archive-list';
import { isOnline } from '../../core/network';
import { rasterBaseUrls, vectorBasemaps } from '../basemaps/basemap-table';
import { baseLayers } from '../basemaps/layer-catalogue';
import { rasterTileSize } from '../renderer/raster-tile-size';
import { registeredArchives } from '../renderer/registered-archives';
import { makeStyle, rasterBaseLayer } from './new-style';
import { noteStyleBuiltOffline } from './style-built-offline';

/** Null for the key of an online basemap. */
export const archiveIdOf = (key: string): string | null =>
  key.startsWith('archive:') ? key.slice('archive:'.length) : null;

/** The tests check the style files of the app. For the renderer that takes as long as all else that it does with one. */
export const isShippedStyle = (key: string): boolean => vectorBasemaps.has(key);

/** A vector basemap gives the address of its style file. Saved maps have theirs from `archive-style.ts`. */
export function buildBasemapStyle(key: string): StyleSpecification | string {
  noteStyleBuiltOffline(!isOnline());
  const vectorStyle = vectorBasemaps.get(key)?.style;
  return vectorStyle ? vectorStyle.replace(/^\//, 'quarlstyle://') : buildRasterStyle(key);
}

/** Nautical charts are transparent outside their waters. */
const chartBackground: LayerSpecification = {
  id: 'base-bg',
  type: 'background',
  paint: { 'background-color': '#c8d8de' },
};

const buildRasterStyle = (key: string): StyleSpecification =>
  makeStyle(
    {
      baseRaster: {
        type: 'raster',
        tiles: rasterBaseUrls().get(key) ?? rasterBaseUrls().get('osm'),
        tileSize: rasterTileSize(),
        attribution: baseLayers.get(key)?.options.attribution || '© OpenStreetMap Contributors',
        maxzoom: basemapMaxZoom(key),
      },
    },
    key === 'noaaEnc' ? [chartBackground, rasterBaseLayer] : [rasterBaseLayer],
  );

export function basemapMaxZoom(key: string): number {
  const archiveId = archiveIdOf(key);
  if (archiveId !== null) {
    const record = offlineArchives().find(({ id }) => id === archiveId) ?? registeredArchives().get(archiveId)?.record;
    return record?.maxZoom ?? 19;
  }
  if (key.startsWith('vector:')) return 14;
  return baseLayers.get(key)?.options.maxNativeZoom ?? 19;
}
