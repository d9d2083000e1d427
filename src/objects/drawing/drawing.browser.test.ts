/*
 * Runs the drawing tools on a small map in the browser, from the start of a tool to the item in
 * the edit dialog. Clicks are handed to the tool code directly, while drags are sent to the canvas
 * as pointer events and so pass through the gesture code as well. Results are read from the
 * sketch, the status bar and the dialog. The sketch is module state that outlives a single test,
 * whereas the page and the map are built anew before each one.
 */
import type { GeoJSONSource } from 'maplibre-gl';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { LatLng } from '../../core/geo/lat-lng';
import { settings } from '../../core/settings/settings';
import { handleMapClick } from '../../map/input/map-click';
import { activeTool as activeToolHook, handleToolMapClick as toolClickHook } from '../../map/map-hooks';
import { currentMap, type MapView } from '../../map/map-view';
import { createMapView } from '../../map/start/map-creation';
import { answerDialog } from '../../testing/dialogs';
import { eventually } from '../../testing/eventually';
import { showPageFrame } from '../../testing/page-frame';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { addPageActions } from '../../ui/page-actions';
import { closeEditDialog, editingObject } from '../editor/edit-dialog';
import { mapObjects } from '../store/object-store';
import './buffer-ring'; // so that the tool finds it loaded
import { installDraftGestures } from './canvas-gestures';
import { freehandHandleSample } from './drafts';
import { startAdd } from './drawing-tools';
import * as drawing from './feature';
import { pickPoint } from './pick-point';
import {
  armTool,
  finishTool,
  handleToolMapClick,
  leaveDrawingTool,
  resetDrawingTools,
  updateDrawingReadout,
} from './tool-control';
import { activeTool, sketch } from './tool-state';
import { freehandStatusText } from './tool-texts';

// The bar's buttons run page actions by name, so these must be registered before a test presses
// one.
addPageActions(drawing);

let map: MapView;
beforeEach(async () => {
  showPageFrame();
  document.getElementById('map3d')?.remove();
  map = await showSmallMap();
  // The expected texts and the sizes typed into the forms are in kilometres and metres.
  settings.distUnit = 'metric';
  // Has to follow the map's creation: the listeners go on the map3d element present at this
  // moment, and without one nothing would be installed.
  installDraftGestures();
  activeToolHook.connect(activeTool);
  // With both hooks connected, a click given to handleMapClick reaches the tool in use.
  toolClickHook.connect(handleToolMapClick);
});
afterEach(() => {
  removeSmallMap();
  document.body.replaceChildren();
});

const bar = () => document.getElementById('drawingStatus') as HTMLElement;
const barText = () => bar().querySelector('.drawing-bar-text')?.textContent;
/**
 * Takes the first button with exactly this text. If there is none, nothing is pressed and the test
 * fails only at a later expectation.
 */
const pressButton = (name: string) =>
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.trim() === name)?.click();

/**
 * Copies the two numbers out of the map's own point object, so that the result compares equal to
 * the plain points in the sketch.
 */
const pointAt = (x: number, y: number): LatLng => {
  const { lat, lng } = map.unproject([x, y]);
  return { lat, lng };
};
const click = (...places: [number, number][]) => {
  for (const [x, y] of places) handleToolMapClick({ latlng: pointAt(x, y) });
};
/**
 * The places are canvas pixels used as window coordinates, which agree because the canvas starts
 * at the window's top left corner.
 */
const pointer = (type: string, x: number, y: number, fields: PointerEventInit = {}) =>
  map.getCanvas().dispatchEvent(
    new PointerEvent(`pointer${type}`, {
      clientX: x,
      clientY: y,
      pointerId: 1,
      isPrimary: true,
      bubbles: true,
      ...fields,
    }),
  );

async function answer(kind: string, values: Record<string, string>): Promise<void> {
  // Not awaited yet, since the start completes only after the form below has been answered.
  const started = startAdd(kind);
  await eventually(() => expect(document.getElementById('geomForm')).not.toBeNull());
  // Fields that aren't named keep their defaults, which the sector case with only an empty inner
  // radius relies on.
  for (const [key, value] of Object.entries(values)) {
    (document.getElementById(`gf_${key}`) as HTMLInputElement).value = value;
  }
  await answerDialog('Add');
  await started;
}

/**
 * The three places form a right angle. From a to b the line runs level across the screen, which is
 * due east on this map.
 */
const a: [number, number] = [50, 50];
const b: [number, number] = [150, 50];
const c: [number, number] = [150, 150];

