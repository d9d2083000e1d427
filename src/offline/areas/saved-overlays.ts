/** Which overlays on the map are saved for offline use, and which can't be. */
import { translateText } from '../../core/i18n/translation';
import { baseName } from '../../map/basemaps/base-select';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import type { GeoJsonOverlay, TileLayer } from '../../map/basemaps/layer-objects';
import { activeOverlays } from '../../map/overlays/active-overlays';
import { rasterZoomOffset } from '../../map/renderer/raster-tile-size';
import { wmsMaxZoom } from '../../map/renderer/wms-tiles';
import type { OverlayDownloadSource } from '../tiles/saved-tiles';
import { overlayTileSources, type TileSource } from '../tiles/tile-sources';

const nameLayer = (key: string): string => overlayLayers.get(key)?._name?.() ?? baseName(key);

export const toDownload = ({ key, url, maxZoom }: TileSource): OverlayDownloadSource => ({
  name: nameLayer(key),
  url,
  maxZoom,
  shift: rasterZoomOffset(),
});

/** Of the servers that draw on request, only those that the user has added are asked for a whole area. */
const userWmsSources = (): TileSource[] =>
  activeOverlays().flatMap(([key, layer]) =>
    key.startsWith('custom:') && '_url' in layer && layer.options._isWms
      ? [{ key, url: layer._url, maxZoom: wmsMaxZoom }]
      : [],
  );

const isFromServer = (layer: TileLayer | GeoJsonOverlay): boolean =>
  !('_url' in layer) ||
  layer.options._isArcgisDynamic === true ||
  /^(https?|quarl-(wms|google|keyed)):/.test(layer._url);

/** `notSaved` is a line that names the others that come from a server; empty when there are none. */
export function listDownloadableOverlays(): { list: OverlayDownloadSource[]; notSaved: string } {
  const sources = [...overlayTileSources(), ...userWmsSources()];
  const saved = new Set(sources.map(({ key }) => key));
  const others = activeOverlays().filter(([key, layer]) => !saved.has(key) && isFromServer(layer));
  const names = others.map(([key]) => nameLayer(key)).join(', ');
  return { list: sources.map(toDownload), notSaved: names && translateText('Not saved: {names}', { names }) };
}

/** Without an empty line. */
export const joinLines = (...lines: string[]): string => lines.filter(Boolean).join('\n');
