/**
 * Every layer that can be put on the map, by its key, and what is known of the basemap on show. A plain key is in
 * `baseLayers`; `vector:` and `archive:` keys name the app's vector basemaps and saved offline maps.
 */

import { offlineArchives } from '../../archives/archive-list';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { getKeyedBaseProvider, keyedBasemaps, keyedTileTemplate } from '../keyed/provider-table';
import { currentMap, type LayerFacade } from '../map-view';
import {
  baseLayerName,
  baseLayerNames,
  defaultBaseKey,
  rasterBasemaps,
  rasterBasemapUrl,
  vectorBasemaps,
} from './basemap-table';
import { googleCopyright } from './google-copyright';
import { createTileLayer, type GeoJsonOverlay, type TileLayer } from './layer-objects';

export const baseLayers = new Map<string, TileLayer>();
export const overlayLayers = new Map<string, TileLayer | GeoJsonOverlay>();

const state = moduleState(() => {
  baseLayers.clear();
  overlayLayers.clear();
  return {
    baseKey: 'osm',
    baseLayer: undefined as LayerFacade | undefined,
    lastOnlineBaseKey: null as string | null,
  };
});

/** Runs before the map is created. */
export function initBaseLayers(): void {
  for (const [key, basemap] of rasterBasemaps) {
    const { maxNativeZoom, attribution } = basemap;
    baseLayers.set(key, createTileLayer(rasterBasemapUrl(basemap), { maxZoom: 21, maxNativeZoom, attribution }));
    if (key === 'googleHybrid') addKeyedBaseLayers();
  }
}

function addKeyedBaseLayers(): void {
  for (const [key, { maxZoom: maxNativeZoom, attribution }] of keyedBasemaps) {
    if (rasterBasemaps.has(key)) continue;
    baseLayers.set(key, createTileLayer(keyedTileTemplate(key), { maxZoom: 21, maxNativeZoom, attribution }));
  }
}

// The basemap on show

export const currentBaseKey = (): string => state.baseKey;

/** For vector basemaps and archives this is a record that only says that it is on the map. */
export const currentBaseLayer = (): LayerFacade | undefined => state.baseLayer;

/** Without a layer, the one of the catalogue or such a record is taken. */
export function setCurrentBase(
  key: string,
  layer: LayerFacade = baseLayers.get(key) ?? { _onMap: true, _visible: true },
): void {
  state.baseKey = key;
  state.baseLayer = layer;
}

/** The online basemap that a switch left last. */
export const lastOnlineBaseKey = (): string | null => state.lastOnlineBaseKey;

export function setLastOnlineBaseKey(key: string | null): void {
  state.lastOnlineBaseKey = key;
}

// Keys

/** Whether a key names an online basemap. */
export const isKnownSourceKey = (key: unknown): key is string =>
  typeof key === 'string' && (vectorBasemaps.has(key) || Boolean(baseLayers.get(key)?._url));

/** The online basemap behind a key: for a saved map, the one that it was downloaded from as far as that is known. */
export function resolveSourceBaseKey(key: string = state.baseKey): string {
  if (typeof key !== 'string' || !key.startsWith('archive:')) return key;
  const archive = offlineArchives().find(({ id }) => key === `archive:${id}`);
  const sourceKey = archive?.sourceMeta?.sourceKey;
  if (isKnownSourceKey(sourceKey)) return sourceKey;
  const named = archive && findBaseKeyByName(archive.name);
  if (named) return named;
  if (archive?.tileType === 1 || archive?.tileTypeName === 'mvt') return defaultBaseKey;
  return isKnownSourceKey(state.lastOnlineBaseKey) ? state.lastOnlineBaseKey : defaultBaseKey;
}

/** Saved maps are called "USGS Topo · Yosemite", in the language in which they were saved. */
function findBaseKeyByName(archiveName: string | undefined): string | undefined {
  let best = { key: undefined as string | undefined, length: 0 };
  for (const [key, englishName] of baseLayerNames) {
    if (!isKnownSourceKey(key)) continue;
    for (const name of [englishName, baseLayerName(key)]) {
      if (name.length > best.length && archiveName?.startsWith(`${name} · `)) best = { key, length: name.length };
    }
  }
  return best.key;
}

export const getBaseLayerObject = (key: string = resolveSourceBaseKey()): LayerFacade | undefined =>
  key === state.baseKey ? state.baseLayer : baseLayers.get(key);

/** Why a basemap can't be saved for offline use; empty when it can. */
export const offlineBlockMessage = (key: string = resolveSourceBaseKey()): string =>
  getKeyedBaseProvider(key) === 'google'
    ? translateText(
        'Google imagery streams online only. Google does not allow its map tiles to be saved for offline use — switch to Esri Satellite or VersaTiles Satellite to download this area.',
      )
    : '';

/** Tiles that the user's key pays for are never saved. */
export const isStreamingTileUrl = (url: string): boolean => /^quarl-(google|keyed):\/\//.test(url);

// Credits

/** The credits of the basemap on show, which may hold markup. */
export function baseAttributionText(): string {
  const key = state.baseKey;
  if (getKeyedBaseProvider(key) === 'google') return googleCopyright(key) || '© Google';
  return (
    baseLayers.get(key)?.options.attribution || vectorBasemaps.get(key)?.attribution || findStyleAttribution() || ''
  );
}

function findStyleAttribution(): string | undefined {
  for (const source of Object.values(currentMap()?.getStyle()?.sources ?? {})) {
    if ('attribution' in source && source.attribution) return source.attribution;
  }
}

const shortNames: [name: string, pattern: RegExp][] = [
  ['Google', /google/i],
  ['Esri', /esri/i],
  ['OpenStreetMap', /openstreetmap/i],
  ['USGS', /usgs/i],
  ['USDA', /usda/i],
  ['FAA', /federal aviation/i],
  ['NOAA', /noaa/i],
  ['EOX', /\beox\b/i],
  ['EMODnet', /emodnet/i],
  ['BLM', /\bblm\b/i],
  ['OpenSeaMap', /openseamap/i],
  ['OpenTopoMap', /opentopomap/i],
  ['VersaTiles', /versatiles/i],
];

/** One word for long credits: a well-known provider in them, else the first name. */
export function attributionShortName(attribution: string): string {
  const text = attribution
    .replace(/<[^>]*>/g, '')
    .replace(/\s+/g, ' ')
    .trim();
  const known = shortNames.find(([, pattern]) => pattern.test(text));
  if (known) return known[0];
  return text.replace(/^(powered by|map data|tiles)\b\s*/i, '').match(/\p{L}[\p{L}\p{N}_-]*/u)?.[0] ?? '';
}