test.each([
  ['line', [a, b], { type: 'line', color: '#00ff00' }],
  ['assignment-line', [a, b], { type: 'assignment-line' }],
  ['polygon', [a, b, c], { type: 'polygon' }],
  ['assignment-area', [a, b, c], { type: 'assignment-area' }],
  ['highlight', [a, b, c], { type: 'highlight', color: '#facc15', fillOpacity: 0.32 }],
] as const)('clicks with the tool %s become an item', async (kind, places, item) => {
  // Only the plain line is expected to take the default colour. The highlight keeps its own
  // yellow.
  settings.defaultColor = '#00ff00';
  await startAdd(kind);
  // The last point is held back to show that the dialog doesn't open before the shape is complete.
  click(...places.slice(0, -1));
  expect(editingObject()).toBeNull();
  click(places[places.length - 1]);
  pressButton('Done');
  expect(editingObject()).toMatchObject({ ...item, latlngs: places.map((place) => pointAt(...place)) });
  expect([activeTool(), bar().hidden]).toEqual([null, true]);
});

test('a marker is placed at the middle of the map at once', async () => {
  await startAdd('clue');
  expect(editingObject()).toMatchObject({ type: 'clue', color: '#fbbf24', latlng: { lat: expect.closeTo(46.5) } });
  expect(activeTool()).toBeNull();
});

test('a double click ends a drawing and counts as one point', async () => {
  await startAdd('polygon');
  // The third click is one pixel away from b in each direction, as in a shaky double click, and
  // must not count as a third corner.
  click(a, b, [151, 51]);
  expect(finishTool()).toBe(true);
  expect(editingObject()).toBeNull(); // two points are no area

  await startAdd('bearing');
  // The repeated click on a is dropped, so the bearing is measured from a to b. It opens the
  // dialog without Done.
  click(a, a, b);
  expect(editingObject()).toMatchObject({ type: 'bearing', bearing: '90.0', length: expect.stringMatching(/^\d+$/) });
  expect(sketch.measurePoints).toEqual([]);
});

// Entries that are no positive number are skipped. A comma can be a decimal sign, so 0,5 is 500 m,
// yet 10,2 after it is read as two radii. A sector that passes north gets 360 added to its end: 30
// becomes 390, which keeps the end above the start.
test.each([
  ['range', { radii: '1, 2, x, -3' }, { type: 'range', customRadii: [1000, 2000] }],
  ['range', { radii: '0,5,10,2' }, { type: 'range', customRadii: [500, 10_000, 2000] }],
  ['range', { radii: '0,5; 1,5;2' }, { type: 'range', customRadii: [500, 1500, 2000] }],
  ['sector', { b1: '300', b2: '30' }, { type: 'sector', name: 'Sector 300°–30°', b1: 300, b2: 390, outer: 1000 }],
  ['sector', { inner: '' }, { b1: 0, b2: 90, inner: 0 }],
] as const)('the sizes asked for %s are those of the item', async (kind, values, item) => {
  await answer(kind, values);
  click(a);
  expect(editingObject()).toMatchObject({ ...item, latlng: pointAt(...a) });
});

test.each([
  ['range', { radii: 'x' }, 'Enter at least one radius'],
  ['sector', { b1: '' }, 'Invalid sector values'],
  ['buffer', { radius: '0' }, 'Invalid radius'],
] as const)('sizes of %s that make no shape start no tool', async (kind, values, warning) => {
  await answer(kind, values);
  expect(document.getElementById('qStatusBanner')?.textContent).toBe(warning);
  expect(activeTool()).toBeNull();
});

test('a buffer reaches around its points, over the date line too', async () => {
  // The points lie on both sides of the date line, at 179.95, 180.05 and 180.1 when counted
  // eastwards.
  map.jumpTo({ center: [180, 0] });
  await answer('buffer', { radius: '9000' });
  expect(barText()).toBe('Buffer 9.00 km — Click to add points · Double-click to finish buffer shape');
  for (const lng of [179.95, -179.95, -179.9]) handleToolMapClick({ latlng: { lat: 0, lng } });
  pressButton('Done');
  // The outline is computed by code that is loaded on demand, so the dialog can open a little
  // later than the press.
  await eventually(() => expect(editingObject()?.type).toBe('buffer'));
  // Brings all longitudes into 0 to 360, where -179.9 is 180.1. On the equator 9 km is about
  // 0.081°, so the edges are 179.95 - 0.081 = 179.87 and 180.1 + 0.081 = 180.18.
  const longitudes = (editingObject()?.latlngs ?? []).map(({ lng }) => (lng + 360) % 360);
  expect(Math.min(...longitudes)).toBeCloseTo(179.87, 2);
  expect(Math.max(...longitudes)).toBeCloseTo(180.18, 2);
});

