/** Tells requests apart by their address: each kind has its own rule for the network and the caches. */

import { READABLE_TILE_CACHE_NAME, TILE_CACHE_NAME, VECTOR_CHROME_CACHE_NAME } from '../core/tile-caches';
import { API_NO_CACHE_HOSTS, isOnHostList, TILE_HOSTS } from '../core/tile-hosts';
import { worker } from './worker-scope';

export const isKnownTileHost = (host: string): boolean => isOnHostList(host, TILE_HOSTS);

export const isNoCacheApiHost = (host: string): boolean => isOnHostList(host, API_NO_CACHE_HOSTS);

export const isZxyTilePath = (path: string): boolean =>
  /\/\d+\/\d+\/\d+(\.(png|jpe?g|webp|pbf|mvt))?$/i.test(path) || /\/tile\/\d+\/\d+\/\d+/i.test(path);

/** The account service has map tiles as well, beside what concerns the user alone. */
const isAccountTile = ({ hostname, pathname }: URL): boolean =>
  pathname.startsWith('/v1/tiles/') && isOnHostList(hostname, ['account']);

export const isTileRequest = (url: URL): boolean =>
  isZxyTilePath(url.pathname) && (isKnownTileHost(url.hostname) || isAccountTile(url));

/**
 * The renderer of the map on the screen asks so, and asks again for what fails. Its pictures wait for each other. What all
 * others ask for, such as heights and the tiles of a sheet, they ask for once and with a time limit; photos of the page
 * don't have to be readable.
 */
export const isMapPicture = ({ headers, mode }: Request): boolean =>
  mode === 'cors' && headers.get('Accept')?.startsWith('image/') === true;

export const isOwnOrigin = ({ origin }: URL): boolean => origin === worker.location.origin;

/** What a vector map needs beside its tiles: sprites, glyphs, style documents and TileJSON files. */
export const isVectorChromeRequest = (url: URL): boolean =>
  !isOwnOrigin(url) &&
  /\.(json|png|webp|pbf)$/i.test(url.pathname) &&
  /\/(fonts?|glyphs|sprites?|styles?)\/|sprite(@2x)?\.(json|png)$|tilejson\.json$/i.test(url.pathname);

/** Where a tile service describes its tiles (TileJSON), as in `https://tiles.example/planet`. */
export const isTileDescription = ({ hostname, pathname, search }: URL): boolean =>
  isKnownTileHost(hostname) && !search && /\/[^/.]+$|\.json$/i.test(pathname);

/** Files that come with the app and don't change while its version runs. */
export const isPrecachedBundledAsset = ({ pathname }: URL): boolean =>
  pathname.startsWith('/assets/') || /^\/(head|styles|sprites|fonts|data|icons|vendor)\//i.test(pathname);

/** Whole map archives: far too large for a response cache, and read in parts. */
export const isArchiveFile = ({ pathname }: URL): boolean => /\.(pm|mb)tiles$/i.test(pathname);

/** A request that wants to read the tile can't be answered with one that may only be shown. */
export function tileCacheNameForRequest(request: Request): string {
  if (request.mode === 'cors' || request.headers.has('Range')) return READABLE_TILE_CACHE_NAME;
  return isVectorChromeRequest(new URL(request.url)) ? VECTOR_CHROME_CACHE_NAME : TILE_CACHE_NAME;
}
