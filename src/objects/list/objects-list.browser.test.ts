/*
 * Drives the Map Items panel and the search period dialogs in a browser: items go in through the
 * store, the panel's functions or the user's keys do the work, and the outcome is read back from
 * the page and the store. A function that asks something settles only after its dialog is
 * answered, so the tests start it without awaiting it, answer through the helpers, and then wait
 * for the effect. Before every test the page frame is set up again and its controls are bound to
 * the actions, which are registered once for the module.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { answerDialog } from '../../testing/dialogs';
import { eventually } from '../../testing/eventually';
import { recordSent } from '../../testing/item-feed';
import { closePanel } from '../../ui/sheets';
import '../../app/design/tokens.css';
import '../../app/design/controls.css';
import { showPageFrame } from '../../testing/page-frame';
import { addPageActions, bindControls } from '../../ui/page-actions';
import { quarlUndo } from '../../ui/undo-banner';
import { createFolder } from '../store/folders';
import { teamWarning } from '../store/item-hooks';
import type { MapObject, NewMapObject } from '../store/map-object';
import { addRecord, announceChange, findFolder, mapObjects, objectFolders, opPeriods } from '../store/object-store';
import { createSearchPeriod } from '../store/search-periods';
import * as list from './feature';

const latlng = { lat: 46.5, lng: 8 };
/**
 * The record is spread last, so a test can replace the marker type or the position as well as add
 * fields.
 */
function add(name: string, record: Partial<NewMapObject> = {}): MapObject {
  const item = addRecord({ type: 'marker', latlng, name, ...record });
  announceChange('soon');
  return item;
}
const element = (selector: string) => document.querySelector<HTMLElement>(selector);
/**
 * Reads the rows that are on the page, in their order there; in a long list these are fewer than
 * the items.
 */
const names = (): string[] =>
  [...document.querySelectorAll('.obj-item .obj-name')].map((name) => name.textContent ?? '');
/**
 * A change in the store redraws the list through oncePerFrame, so the rows follow a frame later.
 */
const nextFrame = () => new Promise(requestAnimationFrame);
const { openObjPanel, deleteAllObjects, bulkOpPeriod, deleteFolderById, addOpPeriod } = list;

/** Reads the question that is open, and answers it. */
async function answer(button: 'ok' | 'cancel', text?: string): Promise<string> {
  const box = await eventually(() => element('#qDlgBackdrop.open .q-dlg') ?? expect.fail());
  const input = box.querySelector('input');
  // A confirmation has no input, and a prompt keeps its suggested text when the test gives none.
  if (input && text !== undefined) input.value = text;
  const question = box.querySelector('.q-dlg-msg')?.textContent ?? '';
  await answerDialog(button);
  return question;
}

/**
 * Picks an option by its visible label and returns the line below the title, which for a search
 * period is its count per status.
 */
async function choose(label: string): Promise<string> {
  const box = await eventually(() => element('#qChooserBackdrop.open .q-dlg') ?? expect.fail());
  const question = box.querySelector('.q-dlg-msg')?.textContent ?? '';
  await answerDialog(label);
  return question;
}

addPageActions(list);
beforeEach(() => {
  showPageFrame();
  bindControls(document);
});

test('the open list follows the items and its filter; the count is of all items', async () => {
  openObjPanel();
  expect(element('#objectsList')?.textContent).toContain('No items yet.');
  add('Base Camp');
  add('Hut');
  await nextFrame();
  expect(names()).toEqual(['Base Camp', 'Hut']);

  await userEvent.fill(element('#objFilter') as HTMLElement, 'CAMP');
  expect(names()).toEqual(['Base Camp']);
  // The count comes from the whole store, so it stays at 2 while the filter leaves one row.
  expect([element('#objCount')?.textContent, element('#objCountLayers')?.textContent]).toEqual(['(2)', '(2)']);
  await userEvent.fill(element('#objFilter') as HTMLElement, 'lake');
  expect(element('#objectsList')?.textContent).toContain('No objects match the filter.');
});

test('what has changed while the list was closed is in it as soon as it is open', () => {
  add('Hut');
  openObjPanel();
  closePanel('objPanel');
  add('Camp');
  // No frame is awaited here: opening must draw the rows itself, and the item added meanwhile must
  // make the kept entries out of date.
  openObjPanel();
  expect(names()).toEqual(['Hut', 'Camp']);
});

test('of thousands of items only those in view are on the page, and the keyboard reaches the others', async () => {
  for (let index = 0; index < 3000; index++) add(`Item ${index}`);
  openObjPanel();
  expect(names().length).toBeLessThan(60);

  const reached = new Set<string>();
  element('.obj-item .obj-go')?.focus();
  // The walk starts at Item 0 and ends 90 Tabs later at Item 30, so a row takes three stops. The
  // frame after each Tab gives the list time to draw the rows that come next.
  for (let step = 0; step < 90; step++) {
    reached.add(document.activeElement?.querySelector('.obj-name')?.textContent ?? '');
    await userEvent.tab();
    await nextFrame();
  }
  expect(reached).toContain('Item 29');
  element('#objScroll')?.scrollTo(0, 1e9);
  await vi.waitUntil(() => names().includes('Item 2999'));
  // The focused row must stay on the page though it is scrolled far out of view; if it were
  // removed, the keyboard user would lose their place.
  expect(document.activeElement?.closest('.obj-row')?.textContent).toContain('Item 30');
});

