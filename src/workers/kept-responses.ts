/** Which responses may be kept, and how a kept one is found. */

import { findInCache } from '../core/find-in-cache';
import { CACHE_NAME } from './app-cache';
import { readInTime } from './cache-patience';
import { isArchiveFile } from './request-kind';
import { notifyTileCachePut } from './stored-tiles';

/** For a slow device, once the network has failed. */
export const lastPatience = 20_000; // ms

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
  const kept = await readInTime(() => findInCache(cacheName, url));
  return answers(request, kept) ? kept : undefined;
}

/** In any cache, the running version's first. */
export async function searchCaches(request: Request): Promise<Response | undefined> {
  for (const cacheName of [CACHE_NAME, ...(await caches.keys())]) {
    const kept = await findInCache(cacheName, request.url);
    if (answers(request, kept)) return kept;
  }
}

/** For when the network has failed or is slow: a slow device gets its time. */
export const findKeptAnywhere = (request: Request): Promise<Response | undefined> =>
  readInTime(() => searchCaches(request), lastPatience);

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
