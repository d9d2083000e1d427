/** Which responses may be kept, and how a kept one is found. */

import { readInTime } from '../core/cache-patience';
import { findInCache } from '../core/find-in-cache';
import { wait } from '../core/timing';
import { CACHE_NAME } from './app-cache';
import { isArchiveFile } from './request-kind';
import { notifyTileCachePut } from './stored-tiles';

const lastPatience = 20_000; // ms

/**
 * Never keeps what a page asked to leave no trace of: addresses of map providers hold the user's key. An endless stream
 * would never be whole, and caches refuse parts of a file.
 */
export const mayKeep = (request: Request, response: Response): boolean =>
  (response.ok || response.type === 'opaque') &&
  response.status !== 206 &&
  request.cache !== 'no-store' &&
  !request.headers.has('Authorization') &&
  !response.headers.get('Content-Type')?.startsWith('text/event-stream') &&
  !isArchiveFile(new URL(request.url));

/** A response that may only be shown is no answer to a request that wants to read it. */
const answers = (request: Request, kept: Response | undefined): kept is Response =>
  kept !== undefined && !(kept.type === 'opaque' && request.mode === 'cors');

export async function findKept(request: Request, cacheName: string, url = request.url): Promise<Response | undefined> {
  const kept = await readInTime(cacheName, () => findInCache(cacheName, url));
  return answers(request, kept) ? kept : undefined;
}

/** In any cache: in the running version's first, then in all others at once, since one of them may not answer. */
export async function searchCaches(request: Request): Promise<Response | undefined> {
  const find = async (cacheName: string): Promise<Response> => {
    const kept = await findInCache(cacheName, request.url);
    if (answers(request, kept)) return kept;
    throw new Error('There is no copy');
  };
  const findElsewhere = async () => Promise.any((await caches.keys()).map(find));
  return find(CACHE_NAME)
    .catch(findElsewhere)
    .catch(() => undefined);
}

/** For when the network has failed or is slow: a slow device gets its time. */
export const searchPatiently = (search: () => Promise<Response | undefined>): Promise<Response | undefined> =>
  Promise.race([search(), wait(lastPatience).then(() => undefined)]);

export const findKeptAnywhere = (request: Request): Promise<Response | undefined> =>
  searchPatiently(() => searchCaches(request));

/** The page isn't made to wait; a copy that finds no room is no loss to it. */
export async function keep(request: Request, response: Response, cacheName: string): Promise<boolean> {
  const copy = response.clone();
  try {
    const cache = await caches.open(cacheName);
    await cache.put(request, copy);
    return true;
  } catch {
    return false;
  }
}

/** The pages hear of it, and count the tile. */
export async function keepTile(request: Request, response: Response, cacheName: string): Promise<boolean> {
  const isKept = await keep(request, response, cacheName);
  if (isKept) notifyTileCachePut(request.url, response);
  return isKept;
}
