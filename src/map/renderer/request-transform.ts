/** Map layers that an ArcGIS service draws: the renderer asks for tiles of a key, and gets pictures of their areas. */
import type { RequestParameters } from 'maplibre-gl';
import { buildArcgisExportUrl } from '../basemaps/tile-urls';

export type ArcgisDynamicService = {
  service: string;
  /** The visible sublayers, such as `show:1,2,3`. */
  layers?: string;
  /** JSON of the sublayers with their symbols. */
  drawing?: string;
};

/**
 * By overlay key, filled when the overlays are drawn: their tile addresses are `arcgisdyn:KEY/{z}/{x}/{y}`, with a time for
 * those that change.
 */
export const arcgisDynamicServices = new Map<string, ArcgisDynamicService>();

export function transformMapRequest(url: string): RequestParameters {
  const [, key, z, x, y, time] = url.match(/^arcgisdyn:(.+)\/(\d+)\/(\d+)\/(\d+)(?:\?time=(\d+))?$/) ?? [];
  const found = key === undefined ? undefined : arcgisDynamicServices.get(key);
  if (!found) return { url };
  const picture = buildArcgisExportUrl(found.service, Number(x), Number(y), Number(z), found.layers, found.drawing);
  return { url: time ? `${picture}&_ts=${time}` : picture }; // services ignore it, and caches don't take it for the last one
}
