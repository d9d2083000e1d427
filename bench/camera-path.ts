/** Moves the map along the same way on each page that is measured. */
import type { Map as RendererMap } from 'maplibre-gl';
import { startFrameClock } from './frame-clock';

const stops: [lng: number, lat: number, zoom: number][] = [
  [12, 50, 4.6],
  [2, 44, 3.4],
  [25, 40, 5],
  [-3, 54, 4],
  [8, 46, 4],
];

/** Pans and zooms, for two seconds to each stop. Returns how many frames were drawn, and what the emptiest stop showed. */
async function moveAround(seconds: number): Promise<{ frames: number; features: number }> {
  const map = (globalThis as unknown as { _quarlMap: RendererMap })._quarlMap;
  const clock = startFrameClock();
  let frames = 0;
  const nextFrame = (): void => {
    frames++;
    clock.nextFrame();
  };
  let features = Number.POSITIVE_INFINITY;
  map.on('render', nextFrame);
  for (const [lng, lat, zoom] of stops.slice(0, seconds / 2)) {
    map.easeTo({ center: [lng, lat], zoom, duration: 2000, easing: (t) => t });
    await new Promise((resolve) => map.once('moveend', resolve));
    features = Math.min(features, map.queryRenderedFeatures().length);
  }
  map.off('render', nextFrame);
  clock.stop();
  return { frames, features };
}

Object.assign(globalThis, { moveAround });
