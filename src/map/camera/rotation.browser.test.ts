/*
 * Sends wheel, pointer and click events to a canvas and a compass button, with a plain object as
 * the map that remembers only its bearing. Its `setBearing` updates the button directly, so turns
 * show without a rendered frame. Each test starts at bearing 0 with new elements, which get their
 * own listeners.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { endHeadingUp } from '../map-hooks';
import { type MapView, setCurrentMap } from '../map-view';
import { enableRotationGestures, installRotateButton, updateRotateButton } from './rotation';

const gesture = { isEnabled: () => true, enable: () => {}, enableRotation: () => {} };

function showMap() {
  document.body.innerHTML =
    '<div><canvas></canvas></div>' +
    '<button id="mapRotateBtn" style="position:fixed;left:0;top:0;width:100px;height:100px"><i class="map-rotate-ico"></i></button>';
  let bearing = 0;
  const map = {
    dragPan: gesture,
    dragRotate: gesture,
    keyboard: gesture,
    scrollZoom: gesture,
    touchZoomRotate: gesture,
    touchPitch: gesture,
    getCanvas: () => document.querySelector('canvas'),
    getBearing: () => bearing,
    setBearing: (next: number) => {
      // Wraps into -180 up to but not including 180: 350 becomes -10, and 180 becomes -180.
      bearing = ((((next + 180) % 360) + 360) % 360) - 180;
      updateRotateButton();
    },
    on: () => {},
  } as unknown as MapView;
  setCurrentMap(map);
  enableRotationGestures(map);
  // A repeated call mustn't add a second wheel listener, or a swipe of 10 pixels would turn the
  // map by 8° instead of 4°.
  enableRotationGestures(map);
  installRotateButton(map);
  return map;
}

let map: MapView;
beforeEach(() => {
  map = showMap();
});

const button = () => document.getElementById('mapRotateBtn') as HTMLElement;
const iconTurn = () => Number.parseFloat(button().querySelector('i')?.style.transform.slice('rotate('.length) ?? '');

function press(type: string, clientX: number, clientY: number): void {
  button().dispatchEvent(new PointerEvent(type, { pointerId: 1, clientX, clientY, cancelable: true }));
}

// The first turns by 0.4 × 10. In the second, 10 is less than 0.85 × 12 = 10.2, so it counts as
// vertical; in the third, 1 is below the minimum of 1.5.
test.each([
  { scroll: { deltaX: 10, deltaY: 5 }, bearing: -4 },
  { scroll: { deltaX: 10, deltaY: 12 }, bearing: 0 },
  { scroll: { deltaX: 1, deltaY: 0 }, bearing: 0 },
  { scroll: { deltaX: 10, deltaY: 0, ctrlKey: true }, bearing: 0 },
])(
  'scrolling by $scroll turns the map to $bearing°; only what turns it is kept from zooming',
  ({ scroll, bearing }) => {
    const zoom = vi.fn();
    map.getCanvas().parentElement?.addEventListener('wheel', zoom);
    const event = new WheelEvent('wheel', { ...scroll, bubbles: true, cancelable: true });
    map.getCanvas().dispatchEvent(event);
    expect(map.getBearing()).toBeCloseTo(bearing);
    expect(zoom).toHaveBeenCalledTimes(bearing ? 0 : 1);
    expect(event.defaultPrevented).toBe(bearing !== 0);
  },
);

test('the compass icon turns the short way and goes on past a full turn', () => {
  // At 350 the map holds -10, so the icon goes from -270 by -80 to -350, not by 280 to 10.
  const turns = [90, 180, 270, 350, 370].map((bearing) => {
    map.setBearing(bearing);
    return iconTurn();
  });
  expect(turns.map(Math.round)).toEqual([-90, -180, -270, -350, -370]);
});

test.each([
  [0.4, false],
  [0.6, true],
  [359.4, true],
  [359.6, false],
])('at bearing %s° the compass shows: %s', (bearing, isShown) => {
  map.setBearing(bearing);
  expect(button().classList.contains('visible')).toBe(isShown);
});

test('dragging the compass a quarter round turns the map by 90° and ends heading-up following', () => {
  const stopFollowing = vi.fn();
  endHeadingUp.connect(stopFollowing);
  map.setBearing(10);
  // The button's centre is at 50, 50, so the pointer goes from right of it to below it: 90°
  // clockwise, added to the 10° at the press.
  press('pointerdown', 90, 50);
  press('pointermove', 50, 90);
  expect(map.getBearing()).toBeCloseTo(100);
  press('pointerup', 50, 90);
  press('pointermove', 10, 50);
  expect(map.getBearing()).toBeCloseTo(100);
  expect(stopFollowing).toHaveBeenCalledOnce();
});

// No move event is sent, so only the release can change the bearing, and it does so below 8
// pixels.
test.each([
  [7, 0],
  [8, 30],
])('a press that moves %s px leaves the map at %s°', (moved, bearing) => {
  map.setBearing(30);
  press('pointerdown', 50, 50);
  press('pointerup', 50 + moved, 50);
  expect(map.getBearing()).toBe(bearing);
});

test('the keyboard turns north up as a tap does', () => {
  map.setBearing(30);
  // A click made by code has a `detail` of 0, like one from a key.
  button().click();
  expect(map.getBearing()).toBe(0);
});

test('the click of a tap on the compass, which is gone by then, reaches nothing else', () => {
  const click = vi.fn();
  document.body.addEventListener('click', click, { once: true });
  press('pointerdown', 50, 50);
  press('pointerup', 50, 50);
  const clickMap = () => map.getCanvas().dispatchEvent(new MouseEvent('click', { detail: 1, bubbles: true }));
  // Stopped in the window's capture phase, before the body hears it; that also removes the
  // listener, so the next click passes.
  clickMap();
  expect(click).not.toHaveBeenCalled();
  clickMap();
  expect(click).toHaveBeenCalledOnce();
});
