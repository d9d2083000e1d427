/** What a download of the basemap fetches: the tiles of the online basemap, or the reason why it can't be saved. */
import type { StyleSpecification, VectorSourceSpecification, VectorTileSource } from 'maplibre-gl';
import type { ArchiveBounds, ArchiveMetadata } from '../../archives/archive-record';
import { translateText } from '../../core/i18n/translation';
import { services } from '../../core/services';
import { baseLayerName, vectorBasemaps } from '../../map/basemaps/basemap-table';
import {
  currentBaseKey,
  getBaseLayerObject,
  isStreamingTileUrl,
  offlineBlockMessage,
  resolveSourceBaseKey,
} from '../../map/basemaps/layer-catalogue';
import type { TileLayer } from '../../map/basemaps/layer-objects';
import { currentMap } from '../../map/map-view';
import { fetchAppStyle } from '../../map/renderer/url-schemes';
import { worldTileScheme } from '../../map/renderer/world-tile-source';
import type { DownloadRequest } from '../downloads/download-jobs';

type VectorLayerInfo = { id: string; fields: Record<string, string> };

export type VectorSourceInfo = {
  urlTemplate: string;
  maxzoom: number;
  vectorLayers?: VectorLayerInfo[];
  schema?: 'shortbread';
  attribution: string;
};

export type DownloadSource =
  | { ok: false; reason: string }
  | {
      ok: true;
      /** The online basemap that is saved. */
      srcKey: string;
      isVector: boolean;
      layerName: string;
      urlTpl: string;
      /** PMTiles codes. */
      dlTileType: 1 | 2;
      dlCompression: 1;
      dlExtraMeta?: ArchiveMetadata;
      dlAttribution: string;
      /** As asked for, but neither above the highest zoom that the source has. */
      minZ: number;
      maxZ: number;
    };

export type UsableSource = Extract<DownloadSource, { ok: true }>;

export const vectorTopZoom = 14;
const documentLimit = 10_000; // ms

export const isVectorKey = (key: string): boolean => key.startsWith('vector:');

/** Keyed basemaps have tiles of their own address schemes, which only the map itself can ask for. */
function tileLayerOf(key: string): TileLayer | undefined {
  const layer = getBaseLayerObject(key);
  return layer && '_url' in layer ? (layer as TileLayer) : undefined;
}

/** Why the basemap can't be downloaded; empty when it can. */
export function downloadBlockMessage(key: string = resolveSourceBaseKey()): string {
  const reason = offlineBlockMessage(key);
  if (reason || !isStreamingTileUrl(tileLayerOf(key)?._url ?? '')) return reason;
  return translateText(
    '{name} is shown with your own key and streams online only. Switch to another basemap to download this area.',
    { name: baseLayerName(key) },
  );
}

/** The highest zoom that has tiles of its own. */
export function sourceTopZoom(key: string = resolveSourceBaseKey()): number {
  if (isVectorKey(key)) return vectorTopZoom;
  const { maxNativeZoom, maxZoom } = tileLayerOf(key)?.options ?? {};
  return [maxNativeZoom, maxZoom].find(Number.isFinite) ?? 19;
}

// Vector basemaps

/** Undefined while the map has no vector source yet, and when the basemap's style can't be read. */
export async function describeVectorSource(key: string = currentBaseKey()): Promise<VectorSourceInfo | undefined> {
  const isShown = key === currentBaseKey();
  const map = isShown ? currentMap() : null;
  const style = isShown ? map?.getStyle() : await fetchStyle(key);
  for (const [id, source] of Object.entries(style?.sources ?? {})) {
    if (source.type !== 'vector') continue;
    const live = map?.getSource<VectorTileSource>(id);
    const document = await fetchTileJson(source.url ?? live?.url);
    const [address] = [live?.tiles, source.tiles, document?.tiles].find((tiles) => tiles?.length) ?? [];
    const urlTemplate = address && serviceTileUrl(address);
    if (!style || !urlTemplate) continue;
    const isShortbread = id === 'versatiles-shortbread' || isVersaTilesUrl(urlTemplate);
    return {
      urlTemplate,
      maxzoom: [live?.maxzoom, source.maxzoom, document?.maxzoom].find(Number.isFinite) ?? vectorTopZoom,
      vectorLayers: listOrNothing(document?.vector_layers) ?? listOrNothing(vectorLayersFromStyle(style, id)),
      schema: isShortbread ? 'shortbread' : undefined,
      attribution: source.attribution || vectorBasemaps.get(key)?.attribution || '',
    };
  }
}

