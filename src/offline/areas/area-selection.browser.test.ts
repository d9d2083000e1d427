/*
 * Runs the area selection on a real page with a small map and checks what a user would see: where
 * the box's handles lie, what the panel says and which buttons work. The tests start the selection
 * themselves, then act on it through mouse events, slider values or stored download jobs. They
 * share the map and the document, which are built before each test and taken down after it. Steps
 * that the selection doesn't wait for, such as the lookup of a running download, are checked with
 * a retry.
 */
import type { GeoJSONSource } from 'maplibre-gl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { downloadJobStore } from '../../archives/offline-stores';
import type { MapView } from '../../map/map-view';
import { makeBaseCurrent } from '../../map/picker/basemap-switch';
import { armTool } from '../../objects/drawing/tool-control';
import { answerDialog } from '../../testing/dialogs';
import { eventually } from '../../testing/eventually';
import { showPageFrame } from '../../testing/page-frame';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { addPageActions } from '../../ui/page-actions';
import { type DownloadJob, queueDownloadJob } from '../downloads/download-jobs';
import { selectedArea } from './area-box';
import { cancelAreaSelect, restoreAreaSelection, startAreaSelect } from './area-selection';
import { cancelActiveDownload } from './download-control';
import * as areas from './feature';

addPageActions(areas);

let map: MapView;
beforeEach(async () => {
  showPageFrame();
  document.getElementById('map3d')?.remove();
  map = await showSmallMap();
});
afterEach(() => {
  // Comes before the map is removed, so that the box is taken off a map that still exists. It also
  // drops the Escape listener, which sits on the document and would outlive the emptied body.
  cancelAreaSelect();
  removeSmallMap();
  document.body.replaceChildren();
});

const element = <Kind extends HTMLElement>(id: string) => document.getElementById(id) as Kind;
/**
 * Runs of white space become one blank, so that line breaks in the markup don't matter to the
 * expected texts.
 */
const text = (id: string) => element(id).textContent?.replace(/\s+/g, ' ').trim();
const handle = (name: string) => document.querySelector(`.area-handle-${name}`) as HTMLElement;
const centreOf = (target: HTMLElement) => {
  const { x, y, width, height } = target.getBoundingClientRect();
  return { x: x + width / 2, y: y + height / 2 };
};

/**
 * Needs at least one step, because the release happens at the last one. Moves and release go to
 * the canvas, as the pointer has left the handle by then.
 */
function drag(target: HTMLElement, ...steps: { x: number; y: number }[]): void {
  const send = (type: string, receiver: Element, { x, y }: { x: number; y: number }) =>
    receiver.dispatchEvent(
      new MouseEvent(type, { bubbles: true, cancelable: true, clientX: x, clientY: y, buttons: 1 }),
    );
  send('mousedown', target, centreOf(target));
  for (const step of steps) send('mousemove', map.getCanvas(), step);
  send('mouseup', map.getCanvas(), steps[steps.length - 1]);
}

test('a corner pulled across the opposite one turns the box over, and the estimate follows', async () => {
  await startAreaSelect();
  // Halts a camera move that showWholeSelection may have begun; otherwise the pixel positions
  // measured next would shift during the drag.
  map.stop();
  const before = selectedArea();
  const estimate = text('areaEstimate');
  const { x, y } = centreOf(handle('se'));
  // The first step stops 20 px left of the south-east corner and the second passes it on both
  // axes, so the box turns over during the drag and not just at its end.
  drag(handle('nw'), { x: x - 20, y }, { x: x + 10, y: y + 10 }, { x: x + 40, y: y + 30 });
  const after = selectedArea();
  // The corner that wasn't dragged stays put: the old south edge is now the north edge, and the
  // old east edge the west one.
  expect([after?.maxLat, after?.minLon]).toEqual([before?.minLat, before?.maxLon]);
  // A precision of 0 lets a position differ by less than half a pixel.
  expect(centreOf(handle('se'))).toEqual({ x: expect.closeTo(x + 40, 0), y: expect.closeTo(y + 30, 0) });
  expect(centreOf(handle('nw'))).toEqual({ x: expect.closeTo(x, 0), y: expect.closeTo(y, 0) });
  expect(text('areaEstimate')).not.toBe(estimate);
});

test('the middle handle moves the box, and the map stays', async () => {
  await startAreaSelect();
  map.stop();
  const [centre, corner, middle] = [map.getCenter(), centreOf(handle('nw')), centreOf(handle('move'))];
  drag(handle('move'), { x: middle.x + 10, y: middle.y + 5 }, { x: middle.x + 30, y: middle.y + 20 });
  expect(centreOf(handle('nw'))).toEqual({ x: expect.closeTo(corner.x + 30, 0), y: expect.closeTo(corner.y + 20, 0) });
  // A drag that also reached the map's own panning would change the centre.
  expect(map.getCenter()).toEqual(centre);
});