test('the bar counts what is missing and measures up to the pointer', async () => {
  await startAdd('polygon');
  click(a);
  expect(barText()).toBe('1 point — 2 more for a polygon · drag a point to move it');
  click(b, c);
  expect(barText()).toBe('3 points — drag a point to move it · Done to finish the polygon');
  pressButton('Undo');
  expect(barText()).toBe('2 points — 1 more for a polygon · drag a point to move it');
  // After the undo, b is the last point. A pointer 0.01° north of it is 1.11 km away.
  const { lat, lng } = sketch.draftPoints[1];
  updateDrawingReadout({ lat: lat + 0.01, lng });
  expect(barText()).toMatch(/^Seg: 1\.11 km · Total: \d+\.\d\d km · 2 pts$/);
});

test('a dragged point moves, keeps the map still, and the click that ends the drag adds none', async () => {
  await startAdd('line');
  click(a, b);
  // Five pixels off b in both directions, which is within the reach of its handle.
  pointer('down', 155, 55);
  expect(map.dragPan.isEnabled()).toBe(false);
  pointer('move', ...c);
  pointer('up', ...c);
  expect(map.dragPan.isEnabled()).toBe(true);
  const event = { lngLat: map.unproject(c), point: map.project(map.unproject(c)) };
  // The browser sends a click after a drag. This first one is swallowed, and the same click given
  // again below adds a point, so only one is suppressed.
  handleMapClick(map, event);
  expect(sketch.draftPoints).toEqual([pointAt(...a), pointAt(...c)]);
  handleMapClick(map, event);
  expect(sketch.draftPoints).toHaveLength(3);
});

// Each row leaves an unfinished polygon in another way. In the last one Undo must also replace the
// line tool that has started meanwhile.
test.each<[string, () => unknown]>([
  ['Done with too few points', () => pressButton('Done')],
  ['Escape', resetDrawingTools],
  ['another tool', () => startAdd('line')],
])('what %s drops can be had back', async (_, leave) => {
  await startAdd('polygon');
  click(a, b);
  await leave();
  expect(sketch.draftPoints).toEqual([]);
  pressButton('Undo');
  expect([activeTool(), sketch.draftPoints]).toEqual(['polygon', [pointAt(...a), pointAt(...b)]]);
  click(c);
  pressButton('Done');
  expect(editingObject()?.latlngs).toHaveLength(3);
});

/**
 * Declared outside because the table is built before the test runs. Its row reads the controller
 * only when called.
 */
let asking: AbortController;
test.each<[string, () => unknown, LatLng | null]>([
  ['a click', () => click(c), { lat: expect.any(Number), lng: expect.any(Number) }],
  ['Exit', () => pressButton('Exit'), null],
  ['the one who asked', () => asking.abort(), null],
])('after waiting for a point, which %s ends, the tool in use and its drawing go on', async (_, end, point) => {
  asking = new AbortController();
  await startAdd('freedraw');
  drawStroke(40);
  const picked = pickPoint('Where is the car?', asking.signal);
  // While a point is awaited, the map can be moved again, although freehand drawing had locked it.
  expect([barText(), map.dragPan.isEnabled()]).toEqual(['Where is the car?', true]);
  drawStroke(40); // moves the map, not the stroke
  expect(sketch.freehandStrokes).toHaveLength(1);
  end();
  expect(await picked).toEqual(point);
  // The lock and the text of the freehand tool must both come back, or the next stroke would drag
  // the map.
  expect([activeTool(), barText(), map.dragPan.isEnabled()]).toEqual(['freedraw', freehandStatusText(), false]);
  drawStroke(100);
  expect(sketch.freehandStrokes).toHaveLength(2);
});

test('another question or another tool ends waiting for a point', async () => {
  // The second question answers the first with null, and starting a tool does the same to the
  // second.
  const [first, second] = [pickPoint('First?'), pickPoint('Second?')];
  expect(await first).toBeNull();
  await startAdd('line');
  expect([await second, activeTool()]).toEqual([null, 'line']);
});

test('a drawing stays on the map until its dialog closes', async () => {
  await startAdd('line');
  click(a, b);
  pressButton('Done');
  const drawnLines = async () =>
    ((await map.getSource<GeoJSONSource>('lines3d')?.getData()) as GeoJSON.FeatureCollection | undefined)?.features;
  await eventually(async () => expect(await drawnLines()).toHaveLength(1));
  closeEditDialog();
  // The unsaved drawing leaves the map with the dialog, so the source ends up empty.
  await eventually(async () => expect(await drawnLines()).toEqual([]));
});

