/*
 * Puts the page frame on the test page, sends it clicks and key presses, and checks which panels
 * are open, where the focus is and what the drawing holds. The listeners are added once for all
 * tests, so before each one the mocks are cleared, the layout is unset and the sheets are closed.
 * Tests call the features' functions through `run`, while keys and bound controls go through the
 * page actions, where a few mocks stand in to count calls.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import './design/tokens.css';
import './design/controls.css';
import './frame.css';
import { settings } from '../core/settings/settings';
import * as layers from '../map/feature';
import { closeObjectMenu } from '../map/map-hooks';
import * as drawing from '../objects/drawing/feature';
import { pickPoint } from '../objects/drawing/pick-point';
import { armTool } from '../objects/drawing/tool-control';
import { sketch } from '../objects/drawing/tool-state';
import { openObjectEditor } from '../objects/editor/edit-dialog';
import * as editor from '../objects/editor/feature';
import { changeItemStyle, itemStyle } from '../objects/editor/item-style';
import { openEditStyle } from '../objects/editor/style-editor';
import * as list from '../objects/list/feature';
import * as marker from '../objects/marker/feature';
import * as shell from '../shell/feature';
import * as settingsPanel from '../shell/settings-panel';
import { showPageFrame } from '../testing/page-frame';
import * as actions from '../ui/feature';
import { addFeature, addPageActions, bindControls } from '../ui/page-actions';
import { closeOtherSheets, isPanelOpen, setPanelOpen } from '../ui/sheets';
import { initEvents } from './document-events';

/**
 * Spread after `frame` when the actions are added, so these mocks win over functions of the same
 * name. `run` looks in `frame` and doesn't reach them.
 */
const watched = { _qToolExit: vi.fn(), quarlUndo: vi.fn(), startAdd: vi.fn(), dismissMeasure: vi.fn() };
const frame: Record<string, (...args: never[]) => unknown> = {
  ...actions,
  ...drawing,
  ...editor,
  ...list,
  ...marker,
  ...layers,
  ...shell,
  ...settingsPanel,
};
/**
 * The ids come in the order of the document, not of opening, and the expected lists below follow
 * that.
 */
const openPanels = () => [...document.querySelectorAll('[role=dialog].open')].map((panel) => panel.id);
/**
 * A name that `frame` lacks does nothing and raises no error, so a mistyped one shows only in
 * later expectations.
 */
const run = (action: string) => frame[action]?.();
const click = (id: string) => document.getElementById(id)?.click();

/**
 * The event bubbles so that listeners on the document hear it, and is cancelable so that a test
 * can tell from `defaultPrevented` whether the key was taken.
 */
function press(key: string, options: KeyboardEventInit = {}, target: Element = document.body): KeyboardEvent {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...options });
  target.dispatchEvent(event);
  return event;
}

beforeAll(() => {
  addPageActions({ ...frame, ...watched });
  // The document keeps its listeners from test to test, so they are added once.
  showPageFrame();
  initEvents();
});

beforeEach(() => {
  vi.clearAllMocks();
  delete document.documentElement.dataset.shell;
  run('closeOtherSheets');
});

test('every panel and its backdrop stand once on the page', () => {
  const ids = [...document.querySelectorAll('[id]')].map((element) => element.id);
  // Keeps each id that occurred earlier in the list: from a, b, a it leaves the second a. A
  // failure thus names the duplicates.
  expect(ids.filter((id, index) => ids.indexOf(id) !== index)).toEqual([]);
});

test('a card at the right of the desktop’s map stays open beside a panel, but not below another card', () => {
  document.documentElement.dataset.shell = 'desktop';
  setPanelOpen('markerDetailSheet', true);
  run('openSettings');
  expect(openPanels()).toEqual(['markerDetailSheet', 'settingsModal']);
  // The argument names the sheet that may stay. It isn't open here, so nothing is left, not even
  // the card.
  closeOtherSheets('printPanel');
  expect(openPanels()).toEqual([]);
});

test('opening a panel closes the other sheets, and a tab opens and closes its own', () => {
  bindControls(document);
  // `setPanelOpen` opens a panel without closing others, which is how three can be open at once.
  for (const id of ['drawer', 'layersPanel', 'settingsModal']) setPanelOpen(id, true);
  click('btnObjects');
  expect(openPanels()).toEqual(['objPanel']);
  expect(document.getElementById('objPanelBackdrop')?.className).toContain('open');

  click('btnAdd');
  expect(openPanels()).toEqual(['addObjMenu']);
  click('btnAdd');
  expect(openPanels()).toEqual([]);
  expect(document.getElementById('btnAdd')?.className).not.toContain('active');
});

