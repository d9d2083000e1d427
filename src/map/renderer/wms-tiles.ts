/** Tiles of WMS servers, which draw any area on request: `quarl-wms://ID/{z}/{x}/{y}`. */
import { httpError } from '../../core/service-requests';
import { buildWmsTileUrl } from '../basemaps/tile-urls';

/** By the id in their tile addresses, filled when the overlays are drawn. */
export const wmsTileSources = new Map<string, { url: string; layers?: string; format?: string }>();

/** Servers draw at every zoom. */
export const wmsMaxZoom = 21;

export const isWmsAddress = (address: string): boolean => address.startsWith('quarl-wms:');

/** What the server is asked for. */
export function wmsTileUrl(address: string): string {
  const [, id, z, x, y] = address.match(/^quarl-wms:\/\/([^/]+)\/(\d+)\/(\d+)\/(\d+)$/) ?? [];
  if (!id) throw new Error('bad wms tile url');
  const source = wmsTileSources.get(id);
  if (!source) throw new Error('unknown wms');
  return buildWmsTileUrl(source.url, source.layers, source.format, Number(z), Number(x), Number(y));
}

export async function fetchWmsTile(
  address: string,
  signal: AbortSignal,
  headers?: RequestInit['headers'],
): Promise<ArrayBuffer> {
  const response = await fetch(wmsTileUrl(address), { signal, headers });
  if (!response.ok) throw httpError(response, 'wms');
  // What the server doesn't like about the request, it says in place of the picture.
  const isText = /^text|xml|json/.test(response.headers.get('Content-Type') ?? '');
  if (isText) throw Object.assign(new Error('no map image'), { report: await response.text() });
  return response.arrayBuffer();
}
