/// <reference lib="webworker" />
/** What the browser gives a service worker. */
export const worker = globalThis as unknown as ServiceWorkerGlobalScope;
