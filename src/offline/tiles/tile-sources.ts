/** Where the tiles of the map on show come from. */
import type { VectorTileSource } from 'maplibre-gl';
import { parseUrl } from '../../core/older-browsers';
import { hostMatches } from '../../core/tile-hosts';
import { rasterBaseUrls } from '../../map/basemaps/basemap-table';
import { baseLayers, currentBaseKey } from '../../map/basemaps/layer-catalogue';
import type { MapView } from '../../map/map-view';
import { activeOverlays } from '../../map/overlays/active-overlays';
import { overlayTileTemplate, tileRenewal } from '../../map/overlays/overlay-drawing';
import { serviceTileUrl } from '../areas/download-source';

export type TileSource = {
  /** The key of the basemap or overlay; of a vector source, its name in the style. */
  key: string;
  /** A template that the map fills in the same way, so that what is stored is what the map asks for. */
  url: string;
  /** The highest zoom with tiles of its own. */
  maxZoom: number;
};

const streamingHosts = ['google.com', 'googleapis.com'];

/** Keyed and streaming-only providers are never fetched from ahead of need. */
export function isPrefetchableUrl(url: string): boolean {
  if (!/^https?:/.test(url)) return false;
  const host = parseUrl(url.replace('{s}', 'a'))?.hostname ?? '';
  return !streamingHosts.some((entry) => hostMatches(host, entry));
}

const isTileTemplate = (url: string): boolean => isPrefetchableUrl(url) && /\{z\}|\{bbox-epsg-3857\}/.test(url);

/** Undefined for a vector basemap, a saved map, and one that may only be streamed. */
export function baseTileSource(key = currentBaseKey()): TileSource | undefined {
  const [url = ''] = rasterBaseUrls().get(key) ?? [];
  const layer = baseLayers.get(key);
  return layer && isTileTemplate(url) ? { key, url, maxZoom: layer.options.maxNativeZoom } : undefined;
}

/** The overlays on the map whose images come as tiles that can be kept. */
export function overlayTileSources(): TileSource[] {
  return activeOverlays().flatMap(([key, layer]) => {
    if (!('_url' in layer) || tileRenewal(layer)) return []; // of use only while they are new
    const url = overlayTileTemplate(layer);
    return isTileTemplate(url) ? [{ key, url, maxZoom: layer.options.maxNativeZoom }] : [];
  });
}

/** The vector sources of the map's style; saved maps have no addresses on the network. */
export function vectorTileSources(map: MapView): TileSource[] {
  return Object.entries(map.getStyle()?.sources ?? {}).flatMap(([key, source]) => {
    if (source.type !== 'vector') return [];
    const live = map.getSource<VectorTileSource>(key);
    const [address = ''] = live?.tiles ?? source.tiles ?? [];
    const url = serviceTileUrl(address);
    return isPrefetchableUrl(url) ? [{ key, url, maxZoom: live?.maxzoom ?? source.maxzoom ?? 14 }] : [];
  });
}
