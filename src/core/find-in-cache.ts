/**
 * Finds a kept response. Servers say `Vary: Origin`, and the same file is asked for with an `Origin` and without: the
 * two must not be told apart, or the app is lost without a network.
 *
 * Not with `caches.match`: when a tab crashes during that, the browser can leave all questions about its caches unanswered
 * until it is closed, and the app doesn't start any more.
 */
export async function findInCache(cacheName: string, url: string): Promise<Response | undefined> {
  const cache = await caches.open(cacheName);
  return cache.match(url, { ignoreVary: true });
}
