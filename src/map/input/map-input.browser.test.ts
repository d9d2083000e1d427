/*
 * Drives a small map with DOM events and camera moves, and checks what reaches the hooks, the
 * settings and the page. `press` sends single pointer events and `clickMap` the mouse events of a
 * click, both to the same point, so a test can put a touch and its click together as a browser
 * does. Tests that depend on a delay switch to fake timers once the map is there.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../../core/settings/settings';
import { answerDialog } from '../../testing/dialogs';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { qAlert } from '../../ui/dialogs';
import { addFeature, addPageActions, runPageAction } from '../../ui/page-actions';
import { borrowView, passingMove } from '../camera/borrowed-view';
import * as features from '../map-hooks';
import type { MapView } from '../map-view';
import { installMapReadouts } from '../readouts/map-readouts';
import { scaleControl } from '../readouts/scale-bar';
import { isImmersive } from './immersive';
import { clientPointToLatLng } from './map-input';

let map: MapView;
beforeEach(async () => {
  map = await showSmallMap();
});
afterEach(() => {
  removeSmallMap();
  document.body.replaceChildren();
  // The mark of the immersive mode is on the root element, so emptying the body would leave it for
  // the next test.
  delete document.documentElement.dataset.immersive;
});

function press(type: string, fields: PointerEventInit = {}): void {
  // The middle of the small map, so a click here gives the map's centre. The events bubble because
  // the renderer listens on an element around the canvas.
  const place = { clientX: 150, clientY: 100, bubbles: true, cancelable: true };
  map.getCanvas().dispatchEvent(new PointerEvent(type, { ...place, pointerId: 1, pointerType: 'touch', ...fields }));
}

function clickMap(): void {
  // The renderer drops a click that lies too far from its mousedown, so all three share one place.
  for (const type of ['mousedown', 'mouseup', 'click']) {
    const place = { clientX: 150, clientY: 100, bubbles: true };
    map.getCanvas().dispatchEvent(new MouseEvent(type, place));
  }
}

test('a long press hides the controls and the next one shows them; neither is a click', () => {
  vi.useFakeTimers();
  const clicked = vi.fn();
  features.clickListeners.add(clicked);
  for (const isHidden of [true, false]) {
    press('pointerdown');
    // This fires move events though the view stays the same. They must not end the hold.
    map.jumpTo({ center: map.getCenter() }); // as the app does to wake the map
    vi.advanceTimersByTime(550);
    press('pointerup');
    clickMap();
    expect(isImmersive()).toBe(isHidden);
  }
  expect(document.getElementById('qStatusBanner')?.textContent).toContain('long-press again');
  expect(clicked).not.toHaveBeenCalled();

  // A new press that stays short: its click is the only one of the three that the listeners hear.
  press('pointerdown');
  press('pointerup');
  clickMap();
  expect(clicked).toHaveBeenCalledOnce();
});

test('a long press is told before plugins offer their menu, which keeps the controls', () => {
  vi.useFakeTimers();
  const answers: string[] = [];
  features.longPressListeners.add(() => answers.push('listener'));
  // `push` returns 2 here, so the hook answers true: a menu was offered, and the controls stay.
  features.offerPluginMenu.connect(() => answers.push('menu') > 0);
  press('pointerdown');
  vi.advanceTimersByTime(550);
  expect([answers, isImmersive()]).toEqual([['listener', 'menu'], false]);
});

test('taps right after a tool was chosen go to the tool, though it still has to load', async () => {
  const taken: number[] = [];
  features.handleToolMapClick.connect(({ latlng }) => taken.push(Math.round(latlng.lat)));
  let arrive = () => {};
  const loaded = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  const startTool = async () => {
    // The tool becomes active a step after its code has arrived, so the clicks have to wait for
    // the action to finish, not just for the loading.
    await Promise.resolve(); // a tool in hand may be left first
    features.activeTool.connect(() => 'line');
  };
  addFeature(['startTool'], () => loaded.then(() => ({ startTool })));
  // Not awaited, since both clicks must come while the tool is still loading.
  void runPageAction('startTool');
  clickMap();
  // Moved between the clicks: each must keep the place it had when it was made, 47 and then 40,
  // and not be worked out anew once the tool is there.
  map.jumpTo({ center: [0, 40] });
  clickMap();
  arrive();
  await expect.poll(() => taken).toEqual([47, 40]);
});

test('Enter on the map is a click on its middle', () => {
  const taken: number[] = [];
  features.activeTool.connect(() => 'line');
  features.handleToolMapClick.connect(({ latlng }) => taken.push(Math.round(latlng.lat)));
  map.jumpTo({ center: [0, 40] });
  map.getCanvas().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  expect(taken).toEqual([40]);
});

test('a finger held still while a marker moves leaves the controls', () => {
  vi.useFakeTimers();
  features.isMovingMarker.connect(() => true);
  press('pointerdown');
  // Longer than the 550 milliseconds of a hold, so it is the moving marker that keeps the mode
  // off.
  vi.advanceTimersByTime(600);
  expect(isImmersive()).toBe(false);
});

test('Shift draws under the pointer until it is released or the page loses the focus', () => {
  const sketched = vi.fn();
  features.sketchTo.connect(sketched);
  features.activeTool.connect(() => 'line');
  const move = (shiftKey: boolean) => press('mousemove', { shiftKey });
  const pressShift = () => document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Shift', shiftKey: true }));

  // Shift held in the mouse event isn't enough: without a keydown before it nothing is drawn.
  move(true);
  expect(sketched).not.toHaveBeenCalled();
  pressShift();
  move(true);
  // A page without the focus gets no keyup, so the blur has to end the drawing; the next move
  // draws nothing although it reports Shift.
  window.dispatchEvent(new Event('blur'));
  move(true);
  pressShift();
  // A move without Shift shows that the key was released unnoticed, and ends the drawing until the
  // next keydown.
  move(false);
  move(true);
  expect(sketched).toHaveBeenCalledOnce();
});

test('the view is saved once it rests, beyond the date line as well', () => {
  vi.useFakeTimers();
  settings.mapCenter = null; // a map that loads slowly has saved its first view
  map.jumpTo({ center: [190, 12], zoom: 7 });
  vi.advanceTimersByTime(1000);
  // Starts the wait of 1500 milliseconds again: after 1499 more nothing is saved, though 2499 have
  // passed since the first move.
  map.jumpTo({ center: [196, 12] });
  vi.advanceTimersByTime(1499);
  expect(settings.mapCenter).toBeNull();
  vi.advanceTimersByTime(1);
  expect(settings.mapCenter).toEqual({ lat: expect.closeTo(12), lng: expect.closeTo(-164) });
  expect(clientPointToLatLng(150, 100)?.lng).toBeCloseTo(-164);
});

test('while a panel borrows the view, the user’s own is saved', () => {
  vi.useFakeTimers();
  map.jumpTo({ center: [8.2, 46.7], zoom: 9 });
  // Borrowed while the save of the first view is still due. What is written in the end must be
  // that view, with zoom 9, and not the borrowed one with zoom 12.
  const view = borrowView();
  map.jumpTo({ center: [8.3, 46.6], zoom: 12 }, passingMove);
  // This move doesn't carry the mark of a passing one, and still must not get the borrowed view
  // saved.
  map.jumpTo({ center: map.getCenter() }); // as the app does to wake the map
  vi.advanceTimersByTime(1500);
  expect(settings).toMatchObject({ mapCenter: { lat: expect.closeTo(46.7), lng: expect.closeTo(8.2) }, mapZoom: 9 });
  view?.giveBack();
});

test('the corner shows zoom, scale and credits, and follows the map', async () => {
  addPageActions({ qAlert });
  installMapReadouts();
  // Installing a second time must add nothing: the corner keeps three children.
  installMapReadouts();
  const corner = map.getContainer().querySelector('.maplibregl-ctrl-bottom-left');
  const [zoom, scale, credits] = corner?.children ?? [];
  expect(corner?.children).toHaveLength(3);
  expect([zoom?.id, credits?.id, credits?.textContent]).toEqual(['sbZoom', 'mapAttrib', 'OpenStreetMap']);
  (credits as HTMLElement).click();
  await answerDialog('ok', '© OpenStreetMap contributors');

  const labels = () => [...(scale?.querySelectorAll('text') ?? [])].map((label) => label.textContent);
  map.jumpTo({ center: [0, 0], zoom: 0 });
  expect(labels()).toEqual(['5000 mi', '5000 km']);
  const drawing = scale?.firstChild;
  // A move due east changes neither zoom nor latitude, so the scale stays right and its drawing
  // must be the same element as before.
  map.panBy([5, 0], { animate: false });
  expect(scale?.firstChild).toBe(drawing);
  settings.distUnit = 'metric';
  // A changed setting moves no map, so the scale is told to draw itself again. The chosen unit
  // then comes first.
  scaleControl.update();
  expect(labels()).toEqual(['5000 km', '5000 mi']);
  expect(scale?.ariaLabel).toBe('Scale: 5000 km, 5000 mi');
});