/**
 * Sends 50 moves along a level line, 2 pixels apart.
 */
function drawStroke(y: number): void {
  pointer('down', 20, y);
  for (let x = 22; x <= 120; x += 2) pointer('move', x, y);
  pointer('up', 120, y);
}

test('freehand strokes are simplified, and a second finger drops the one under way', async () => {
  await startAdd('freedraw');
  drawStroke(40);
  pointer('down', 20, 100);
  pointer('move', 60, 100);
  // The second finger cancels the stroke. The later move and release of the first finger then find
  // no gesture and must add nothing.
  pointer('down', 200, 150, { pointerId: 2, isPrimary: false });
  pointer('move', 90, 100);
  pointer('up', 90, 100);
  pointer('down', 20, 140); // a dot is no stroke
  pointer('up', 22, 140);
  // One stroke is left, and its straight run of points is reduced to the two ends.
  expect(sketch.freehandStrokes.map((stroke) => stroke.length)).toEqual([2]);
  expect(sketch.draftPoints).toEqual([]);

  drawStroke(100);
  pressButton('Done');
  expect(mapObjects().map(({ type }) => type)).toEqual(['line', 'line']);
  expect(document.getElementById('qStatusBanner')?.textContent).toBe('Saved 2 strokes to Map Items');
  expect(map.dragPan.isEnabled()).toBe(true);
});

test('another tool starts only after the user has given up the unsaved strokes', async () => {
  // Both answers are tried in turn: keeping leaves the tool and its stroke as they were,
  // discarding lets the line tool start.
  for (const [reply, tool, strokes] of [
    ['Keep drawing', 'freedraw', 1],
    ['Discard', 'line', 0],
  ] as const) {
    armTool('freedraw', { freehandStrokes: [[pointAt(...a), pointAt(...b)]] });
    const starting = startAdd('line');
    // Both requests wait for the same dialog, so one answer has to settle them.
    const leaving = leaveDrawingTool(); // asked twice, answered once
    expect(sketch.freehandStrokes).toHaveLength(1);
    await answerDialog(reply);
    await starting;
    expect(await leaving).toBe(reply === 'Discard');
    expect([activeTool(), sketch.freehandStrokes.length]).toEqual([tool, strokes]);
  }
});

test('drawing by dragging works on a map that comes after the tools', async () => {
  // The gesture listeners are already installed when this map is created, so they must find the
  // new canvas by themselves.
  createMapView([46.5, 8], 10);
  // The pointer helpers use this variable and would otherwise send their events to the old canvas.
  map = currentMap() as MapView;
  await map.once('load');
  await startAdd('freedraw');
  drawStroke(40);
  expect(sketch.freehandStrokes).toHaveLength(1);
});

test('a circle is as large as the drag; a touch makes none', async () => {
  await startAdd('circle');
  pointer('down', ...a);
  // Released where it was pressed, the circle has no size, so the tool stays armed and asks again.
  pointer('up', ...a);
  expect([activeTool(), barText()]).toEqual(['circle', 'Press and drag to size the circle']);
  pointer('down', ...a);
  pointer('move', ...b);
  expect(barText()).toMatch(/^Radius .* km — release to create$/);
  pointer('up', ...b);
  const { name, latlngs, bufferRadius } = editingObject() ?? {};
  // The radius is stored in metres and shown in kilometres with two decimals.
  expect(name).toBe(`Circle ${(Number(bufferRadius) / 1000).toFixed(2)} km`);
  expect(latlngs).toHaveLength(72);
});

test('a sketch over the date line is drawn in one piece', async () => {
  armTool('line', {
    draftPoints: [
      { lat: 0, lng: 179 },
      { lat: 0, lng: -179 },
    ],
  });
  const data = (await map.getSource<GeoJSONSource>('gldraft')?.getData()) as GeoJSON.FeatureCollection;
  // The line comes before its handles in the list. Its second longitude is -179 + 360 = 181, since
  // -179 itself would draw the line the long way round the world.
  expect(data.features[0].geometry).toEqual({
    type: 'LineString',
    coordinates: [
      [179, 0],
      [181, 0],
    ],
  });
});

test('a long stroke has 60 handles from its first to its last point', () => {
  // Up to 60 points, each one has a handle.
  expect(freehandHandleSample(3)).toEqual([0, 1, 2]);
  const handles = freehandHandleSample(200);
  // Handle i sits at i × 199 / 59, rounded: the second at 3.37, so 3, and the last at exactly 199.
  expect([handles.length, handles[0], handles[1], handles[59]]).toEqual([60, 0, 3, 199]);
});