test('what a panel covers takes no keys, and the map takes taps as soon as the panel closes', async () => {
  // An element counts if it is neither inert itself nor a sheet that is closed. Its ancestors are
  // not looked at.
  const inPage = (id: string) => document.getElementById(id)?.matches(':not([inert], .ct-sheet:not(.open))');
  const inReach = () => ['map3d', 'brControls', 'bottomNav', 'objPanel', 'settingsModal'].filter(inPage);
  await page.viewport(390, 844);
  // What can be reached with nothing open, to compare with after the last panel has closed.
  const all = inReach();
  run('openObjPanel');
  // The object panel leaves the bottom navigation in reach, while the settings below cover that
  // too.
  expect(inReach()).toEqual(['bottomNav', 'objPanel']);
  openObjectEditor({ type: 'marker' });
  expect(inReach()).toEqual(['map3d']); // it can be moved beside the dialog
  run('closeEditDialog');
  run('openSettings');
  expect(inReach()).toEqual(['settingsModal']);
  run('closeSettings');
  expect(inReach()).toEqual(all);
  // Lists everything at that point that takes taps, from the top down. It is read right after the
  // closing, so a backdrop that went on taking taps while it fades would be found.
  const touched = document.elementsFromPoint(195, 100).map(({ id }) => id);
  expect(touched).toContain('map3d');
  expect(touched).not.toContain('settingsBackdrop');
});

test('an outside click closes the drawer and the tools in the phone layout only', () => {
  for (const [layout, expected] of [
    ['desktop', ['drawer', 'addObjMenu']],
    ['mobile', []],
  ] as const) {
    document.documentElement.dataset.shell = layout;
    setPanelOpen('drawer', true);
    setPanelOpen('addObjMenu', true);
    click('map3d');
    expect(openPanels()).toEqual(expected);
  }
});

test('the focus goes into a panel and back to what opened it, also through a drawer closed since', async () => {
  const tab = document.getElementById('btnMenu');
  tab?.focus();
  run('toggleDrawer');
  expect(document.activeElement?.id).toBe('drawer');

  // The focus now stands on an entry of the drawer, which closes when the object panel opens. On
  // closing the panel, that entry is out of reach, so the focus must go back to what opened the
  // drawer.
  document.querySelector<HTMLElement>('#drawer [data-click=openObjPanel]')?.focus();
  run('openObjPanel');
  expect(document.activeElement?.id).toBe('objPanel');
  run('closeObjPanel');
  expect(document.activeElement).toBe(tab);
});

test('Escape closes the sheets, but leaves the docked lists of the desktop layout', () => {
  for (const [layout, expected] of [
    ['mobile', []],
    ['desktop', ['layersPanel', 'objPanel']],
  ] as const) {
    document.documentElement.dataset.shell = layout;
    for (const id of ['layersPanel', 'objPanel', 'settingsModal', 'markerDetailSheet']) {
      setPanelOpen(id, true);
    }
    // One press closes all four sheets in the phone layout. In the desktop layout the two lists
    // stay, and the settings and the card go.
    press('Escape');
    expect(openPanels()).toEqual(expected);
  }
});

test('Escape closes the sheet over the Layers panel before the panel', () => {
  setPanelOpen('layersPanel', true);
  // The picker lies over the panel, so each press takes away one layer.
  setPanelOpen('basePickerSheet', true);
  press('Escape');
  expect(openPanels()).toEqual(['layersPanel']);
  press('Escape');
  expect(openPanels()).toEqual([]);
});

test('Escape takes a measurement off the map only when there is no panel to close', () => {
  setPanelOpen('layersPanel', true);
  // The first press is used up by the panel, and only the second reaches the measurement.
  press('Escape');
  expect(watched.dismissMeasure).not.toHaveBeenCalled();
  press('Escape');
  expect(watched.dismissMeasure).toHaveBeenCalledOnce();
});

test('Escape leaves the style editor without its changes, then the edit dialog, and only then the sheets', () => {
  run('openObjPanel');
  openObjectEditor({ type: 'marker', color: '#2563eb' });
  openEditStyle();
  // Changed in the editor but not confirmed, so Escape must bring back the colour that the marker
  // was opened with.
  changeItemStyle({ color: '#111827' });
  press('Escape');
  expect(itemStyle().color).toBe('#2563eb');
  expect(openPanels()).toEqual(['objPanel', 'editDialog']);
  press('Escape');
  expect(openPanels()).toEqual(['objPanel']);
  press('Escape');
  expect(openPanels()).toEqual([]);
});

