/*
 * Draws small sheets around one point in a real browser and reads single pixels back to see what
 * has been printed. Each test begins with a small map on the page, whose style `renderMapImage`
 * takes over; items, basemap and overlays are therefore set up before the call. Other helpers take
 * the graphics context away or answer tile requests, which leads the code into its fallbacks.
 * Besides colours, the tests check the warnings that the user would get.
 */
import type { LayerSpecification } from 'maplibre-gl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { defaultBaseKey } from '../../map/basemaps/basemap-table';
import { baseLayers } from '../../map/basemaps/layer-catalogue';
import { currentMap, type MapView } from '../../map/map-view';
import { makeBaseCurrent } from '../../map/picker/basemap-switch';
import { resolveBasemapStyle } from '../../map/styles/resolve-style';
import { syncObjectLayers } from '../../objects/layers/object-layers';
import { addMapObjects } from '../../objects/store/local-changes';
import { addContourLayers } from '../../overlays/tweaks/contours';
import { toggleSlopeAngle } from '../../terrain/shading/feature';
import { answerRequests } from '../../testing/elevation';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { lightenBasemap } from './light-basemap';
import { renderMapImage } from './map-image';
import type { MapImage } from './map-on-page';
import { measureSheet } from './sheet-geometry';

const center = { lat: 46.5, lng: 8 };
const width = 300;
const height = 200;
/**
 * 1.5 by 1 inches at 200 dpi are the 300 by 200 pixels of `width` and `height`; the three have to
 * change together.
 */
const sheet = measureSheet({ paper: [3, 2], map: [1.5, 1], dpi: 200, center }, 24_000);

beforeEach(async () => {
  await showSmallMap();
});
afterEach(removeSmallMap);

/**
 * Gives red, green and blue without alpha. The point is rounded to a whole pixel, so test points
 * should keep clear of edges.
 */
function colorAt({ img, project }: MapImage, lng: number, lat: number): number[] {
  const [x, y] = project(lng, lat).map(Math.round);
  return [...(img.getContext('2d')?.getImageData(x, y, 1, 1).data ?? [])].slice(0, 3);
}

/**
 * A margin instead of an exact colour, so that slight blending does no harm, while white and grey
 * never pass.
 */
const isRed = ([red, green, blue]: number[]) => red > green + 60 && red > blue + 60;

/** A red square in the middle, 200 m wide. */
const addSquare = () =>
  addMapObjects([
    {
      type: 'polygon',
      name: 'Sector',
      color: '#ff0000',
      fillOpacity: 1,
      latlngs: [-1, 1].flatMap((y) => [-y, y].map((x) => ({ lat: 46.5 + y * 0.0009, lng: 8 + x * 0.0013 }))),
    },
  ]);

/** As on a device that has no graphics memory left for another map. */
function refuseRenderers(): void {
  // Kept before the spy replaces it; a call through the prototype would otherwise end in the spy
  // again.
  const { getContext } = HTMLCanvasElement.prototype;
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockImplementation(function (
    this: HTMLCanvasElement,
    kind: string,
    ...options: unknown[]
  ) {
    // Plain 2D drawing goes on working, since the sheet itself needs it. Only the renderer fails,
    // so `createRenderer` returns null.
    return kind === '2d' ? Reflect.apply(getContext, this, [kind, ...options]) : null;
  } as never);
}

/**
 * Tiles down to `deepestZoom` are blue and deeper ones answer 404. The returned list goes on
 * filling with every address asked for later.
 */
async function answerWithBlueTiles(deepestZoom: number): Promise<string[]> {
  const canvas = new OffscreenCanvas(256, 256);
  const pen = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  pen.fillStyle = '#0000ff';
  pen.fillRect(0, 0, 256, 256);
  const tile = await canvas.convertToBlob();
  const asked: string[] = [];
  vi.stubGlobal('fetch', async (address: string) => {
    asked.push(address);
    // An address of another form gives NaN, which fails the comparison below and so gets a 404
    // too.
    const zoom = Number(address.match(/tiles\.test\/(\d+)/)?.[1]);
    return zoom <= deepestZoom ? new Response(tile) : new Response('', { status: 404 });
  });
  return asked;
}

