import { afterEach, beforeEach, expect, test } from 'vitest';
import '../../ui/sheets.css';
import { eventually } from '../../testing/eventually';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import type { MapView } from '../map-view';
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
  showPanel('left:10px;top:10px;width:150px;height:180px');
  expect(isInFreeView(point)).toBe(false);
});

test('the point stays in sight when the panel grows', async () => {
  showPanel('left:0;top:160px;width:300px;height:40px');
  keepInFreeView(point, 'panel');
  await eventually(() => expect(placeOfPoint()).toEqual([150, 80]));
  showPanel('left:0;top:100px;width:300px;height:100px');
  await eventually(() => expect(placeOfPoint()).toEqual([150, 50]));
});
