/** What the measurements of the terrain shadings do in the app's page. Elevation comes from memory, not from a service. */
import { addProtocol } from 'maplibre-gl';
import { sunPosition } from '../src/core/geo/sun';
import { services } from '../src/core/services';
import { overlayLayers } from '../src/map/basemaps/layer-catalogue';
import { createTileLayer } from '../src/map/basemaps/layer-objects';
import { currentMap, type MapView } from '../src/map/map-view';
import { switchOverlay } from '../src/map/overlays/overlay-switch';
import { runPageAction } from '../src/ui/page-actions';

/**
 * `shade` scales its result to this count and `recode` works through it, so their times can be
 * divided by each other.
 */
const tileCount = 40;
const place = { lat: 46.5, lng: 8 };

/** Mountains with valleys and ridges of all sizes, up to 4,000 m. */
function heightAt(row: number, column: number): number {
  // Each size adds at most 2 / size, so finer ridges are lower. All six add up to at most 3.94,
  // which makes 3,940 m.
  const ridges = [1, 2, 4, 8, 16, 32].map(
    (size) => Math.abs(Math.sin((row * size) / 97 + size) + Math.cos((column * size) / 83 - size)) / size,
  );
  return 1000 * ridges.reduce((sum, ridge) => sum + ridge, 0);
}

/** As elevation services send it: without loss. */
async function drawElevation(): Promise<Blob> {
  const canvas = new OffscreenCanvas(512, 512);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  const picture = context.createImageData(512, 512);
  for (let index = 0; index < 512 ** 2; index++) {
    // Height in steps of 1/256 m above -32,768 m, spread over red, green and blue. 1,000 m gives
    // 33,768 × 256, which is stored as 131, 232, 0. Alpha stays 255, because transparency could
    // change the colours.
    const code = Math.round((heightAt(Math.floor(index / 512), index % 512) + 32768) * 256);
    picture.data.set([code >> 16, (code >> 8) & 255, code & 255, 255], 4 * index);
  }
  context.putImageData(picture, 0, 0);
  return canvas.convertToBlob({ type: 'image/webp', quality: 1 });
}

/**
 * Drawn once, when the script loads. Every answer awaits this same promise, so drawing isn't
 * repeated for each tile.
 */
const elevation = drawElevation();
const answered = { tiles: 0 };
const elevationService = services.elevationTiles.replace('tilejson.json', '');
/**
 * Kept before `fetch` is replaced, or the replacement would call itself. The native function must
 * be bound to the global object.
 */
const fetchOthers = globalThis.fetch.bind(globalThis);
globalThis.fetch = async (input, options) => {
  if (!String(input).startsWith(elevationService)) return fetchOthers(input, options);
  // Counts requests as they come in, before the picture is ready; `shade` reads the count to know
  // when to stop.
  answered.tiles++;
  return new Response(await elevation);
};

async function shadedPicture(): Promise<OffscreenCanvas> {
  const canvas = new OffscreenCanvas(256, 256);
  canvas.getContext('2d')?.drawImage(await createImageBitmap(await elevation), 0, 0, 256, 256);
  return canvas;
}

async function waitForTiles(map: MapView, source: string): Promise<void> {
  // After a jump, the source may still count as loaded until a frame has asked for the new tiles.
  // So one frame is drawn before the first check, and its listener is set before the repaint is
  // requested.
  await new Promise((resolve) => map.once('render', resolve).triggerRepaint());
  while (!map.isSourceLoaded(source)) await new Promise((resolve) => map.once('sourcedata', resolve));
}

/** The morning's time at which the sun stands 20° high. */
function morningSun(): number {
  // Month 5 is June. The search starts around sunrise and goes on minute by minute, so it meets
  // 20° in the morning and not in the evening.
  let time = Date.UTC(2026, 5, 21, 3);
  while (sunPosition(time, place.lat, place.lng).altitudeDeg < 20) time += 60_000;
  return time;
}

/** The basemap would ask for tiles of its own. */
function hideBasemap(map: MapView): void {
  for (const { id } of map.getStyle().layers) {
    if (!id.startsWith('gl-ov-')) map.setLayoutProperty(id, 'visibility', 'none');
  }
}

const bench = {
  showSlopes: () => runPageAction('toggleSlopeAngle', true),
  async showPictures(): Promise<void> {
    const data = await (await (await shadedPicture()).convertToBlob()).arrayBuffer();
    // Answers each tile address with the same finished picture, so nothing is shaded or fetched
    // for this overlay.
    addProtocol('bench-picture', async () => ({ data }));
    const options = { opacity: 0.5, maxNativeZoom: 12 };
    overlayLayers.set('picture', createTileLayer('bench-picture://{z}/{x}/{y}', options));
    switchOverlay('picture', true);
  },
  /** The time until new tiles are on the map, for forty of them. */
  async shade(key: 'slopeAngle' | 'sunShade'): Promise<number> {
    const map = currentMap() as MapView;
    const toggle = key === 'sunShade' ? 'toggleSunShade' : 'toggleSlopeAngle';
    hideBasemap(map);
    await runPageAction('setSunShadeTime', morningSun());
    map.jumpTo({ center: place, zoom: 11 });
    await runPageAction(toggle, true);
    await waitForTiles(map, `gl-ov-${key}`);
    // Read after the first view is complete: turning the shading on and its first tiles stay out
    // of the measurement.
    const before = answered.tiles;
    const start = performance.now();
    // Each step is 0.6° further east of the place, at 8.6, 9.2 and so on, and ends only when its
    // tiles are loaded.
    for (let step = 1; answered.tiles - before < tileCount; step++) {
      map.jumpTo({ center: { lat: place.lat, lng: place.lng + step * 0.6 } });
      await waitForTiles(map, `gl-ov-${key}`);
    }
    const time = performance.now() - start;
    const tiles = answered.tiles - before;
    await runPageAction(toggle, false);
    // The last step can go past forty tiles, so the time is scaled: 48 tiles in 600 ms count as
    // 500 ms.
    return (time / tiles) * tileCount;
  },
  /** Decodes as many elevation tiles and encodes as many pictures, and nothing else. */
  async recode(): Promise<number> {
    // Prepared before the clock starts, so that only decoding and encoding are timed.
    const picture = await shadedPicture();
    const start = performance.now();
    for (let index = 0; index < tileCount; index++) {
      // Closing frees the bitmap's memory at once instead of leaving it to the garbage collector.
      (await createImageBitmap(await elevation)).close();
      await picture.convertToBlob();
    }
    return performance.now() - start;
  },
};

Object.assign(globalThis, { terrainBench: bench });
