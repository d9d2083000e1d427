/**
 * The service worker stands between the pages and the network: the app starts without one, and the map shows the tiles
 * that were seen. It knows no more than the caches do: the browser ends and starts it as it likes.
 */

import { READABLE_TILE_CACHE_NAME, TILE_CACHE_NAME, VECTOR_CHROME_CACHE_NAME } from '../core/tile-caches';
import { _evictShippedAssetsFromPermanentCaches, installApp, removeOldCaches, tendAppCache } from './app-cache';
import { answerMessage } from './page-messages';
import { answerRequest } from './request-answer';
import { worker } from './worker-scope';

worker.addEventListener('install', (event) => {
  void worker.skipWaiting();
  event.waitUntil(installApp());
});

async function takeOver(): Promise<void> {
  await removeOldCaches();
  await _evictShippedAssetsFromPermanentCaches([VECTOR_CHROME_CACHE_NAME]);
  await worker.clients.claim();
  void _evictShippedAssetsFromPermanentCaches([TILE_CACHE_NAME, READABLE_TILE_CACHE_NAME]);
}

worker.addEventListener('activate', (event) => event.waitUntil(takeOver()));

worker.addEventListener('fetch', (event) => {
  const answer = answerRequest(event.request, (work) => event.waitUntil(work));
  if (answer) event.respondWith(answer);
  if (event.request.mode === 'navigate') event.waitUntil(tendAppCache());
});

worker.addEventListener('message', (event) => {
  const reply = async (): Promise<void> => {
    const answer = await answerMessage(event.data);
    if (answer) (event.ports[0] ?? event.source)?.postMessage(answer);
  };
  event.waitUntil(reply());
});