test('Escape closes a panel whose own feature has not loaded yet', async () => {
  // The action is known by name at once, but its function comes only with the loading. The panel
  // therefore closes some time after the key press, and the test polls for it.
  addFeature(['closeMapDataPanel'], async () => ({ closeMapDataPanel: () => setPanelOpen('mapDataPanel', false) }));
  setPanelOpen('mapDataPanel', true);
  press('Escape');
  await expect.poll(openPanels).toEqual([]);
});

test('a tool that fails to end does not keep the sheets open', () => {
  // Escape also runs this hook, and its error must not stop the closing of the sheets.
  closeObjectMenu.connect(() => {
    throw new Error('no map');
  });
  run('openObjPanel');
  press('Escape');
  expect(isPanelOpen('objPanel')).toBe(false);
});

const point = { lat: 46, lng: 8 };

test('with unsaved strokes, Escape and undo belong to the drawing bar', () => {
  // Two strokes of one point each, so an undo that removes one stroke leaves one. The mocked
  // `_qToolExit` doesn't end the tool, which is why the drawing is still there for the undo.
  armTool('freedraw', { freehandStrokes: [[point], [point]] });
  run('openObjPanel');
  press('Escape');
  press('z', { ctrlKey: true });
  expect(watched._qToolExit).toHaveBeenCalledOnce();
  expect(sketch.freehandStrokes).toHaveLength(1);
  expect(isPanelOpen('objPanel')).toBe(true);
});

test('Escape ends waiting for a point, and the drawing goes on', async () => {
  armTool('line', { draftPoints: [point] });
  const picked = pickPoint('Where?');
  // While a point is awaited, Backspace must leave the drawn points alone.
  press('Backspace');
  // Lets the real function run for one press, as the mock would leave the promise of `pickPoint`
  // unsettled.
  watched._qToolExit.mockImplementationOnce(drawing._qToolExit);
  press('Escape');
  expect(await picked).toBeNull();
  expect([sketch.activeTool, sketch.draftPoints]).toEqual(['line', [point]]);
});

test('Backspace removes a point that was drawn; Ctrl+Z without one undoes the last deletion', () => {
  press('Backspace');
  // With Shift, the combination is not an undo, so the count stays at zero until the plain one
  // below.
  press('Z', { ctrlKey: true, shiftKey: true });
  expect(watched.quarlUndo).not.toHaveBeenCalled();
  press('z', { metaKey: true });
  expect(watched.quarlUndo).toHaveBeenCalledOnce();

  // Of the two points, Backspace removes one and the undo the other. The count of `quarlUndo`
  // stays at one, because the undo went to the drawing.
  armTool('line', { draftPoints: [point, point] });
  press('Backspace');
  press('z', { metaKey: true });
  expect(sketch.draftPoints).toEqual([]);
  expect(watched.quarlUndo).toHaveBeenCalledOnce();
});

test('keys typed into a field, or with another modifier, start nothing', () => {
  const field = document.getElementById('searchInput') as HTMLElement;
  // The key must stay with the field, or typed text could not be corrected.
  expect(press('Backspace', {}, field).defaultPrevented).toBe(false);
  press('M', { shiftKey: true }, field);
  press('M', { shiftKey: true, ctrlKey: true });
  expect(watched.startAdd).not.toHaveBeenCalled();
  // Otherwise the letter would be typed into the dialog that opens.
  expect(press('M', { shiftKey: true }).defaultPrevented).toBe(true);
  // Exactly one call also proves that the two presses before, in the field and with Ctrl, started
  // nothing.
  expect(watched.startAdd).toHaveBeenCalledExactlyOnceWith('marker');
});

test('behind the edit dialog, the keys of the map do nothing', () => {
  // Without the dialog, Backspace or the undo would remove this point, so finding it unchanged
  // shows that the keys were held off.
  armTool('line', { draftPoints: [point] });
  openObjectEditor({ type: 'marker' });
  press('M', { shiftKey: true });
  press('z', { ctrlKey: true });
  press('Backspace');
  expect(watched.startAdd).not.toHaveBeenCalled();
  expect(sketch.draftPoints).toEqual([point]);
  run('closeEditDialog');
});

test('an emptied map title is stored as "Untitled Map"', () => {
  const field = document.getElementById('mapTitle') as HTMLInputElement;
  for (const [typed, stored] of [
    ['Search 12', 'Search 12'],
    ['', 'Untitled Map'],
  ] as const) {
    field.value = typed;
    // Setting the value from a script fires no event, so the change is announced by hand.
    field.dispatchEvent(new Event('change'));
    expect(settings.mapTitle).toBe(stored);
  }
});
