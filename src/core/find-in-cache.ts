/**
 * Finds a kept response. Servers say `Vary: Origin`, and the same file is asked for with an `Origin` and without: the
 * two must not be told apart, or the app is lost without a network.
 *
 * Not with `caches.match`: when a tab crashes during that, the browser can leave all questions about its caches unanswered
 * until it is closed, and the app doesn't start any more.
 */
import { readInTime } from './cache-patience';
import { isReport, isWebPage } from './fetch-data';
import { READABLE_TILE_CACHE_NAME, TILE_CACHE_NAME } from './tile-caches';

const tileCaches = [READABLE_TILE_CACHE_NAME, TILE_CACHE_NAME];

/** Earlier versions kept what came in place of an answer: the pages of networks that want a sign-in, and reports. */
export async function findInCache(cacheName: string, url: string): Promise<Response | undefined> {
  const cache = await caches.open(cacheName);
  const kept = await cache.match(url, { ignoreVary: true });
  if (!kept || (tileCaches.includes(cacheName) && isReport(kept, url))) return undefined;
  return (await isWebPage(kept)) ? undefined : kept;
}

const tilePatience = 5000; // ms: a slow device gets its time

/** A tile that the map has shown or the page has saved, if the page may read it. */
export async function findSeenTile(url: string): Promise<Response | undefined> {
  if (!globalThis.caches) return undefined; // only secure pages have caches
  for (const cacheName of tileCaches) {
    const seen = await readInTime(cacheName, () => findInCache(cacheName, url), tilePatience);
    if (seen?.ok) return seen;
  }
}
