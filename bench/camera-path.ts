/**
 * Moves the map along the same way on each page that is measured. The renderer's clock goes on by a thirtieth of a second
 * with each frame, so that a page draws the same frames however busy the machine is.
 */
import { type Map as RendererMap, restoreNow, setNow } from 'maplibre-gl';

const frameTime = 1000 / 30; // ms
const stops: [lng: number, lat: number, zoom: number][] = [
  [12, 50, 4.6],
  [2, 44, 3.4],
  [25, 40, 5],
  [-3, 54, 4],
  [8, 46, 4],
];

/** Ten seconds of panning and zooming. Returns how many frames were drawn, and what the emptiest stop showed. */
async function moveAround(): Promise<{ frames: number; features: number }> {
  const map = (globalThis as unknown as { _quarlMap: RendererMap })._quarlMap;
  let now = performance.now();
  let frames = 0;
  const nextFrame = (): void => {
    frames++;
    now += frameTime;
    setNow(now);
  };
  let features = Number.POSITIVE_INFINITY;
  setNow(now);
  map.on('render', nextFrame);
  for (const [lng, lat, zoom] of stops) {
    map.easeTo({ center: [lng, lat], zoom, duration: 2000, easing: (t) => t });
    await new Promise((resolve) => map.once('moveend', resolve));
    features = Math.min(features, map.queryRenderedFeatures().length);
  }
  map.off('render', nextFrame);
  restoreNow();
  return { frames, features };
}

Object.assign(globalThis, { moveAround });
