/*
 * Lays a fixed panel over a small map and checks, in pixels, where one known point ends up beside
 * it. The first tests place the point at once. The later ones let the panel borrow the view, wait
 * for the eased move to arrive, and mostly compare the camera before and after the panel closes.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import '../../ui/sheets.css';
import { eventually } from '../../testing/eventually';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import type { MapView } from '../map-view';
import { isViewBorrowed } from './borrowed-view';
import { centreInFreeView, isInFreeView, keepInFreeView } from './free-view';

// The map is 300 by 200 pixels.
let map: MapView;
let panel: HTMLElement;
const point = { lat: 46.6, lng: 8.1 };

function showPanel(style: string): void {
  panel.style.cssText = `position:fixed;inset:auto;max-height:none;${style}`;
  panel.classList.add('open');
}
const placeOfPoint = (): number[] => {
  const { x, y } = map.project([point.lng, point.lat]);
  return [Math.round(x), Math.round(y)];
};

beforeEach(async () => {
  map = await showSmallMap();
  panel = Object.assign(document.createElement('section'), { id: 'panel', className: 'ct-sheet' });
  document.body.append(panel);
});
afterEach(() => {
  removeSmallMap();
  panel.remove();
});

// The point shifts by half of what is covered: a sheet from y 120 hides 80 pixels, so it rises by
// 40 to 60. The card reaches x 100 and pushes it right by 50. The page exceeds the 0.85 limit and
// counts for nothing.
test.each([
  ['no panel', '', [150, 100]],
  ['a sheet at the bottom', 'left:0;top:120px;width:300px;height:80px', [150, 60]],
  ['a card at the left', 'left:10px;top:10px;width:90px;height:180px', [200, 100]],
  ['a page over the whole map', 'left:0;top:0;width:300px;height:200px', [150, 100]],
])('beside %s, a point comes into the middle of what is free', (_, style, place) => {
  if (style) showPanel(style);
  centreInFreeView(point, { zoom: 12, animate: false });
  expect([map.getZoom(), placeOfPoint()]).toEqual([12, place]);
});

test('a point behind a panel isn’t in the free view', () => {
  centreInFreeView(point, { animate: false });
  showPanel('left:0;top:120px;width:300px;height:80px');
  expect(isInFreeView(point)).toBe(true);
  // This card ends at x 160, past the point at 150; the sheet began at y 120, below the point at
  // 100.
  showPanel('left:10px;top:10px;width:150px;height:180px');
  expect(isInFreeView(point)).toBe(false);
});

/** The user's place, a corner of the map with a sheet over it, and the view after the sheet has closed. */
const closeAfter = async (meanwhile: () => void): Promise<[before: string, after: string]> => {
  map.jumpTo({ center: [8, 46.5], zoom: 8.5 });
  const camera = (): string => `${map.getCenter()} ${map.getZoom()}`;
  const before = camera();
  showPanel('left:0;top:100px;width:300px;height:100px');
  keepInFreeView(point, 'panel');
  await eventually(() => expect(placeOfPoint()).toEqual([150, 50]));
  meanwhile();
  panel.classList.remove('open');
  // The mutation observer answers in a microtask queued when the class went, so one awaited
  // promise is enough.
  await Promise.resolve();
  return [before, camera()];
};

test('the map goes back at once when the panel closes, and following waits until then', async () => {
  const [before, after] = await closeAfter(() => {
    expect(isViewBorrowed()).toBe(true);
    // Reports a move without changing the camera, which mustn't end the borrowing.
    map.resize();
  });
  expect(after).toBe(before);
  expect(isViewBorrowed()).toBe(false);
});

test('a panel that opens in place of another gives back the view before the first', async () => {
  const [before, after] = await closeAfter(() => {
    panel.classList.remove('open');
    panel.classList.add('open');
    // In the same task, this disconnects the first observer before it can answer and keeps the
    // view already borrowed.
    keepInFreeView({ lat: 46.55, lng: 8.05 }, 'panel');
  });
  expect(after).toBe(before);
});

// An unmarked jump ends the borrowing; an ease still under way is left to finish; a place outside
// the earlier view keeps the map from going back.
test.each([
  ['it was moved meanwhile', () => map.jumpTo({ center: [8.2, 46.7] })],
  ['a button moves it at this moment', () => map.easeTo({ center: [8.2, 46.7], duration: 50 })],
  ['the place is out of that view', () => keepInFreeView({ lat: 10, lng: 10 }, 'panel')],
])('the map stays when %s', async (_, meanwhile) => {
  const [before, after] = await closeAfter(meanwhile);
  expect(after).not.toBe(before);
  expect(isViewBorrowed()).toBe(false);
});

test('the point stays in sight when the panel grows', async () => {
  showPanel('left:0;top:160px;width:300px;height:40px');
  keepInFreeView(point, 'panel');
  await eventually(() => expect(placeOfPoint()).toEqual([150, 80]));
  showPanel('left:0;top:100px;width:300px;height:100px');
  await eventually(() => expect(placeOfPoint()).toEqual([150, 50]));
});