test('the zoom levels offered are those of the basemap, also of one chosen meanwhile', async () => {
  await startAreaSelect();
  const max = element<HTMLInputElement>('areaMaxZ');
  // The first value is the map's rounded zoom, here 10, plus 5; the limit of 18 is the basemap's
  // own.
  expect([max.value, max.max]).toEqual(['15', '18']);
  // Put above what the next basemap has, so that the switch must lower it: 18 becomes 14.
  max.value = '18';
  makeBaseCurrent('vector:vt-eclipse');
  restoreAreaSelection();
  expect([max.value, max.max, text('areaMaxZVal')]).toEqual(['14', '14', '14']);
  expect(text('areaEstimate')).toContain('VersaTiles Eclipse Vector · capped at z14 (overzooms beyond)');
  makeBaseCurrent('googleHybrid');
  restoreAreaSelection();
  expect(text('areaDownloadBlock')).toContain('Google does not allow');
  expect(element<HTMLButtonElement>('areaDownloadBtn').disabled).toBe(true);
});

test('a map that would have no trails is called an overview before it is downloaded', async () => {
  await startAreaSelect();
  const warnings = [9, 11, 12].map((zoom) => {
    element<HTMLInputElement>('areaMaxZ').value = String(zoom);
    // A value set by script fires no input event, so the handler is called by hand.
    areas.onAreaSelectZoomChange();
    return text('areaEstimate')?.includes('Overview only, without detail');
  });
  expect(warnings).toEqual([true, true, false]);
});

test('a new style brings the box back', async () => {
  await startAreaSelect();
  map.setStyle({ version: 8, sources: {}, layers: [] }, { diff: false });
  await map.once('style.load');
  // Shows that the new style really dropped the layers, so the next check can pass only through
  // restoreAreaSelection.
  expect(map.getLayer('gl-area-select-fill')).toBeUndefined();
  restoreAreaSelection();
  expect(map.getLayersOrder()).toEqual(['gl-area-select-fill', 'gl-area-select-line']);
  expect(await map.getSource<GeoJSONSource>('gl-area-select')?.getData()).toMatchObject({ type: 'Polygon' });
});

test('a drawing tool and the selection are never in use together', async () => {
  armTool('line');
  await startAreaSelect();
  expect(element('drawingStatus').hidden).toBe(true);
  // Now the other way round: arming a tool while the box is open has to end the selection.
  armTool('line');
  expect(selectedArea()).toBeNull();
});

test('a download from before the page was loaded is shown, and can be stopped', async () => {
  let closeTab = () => {};
  // The lock is exclusive and stays held until closeTab settles its promise, so any other request
  // for this name waits meanwhile.
  void navigator.locks.request('quarlith-downloads', () => new Promise<void>((resolve) => (closeTab = resolve)));
  const id = await queueDownloadJob({
    ...{ urlTemplate: 'https://tiles.invalid/{z}/{x}/{y}', minZoom: 0, maxZoom: 9 },
    ...{ minLat: 0, minLon: 0, maxLat: 1, maxLon: 1 },
  });
  const job = await downloadJobStore.getItem<DownloadJob>(id);
  // Gives the stored job the figures of a download that was cut off halfway.
  await downloadJobStore.setItem(id, { ...job, status: 'running', fetched: 40, total: 500 });
  await startAreaSelect();
  await eventually(() => expect(text('areaDownloadProgress')).toBe('Downloading 40 / 500 tiles…'));
  expect(text('areaSelectCancelBtn')).toBe('Stop download');
  // Not awaited yet: the call settles only after its question is answered on the next line.
  const stopped = cancelActiveDownload();
  await answerDialog('ok');
  await stopped;
  expect([text('areaDownloadProgress'), text('areaSelectCancelBtn')]).toEqual(['Canceled', 'Cancel']);
  // With the job gone from the store, nothing is left to take up again later.
  expect(await downloadJobStore.keys()).toEqual([]);
  closeTab();
});

test('a download without any tile says so, and the box is still there for another try', async () => {
  vi.stubGlobal('fetch', async () => new Response('', { status: 404 }));
  await startAreaSelect();
  // Zooms 0 to 3 keep the number of tiles small; the lower slider still stands at 0 from the
  // start.
  element<HTMLInputElement>('areaMaxZ').value = '3';
  const done = areas.confirmAreaDownload();
  await answerDialog('ok', 'Zoom: 0–3');
  await done;
  expect(text('areaSelectCancelBtn')).toBe('Stop download');
  await eventually(() =>
    expect(text('areaDownloadProgress')).toBe('✗ No tiles downloaded — check your connection and try again'),
  );
  expect(text('areaSelectCancelBtn')).toBe('Cancel');
  expect(element<HTMLButtonElement>('areaDownloadBtn').disabled).toBe(false);
  // The callback that closes the selection runs only on a "done" event, so a failed download
  // leaves the box open.
  expect(selectedArea()).not.toBeNull();
});