test('the picture shows the items at their places, also when it is drawn in pieces', async () => {
  addSquare();
  // The picture is made from the current map's style, so the square has to be in its layers first.
  syncObjectLayers();
  // The first size draws the sheet in one piece. With 128 there are 3 columns and 2 rows of 100 by
  // 100 pixels, and the seam at y = 100 runs through the middle of the square.
  for (const largest of [4096, 128]) {
    const image = await renderMapImage(sheet, width, height, { largest });
    expect([image.img.width, image.img.height]).toEqual([width, height]);
    for (const [x, y] of [
      [0, 0],
      [-0.8, -0.8],
      [0.8, 0.8],
    ]) {
      expect(isRed(colorAt(image, 8 + x * 0.0013, 46.5 + y * 0.0009))).toBe(true);
    }
    // Just outside the left and right edges, so a square drawn too wide or shifted is noticed.
    for (const side of [-1.3, 1.3]) expect(isRed(colorAt(image, 8 + side * 0.0013, 46.5))).toBe(false);
  }
  // Only the small map is left: the renderer has taken its container off the page.
  expect(document.querySelectorAll('.maplibregl-map')).toHaveLength(1);
});

test('where a dark basemap has no tiles, the sheet is white', async () => {
  const map = currentMap() as MapView;
  map.setStyle({
    version: 8,
    sources: { area: { type: 'vector', tiles: ['test-tiles://{z}/{x}/{y}'], bounds: [8.09, 46, 9, 47], maxzoom: 14 } },
    layers: [
      { id: 'ground', type: 'background', paint: { 'background-color': '#111111' } },
      { id: 'roads', type: 'line', source: 'area', 'source-layer': 'roads' },
    ],
  });
  await map.once('idle');
  // (180 + 8.0859375) / 360 * 1024 = 535 exactly, so a tile begins here at zoom 10 and at every
  // deeper one. The source's bounds start slightly further east, at 8.09.
  const edge = 8.0859375; // of a tile
  const image = await renderMapImage({ ...sheet, center: { lat: 46.5, lng: edge }, zoom: 12 }, width, height);
  const [west, east] = [edge - 0.03, edge + 0.03].map((lng) => colorAt(image, lng, 46.5));
  // West of the edge the dark ground is whitened; to the east it keeps #111111, which is 17 in
  // each channel.
  expect([west, east, image.blank]).toEqual([[255, 255, 255], [17, 17, 17], false]);
  expect(image.warnings).toEqual(['The sheet is white where no map tiles are saved.']);
});

test.each([
  ['told where the service fails', () => undefined, ['Contours are missing', 'Slopes are missing']],
  ['no matter at sea', () => new Response(null, { status: 404 }), []],
])('contours and slopes that are missing on a sheet are %s', async (_, answer, told) => {
  services.elevationTiles = 'https://ground.invalid/tilejson.json';
  answerRequests(answer);
  addContourLayers();
  await toggleSlopeAngle(true);
  const { warnings } = await renderMapImage(sheet, width, height);
  // Contours come first whatever fails first, because `watchRelief` goes by the order of its
  // notes.
  expect(warnings).toEqual(told.map((what) => `${what} on parts of this sheet`));
});

test('where people write on a sheet, the default basemap is the light one, below all that lies on it', async () => {
  const [dark, light] = await Promise.all(
    ['eclipse', 'colorful'].map((name) => resolveBasemapStyle(`vector:vt-${name}`)),
  );
  // No basemap layer may share this id, or its paint would be replaced as well.
  const item: LayerSpecification = { id: 'items', type: 'background', paint: { 'background-color': '#ff0000' } };
  const shown = { ...dark, layers: [...dark.layers, item] };
  makeBaseCurrent('vector:vt-shadow');
  // A basemap other than the default counts as the user's choice and comes back unchanged.
  expect(await lightenBasemap(shown)).toEqual(shown);
  makeBaseCurrent(defaultBaseKey);
  // Layers are matched by id and only their paint is exchanged, so this also proves that both
  // styles agree in everything else.
  expect((await lightenBasemap(shown)).layers).toEqual([...light.layers, item]);
});

test('without another renderer, a map of pictures is put together, from coarser tiles where finer ones are missing', async () => {
  refuseRenderers();
  const asked = await answerWithBlueTiles(13);
  const layer = baseLayers.get('osm');
  // The address must have the form from which the stubbed `fetch` reads the zoom.
  if (layer) layer._url = 'https://tiles.test/{z}/{x}/{y}.png';
  const image = await renderMapImage(sheet, width, height);
  expect(colorAt(image, 8, 46.5)).toEqual([0, 0, 255]);
  // Tiles of zoom 15 were asked for and refused, so the blue above comes from zoom 13 or a coarser
  // one.
  expect(asked.some((address) => address.includes('/15/'))).toBe(true);
  expect(image.img.width).toBe(width);
});

test('without another renderer, other maps say that the sheet is too much for the device', async () => {
  refuseRenderers();
  // A vector basemap has no ready pictures to put together, so here the fallback has to fail with
  // a message.
  makeBaseCurrent('vector:vt-eclipse');
  await expect(renderMapImage(sheet, width, height)).rejects.toThrow('couldn’t create the drawing buffer');
});
