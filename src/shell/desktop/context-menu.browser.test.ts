/*
 * Opens the real context menu over a small map and checks its entries, its place, what closes it
 * and what its actions do with the point. Each test gets a new page frame and map in the desktop
 * layout, and both are taken away afterwards. The helpers find buttons by what the user sees, so
 * the tests depend on the English labels.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { answerDialog } from '../../testing/dialogs';
import '../../app/design/tokens.css';
import '../../app/design/controls.css';
import '../../app/desktop-layout.css';
import { settings } from '../../core/settings/settings';
import { currentMap } from '../../map/map-view';
import { startAdd } from '../../objects/drawing/drawing-tools';
import { activeTool, sketch } from '../../objects/drawing/tool-state';
import { editingObject } from '../../objects/editor/edit-dialog';
import { endAreaSelection } from '../../objects/store/item-hooks';
import { showPageFrame } from '../../testing/page-frame';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { addPageActions } from '../../ui/page-actions';
import { mapActionAt } from '../map-action-at';
import { openDesktopContextMenu, runContextAction, setMapMenuExtras } from './context-menu';

const point = { lat: 46.5, lng: 8 };
const menu = () => document.getElementById('dskCtx') as HTMLElement;
const isOpen = () => menu().checkVisibility();
/**
 * Fields given by a test replace the usual place, for example `lat` with NaN.
 */
const open = (fields = {}) => openDesktopContextMenu({ ...point, x: 20, y: 20, text: '46.5 N 8 E', ...fields });
/**
 * Only the buttons in the grids: copying and closing stand in the head of the menu.
 */
const labels = () => [...menu().querySelectorAll('.dsk-ctx-grid button')].map((button) => button.textContent?.trim());
const click = (label: string) => {
  const items = [...menu().querySelectorAll('button')];
  // The buttons in the head show only an icon, so they are found by their title.
  items.find((button) => [button.title, button.textContent?.trim()].includes(label))?.click();
};

addPageActions({ mapActionAt });

beforeEach(async () => {
  showPageFrame();
  document.getElementById('map3d')?.remove();
  document.documentElement.dataset.shell = 'desktop';
  await showSmallMap();
});
afterEach(() => {
  removeSmallMap();
  document.body.replaceChildren();
  delete document.documentElement.dataset.shell;
});

test('the menu offers what the app can do at a point, in the desktop layout alone', () => {
  // A point off the map has no usable coordinates, and the menu refuses to open.
  expect(open({ lat: Number.NaN })).toBe(false);
  expect(open()).toBe(true);
  expect(menu().textContent).toContain('46.5 N 8 E');
  expect(labels()).toEqual([
    'Point Info',
    'Distance',
    'Area',
    'Profile',
    'Marker',
    'Viewshed',
    'Line',
    'Photo',
    'Polygon',
  ]);
  delete document.documentElement.dataset.shell;
  expect(open()).toBe(false);
});

test('at the edge of the window the menu opens on the other side of the pointer', () => {
  // With 12 pixels left and a margin of 8, no menu fits after the pointer.
  const corner = { x: innerWidth - 12, y: innerHeight - 12 };
  open(corner);
  const { right, bottom } = menu().getBoundingClientRect();
  // The menu ends 2 pixels before the pointer. A precision of -0.5 allows about 1.6 pixels, enough
  // for rounded sizes.
  expect(right).toBeCloseTo(corner.x - 2, -0.5);
  expect(bottom).toBeCloseTo(corner.y - 2, -0.5);
});

test('Escape, a press beside it and a moving map close the menu, and keys go through its items', async () => {
  const escaped = vi.fn();
  // Stands for the page's own key handling, which must hear neither the arrow nor Escape while the
  // menu is open.
  document.addEventListener('keydown', escaped);
  open();
  await userEvent.keyboard('{ArrowUp}');
  // The menu itself has the focus at first, so going up leads to the last item.
  expect(document.activeElement?.textContent?.trim()).toBe('Polygon');
  await userEvent.keyboard('{Escape}');
  expect(isOpen()).toBe(false);
  document.removeEventListener('keydown', escaped);
  expect(escaped).not.toHaveBeenCalled();

  open();
  document.body.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  expect(isOpen()).toBe(false);
  open();
  currentMap()?.jumpTo({ center: [8, 46] });
  expect(isOpen()).toBe(false);
  // The map is already centred here, so the next jump moves nothing on the screen.
  open({ lat: 46, lng: 8 });
  currentMap()?.jumpTo({ center: [8, 46] }); // as the app does to wake the map
  expect(isOpen()).toBe(true);
  // The menu's point stays in the middle, so only the second point that is watched, the corner of
  // the map, gives the zoom away.
  currentMap()?.jumpTo({ zoom: 11 }); // around the menu's point
  expect(isOpen()).toBe(false);
});

test('the point becomes the new marker, the first point of a line, or a text in the user’s format', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  settings.coordFormat = 'dms';
  open();
  click('Copy coordinates');
  // Polled because the action goes on after the click; 46.5 degrees are 46°30'.
  await expect.poll(() => write.mock.calls).toEqual([[`46°30'0.0" N 8°0'0.0" E`]]);
  open();
  click('Line');
  await expect.poll(() => sketch.draftPoints).toEqual([point]);
  open();
  click('Marker');
  await expect.poll(editingObject).toMatchObject({ type: 'marker', latlng: point });
});

test('what is chosen takes the place of a download selection, but copying leaves it', async () => {
  const end = vi.fn();
  endAreaSelection.connect(end);
  // Called directly, without an open menu: closing one that isn't open does no harm.
  runContextAction('copy', point.lat, point.lng);
  expect(end).not.toHaveBeenCalled();
  runContextAction('marker', point.lat, point.lng);
  expect(end).toHaveBeenCalledWith(point);
});

test('an unsaved sketch is asked about, and to keep drawing is to leave the action', async () => {
  await startAdd('freedraw');
  // A stroke that isn't saved makes the next action ask first.
  sketch.freehandStrokes.push([point, { lat: 46.6, lng: 8 }]);
  for (const action of ['marker', 'line']) {
    runContextAction(action, point.lat, point.lng);
    await answerDialog('Keep drawing');
    // Gives an action that wrongly went on the time to change the tool before that is checked.
    await new Promise((resolve) => setTimeout(resolve));
    expect(activeTool()).toBe('freedraw');
    expect(sketch.freehandStrokes).toHaveLength(1);
  }
});

test('entries of plugins get the point; a failing plugin leaves the rest of the menu', async () => {
  open();
  // Taken before a provider is set, to compare with the menu after the failure.
  const ownEntries = labels();
  const run = vi.fn();
  setMapMenuExtras(() => ['A', 'B', 'C'].map((label) => ({ label, run })));
  open();
  expect(labels().slice(-3)).toEqual(['A', 'B', 'C']);
  click('B');
  // The entry gets latitude and longitude as two numbers, in this order.
  await expect.poll(() => run.mock.calls).toEqual([[46.5, 8]]);
  // The provider throws while the menu is being drawn, yet the menu must open with its own
  // entries.
  setMapMenuExtras(() => {
    throw new Error('broken');
  });
  open();
  expect(labels()).toEqual(ownEntries);
});