test('names from strangers are shown as text', () => {
  add('<img src=x>', { color: 'red;background:url(x)' });
  openObjPanel();
  expect(names()).toEqual(['<img src=x>']);
  // The color is no hex value, so a fallback takes its place and the second declaration never
  // reaches the style.
  expect(element('.obj-kind')?.getAttribute('style')).toBe('--obj-color:#ef4444');
});

test('an item is deleted from its menu, the focus goes to the next row, and undo puts it back', async () => {
  for (const name of ['One', 'Two', 'Three']) add(name);
  openObjPanel();
  const menuButton = document.querySelectorAll<HTMLElement>('.obj-menu-btn')[1];
  menuButton.focus();
  await userEvent.keyboard('{Enter}');
  expect(document.activeElement?.textContent?.trim()).toBe('Go To');
  await userEvent.keyboard('{Escape}');
  expect(document.activeElement).toBe(menuButton);
  // Escape closes the menu alone, not the panel behind it.
  expect(element('#objPanel')?.className).toContain('open');

  await userEvent.keyboard('{Enter}{End}{Enter}');
  await eventually(() => expect(names()).toHaveLength(2));
  expect(document.activeElement?.closest('.obj-row')?.textContent).toContain('Three');
  await quarlUndo();
  // The restored item is back between its neighbours, not at the end.
  expect(mapObjects().map(({ name }) => name)).toEqual(['One', 'Two', 'Three']);
});

test('"Delete All" says what it deletes, and does no more', async () => {
  add('Camp 1');
  add('Hut');
  openObjPanel();
  void deleteAllObjects();
  expect(await answer('cancel')).toBe('Delete all 2 map items?');

  createFolder('Huts');
  // The filter matches one item of two, so this counts as a filtered deletion and the folder has
  // to survive it.
  list.filterObjects('Camp');
  void deleteAllObjects();
  expect(await answer('ok')).toBe('Delete the 1 item matching “Camp”?');
  await vi.waitUntil(() => mapObjects().length === 1);
  expect(objectFolders()).toHaveLength(1);

  list.filterObjects('');
  teamWarning.connect(() => 'Your team too.');
  void deleteAllObjects();
  expect(await answer('ok')).toBe('Delete all 1 map item and every folder?\nYour team too.');
  await vi.waitUntil(() => mapObjects().length === 0);
  expect(objectFolders()).toHaveLength(0);
});

test('a deleted folder leaves its items on the map', async () => {
  const { id } = createFolder('Huts');
  // The folder's id is stored once as a number and once as text; both must count as inside it.
  const items = [add('One', { folderId: id }), add('Two', { folderId: String(id) })];
  void deleteFolderById(id);
  expect(await answer('ok')).toBe('Delete the folder “Huts”? The 2 items inside are kept and moved out of the folder.');
  await vi.waitUntil(() => !findFolder(id));
  expect(mapObjects().map(({ folderId }) => folderId)).toEqual([null, null]);
  // The objects that were returned on adding show the new folderId too, so the store changes them
  // in place.
  expect(mapObjects()).toEqual(items);
});

test('a search period is made, and all its assignments are changed at once', async () => {
  void addOpPeriod();
  await answer('ok', ' Night 1 ');
  await vi.waitUntil(() => opPeriods().length === 1);
  const [{ id, name }] = opPeriods();
  expect(name).toBe('Night 1');

  const latlngs = [latlng, { lat: 46.6, lng: 8 }];
  // Without an argument the Status key is left out altogether, and such an assignment is counted
  // as a draft: hence 2 draft and 1 assigned below.
  const assign = (Status?: string) =>
    add('Sweep', { type: 'assignment-line', latlngs, sar: { OpPeriod: String(id), ...(Status ? { Status } : {}) } });
  const items = [assign('Draft'), assign(), assign('Assigned')];
  const sent = recordSent();

  const changing = bulkOpPeriod(id);
  expect(await choose('Set status: Assigned')).toBe('2 draft · 0 prepared · 1 assigned · 0 in progress · 0 completed');
  await changing;
  expect(items.map(({ sar }) => sar?.Status)).toEqual(['Assigned', 'Assigned', 'Assigned']);
  expect(sent).toHaveLength(3);

  const again = bulkOpPeriod(id);
  await choose('Set status: Assigned');
  await again;
  // Still three: on the second run every status is already right, so nothing more is sent.
  expect(sent).toHaveLength(3);
  expect(element('#qStatusBanner')?.textContent).toBe('Nothing needed changing');

  const frequencies = bulkOpPeriod(id);
  await choose('Set radio frequencies…');
  await answer('ok', '155.160');
  await answer('cancel');
  await frequencies;
  // Cancelling the second question drops the answer to the first as well.
  expect(items[0].sar?.Freq1).toBeUndefined();
});

test('a period without assignments is not changed', async () => {
  const { id } = createSearchPeriod('Empty');
  // This can be awaited directly, because an empty period ends the call before any dialog opens.
  await bulkOpPeriod(id);
  expect(element('#qStatusBanner')?.textContent).toBe('No assignments in this search period yet.');
});
