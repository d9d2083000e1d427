/**
 * On a first visit nothing is stored, and each file of the map would be asked for only when the one before it has been
 * read. These are asked for while the app itself still starts.
 */
const files = (density: string): string[] => [
  '/styles/versatiles-eclipse.json',
  `/sprites/versatiles-basics/sprites${density}.json`,
  `/sprites/versatiles-basics/sprites${density}.png`,
  '/fonts/noto_sans_regular/0-255.pbf',
];

export function fetchFirstMap(): void {
  if (!navigator.serviceWorker || navigator.serviceWorker.controller) return;
  for (const href of files(devicePixelRatio > 1 ? '@2x' : '')) {
    const link = Object.assign(document.createElement('link'), { rel: 'preload', as: 'fetch', crossOrigin: '', href });
    document.head.append(link);
  }
}
