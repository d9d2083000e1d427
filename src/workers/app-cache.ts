/**
 * The app's own files, kept so that it starts without a network. Each version has a cache of its own: a page that was
 * opened before an update goes on with the files of its version until it is closed.
 */
import { APP_VERSION } from '../core/app-version';
import {
  APP_CACHE_PREFIX,
  DOWNLOAD_CACHE_PREFIX,
  READABLE_TILE_CACHE_NAME,
  TILE_CACHE_NAME,
  VECTOR_CHROME_CACHE_NAME,
} from '../core/tile-caches';
import { isOwnOrigin, isTileRequest } from './request-kind';
import { worker } from './worker-scope';

/** The addresses of the app's own files, and what tells this build from others; both are filled in by the build. */
declare const APP_FILES: string[];
declare const BUILD_SERIAL: string;

export const APP_SHELL = APP_FILES;
export const CACHE_NAME = `${APP_CACHE_PREFIX}${APP_VERSION}-${BUILD_SERIAL}`;

const permanentCaches = [TILE_CACHE_NAME, READABLE_TILE_CACHE_NAME, VECTOR_CHROME_CACHE_NAME];

/** In the cache of a version: the ids of the pages that were open when it took over. */
const earlierPagesKey = '/__earlier-pages';

const pathOf = (address: string): string => new URL(address, worker.location.href).pathname;

export const isAppFile = (url: URL): boolean => APP_SHELL.some((file) => pathOf(file) === url.pathname);

/** Fetches the files that the cache doesn't have yet, some at a time, and answers which it couldn't get. */
export async function _precacheThrottled(cache: Cache, files: string[], workers: number): Promise<string[]> {
  const kept = new Set((await cache.keys()).map(({ url }) => pathOf(url)));
  const queue = files.filter((file) => !kept.has(pathOf(file)));
  const missing: string[] = [];
  const work = async (): Promise<void> => {
    for (let file = queue.shift(); file; file = queue.shift()) {
      // What the page has just loaded is only asked for again, not sent again.
      const request = new Request(new URL(file, worker.location.href), { cache: 'no-cache' });
      await cache.add(request).catch(() => missing.push(file as string));
    }
  };
  await Promise.all(Array.from({ length: workers }, work));
  return missing;
}

/** A few pictures may be missing. But a version without all of its code must not take the place of a whole one. */
export async function installApp(): Promise<void> {
  const missing = await _precacheThrottled(await caches.open(CACHE_NAME), APP_SHELL, 6);
  const isWhole = !missing.some((file) => file === '/' || file.startsWith('/assets/'));
  if (!isWhole && worker.registration.active) throw new Error(`The update is incomplete: ${missing.join(', ')}`);
}

const listPages = () => worker.clients.matchAll({ type: 'window', includeUncontrolled: true });

const isEarlierVersion = (name: string): boolean => name.startsWith(APP_CACHE_PREFIX) && name !== CACHE_NAME;

async function deleteCaches(isUnused: (name: string) => boolean): Promise<void> {
  const names = await caches.keys();
  await Promise.all(names.filter(isUnused).map((name) => caches.delete(name)));
}

/** Earlier versions of the app stay for the pages that are open now. */
export async function removeOldCaches(): Promise<void> {
  const isInUse = (name: string) =>
    permanentCaches.includes(name) || name.startsWith(APP_CACHE_PREFIX) || name.startsWith(DOWNLOAD_CACHE_PREFIX);
  await deleteCaches((name) => !isInUse(name));
  const pages = await listPages();
  const cache = await caches.open(CACHE_NAME);
  await cache.put(earlierPagesKey, Response.json(pages.map(({ id }) => id)));
}

async function removeEarlierVersions(): Promise<void> {
  if (worker.registration.installing) return; // the other version is the next one
  const cache = await caches.open(CACHE_NAME);
  const record = await cache.match(earlierPagesKey);
  const earlier: string[] = (await record?.json()) ?? [];
  const pages = await listPages();
  if (!pages.some(({ id }) => earlier.includes(id))) await deleteCaches(isEarlierVersion);
}

/** At each start of the app: gets what is missing, since the user or the browser may have emptied the cache. */
export async function tendAppCache(): Promise<void> {
  await removeEarlierVersions();
  await _precacheThrottled(await caches.open(CACHE_NAME), APP_SHELL, 6);
}

/** Earlier versions kept files of this app among the tiles, where they would never be renewed. */
export async function _evictShippedAssetsFromPermanentCaches(names = permanentCaches): Promise<void> {
  for (const name of names) {
    try {
      await evictOwnFiles(name);
    } catch {
      // The next version tries again.
    }
  }
}

async function evictOwnFiles(name: string): Promise<void> {
  const cache = await caches.open(name);
  let keys: readonly Request[];
  try {
    keys = await cache.keys();
  } catch (error) {
    console.error(
      `[sw] cannot enumerate ${name} (${(error as Error).name}) — same-origin eviction skipped for this bucket. Shipped assets stranded in it will not be cleared.`,
    );
    return;
  }
  // A deployment can serve map tiles itself: those stay.
  const isStranded = (url: URL): boolean => isOwnOrigin(url) && !isTileRequest(url);
  await Promise.allSettled(keys.filter(({ url }) => isStranded(new URL(url))).map((key) => cache.delete(key)));
}
