/// <reference lib="webworker" />
/** The service worker keeps a copy of the app itself, so that it starts without a network. */
import { APP_VERSION } from '../core/app-version';

declare const self: ServiceWorkerGlobalScope;
/** The addresses of the app's own files, filled in by the build. */
declare const APP_FILES: string[];

const shellCache = `quarlith-app-${APP_VERSION}`;

self.addEventListener('install', (event) => {
  event.waitUntil(
    caches
      .open(shellCache)
      .then((cache) => cache.addAll(APP_FILES.map((file) => new Request(file, { cache: 'reload' }))))
      .then(() => self.skipWaiting()),
  );
});

self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()));

/** Module scripts are asked for with an `Origin`, the cached copies were not: `Vary` must not tell them apart. */
const findCopy = (request: Request) => caches.match(request, { ignoreVary: true, ignoreSearch: true });

self.addEventListener('fetch', (event) => {
  const { request } = event;
  if (request.method !== 'GET' || new URL(request.url).origin !== self.location.origin) return;
  event.respondWith(fetch(request).catch(async () => (await findCopy(request)) ?? Response.error()));
});