/** The map asks for world tiles through a scheme of its own, which has the service's address at its end. */
export const serviceTileUrl = (address: string): string =>
  address.startsWith(`${worldTileScheme}:`) ? address.slice(address.indexOf('|') + 1) : address;

const isVersaTilesUrl = (url: string): boolean =>
  services.versaTiles !== '' && url.startsWith(`${services.versaTiles}/`);

const listOrNothing = (layers: VectorLayerInfo[] | undefined): VectorLayerInfo[] | undefined =>
  Array.isArray(layers) && layers.length > 0 ? layers : undefined;

async function fetchStyle(key: string): Promise<StyleSpecification | undefined> {
  const address = vectorBasemaps.get(key)?.style;
  return address ? fetchAppStyle(address).catch(() => undefined) : undefined;
}

type TileJson = Pick<VectorSourceSpecification, 'tiles' | 'maxzoom'> & { vector_layers?: VectorLayerInfo[] };

/** Without the document, the style says enough. */
async function fetchTileJson(url: string | undefined): Promise<TileJson | undefined> {
  if (!url?.startsWith('http')) return;
  try {
    const response = await fetch(url, { signal: AbortSignal.timeout(documentLimit) });
    return response.ok ? await response.json() : undefined;
  } catch {
    return;
  }
}

/** The layers that a style draws from a source, for a source that doesn't list its own. */
export function vectorLayersFromStyle({ layers }: StyleSpecification, sourceId: string): VectorLayerInfo[] {
  const ids = layers.map((layer) => ('source' in layer && layer.source === sourceId && layer['source-layer']) || '');
  return [...new Set(ids)].filter(Boolean).map((id) => ({ id, fields: {} }));
}

// Any basemap

export async function resolveDownloadSource(
  bounds: ArchiveBounds,
  minZoom: number,
  maxZoom: number,
): Promise<DownloadSource> {
  const srcKey = resolveSourceBaseKey();
  const reason = downloadBlockMessage(srcKey);
  if (reason) return { ok: false, reason };
  const basemap = { ok: true, srcKey, layerName: baseLayerName(srcKey), dlCompression: 1 } as const;

  if (isVectorKey(srcKey)) {
    const source = await describeVectorSource(srcKey);
    if (!source) {
      return {
        ok: false,
        reason: translateText('Vector source not ready — wait for the map to finish loading, then retry'),
      };
    }
    const maxZ = Math.min(maxZoom, source.maxzoom);
    const minZ = Math.min(minZoom, maxZ);
    return {
      ...basemap,
      isVector: true,
      urlTpl: source.urlTemplate,
      dlTileType: 1,
      dlExtraMeta: vectorMetadata(source, bounds, minZ, maxZ),
      dlAttribution: source.attribution,
      minZ,
      maxZ,
    };
  }

  const layer = tileLayerOf(srcKey);
  if (!layer?._url) {
    return {
      ok: false,
      reason: translateText('Current base layer has no tile URL — pick a remote layer first'),
    };
  }
  const maxZ = Math.min(maxZoom, sourceTopZoom(srcKey));
  return {
    ...basemap,
    isVector: false,
    urlTpl: layer._url,
    dlTileType: 2,
    dlAttribution: layer.options.attribution || '',
    minZ: Math.min(minZoom, maxZ),
    maxZ,
  };
}

/** For the queue of downloads. */
export const toDownloadRequest = (source: UsableSource, bounds: ArchiveBounds, name: string): DownloadRequest => ({
  ...bounds,
  name,
  urlTemplate: source.urlTpl,
  minZoom: source.minZ,
  maxZoom: source.maxZ,
  tileType: source.dlTileType,
  tileCompression: source.dlCompression,
  extraMetadata: source.dlExtraMeta,
  attribution: source.dlAttribution,
  sourceKey: source.srcKey,
});

function vectorMetadata(
  { vectorLayers, schema }: VectorSourceInfo,
  { minLat, minLon, maxLat, maxLon }: ArchiveBounds,
  minzoom: number,
  maxzoom: number,
): ArchiveMetadata | undefined {
  if (!vectorLayers && !schema) return;
  return {
    ...(vectorLayers && { vector_layers: vectorLayers }),
    ...(schema && { schema }),
    bounds: [minLon, minLat, maxLon, maxLat],
    minzoom,
    maxzoom,
  };
}
