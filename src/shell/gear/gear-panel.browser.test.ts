/*
 * Drives the gear panel through the page, with clicks, a key press and filter texts, and compares
 * the screen with what the key-value store holds. Most tests start with open(), which stores a
 * list, opens the panel and waits for the first drawing; the steps after it rely on that wait. The
 * failure cases replace a method of the store by one that rejects, and put it back before they
 * check that the next change works. Saving goes on after a click, so stored results are polled.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { kvStore } from '../../core/storage/key-value-store';
import { unsavedMessages } from '../../core/storage/unsaved';
import { showPageFrame } from '../../testing/page-frame';
import { addPageActions, bindControls } from '../../ui/page-actions';
import * as gear from './feature';
import { gearList, readGearFields } from './gear-list';

const storeKey = 'quarlith_gear';
addPageActions(gear);

const find = <Found extends HTMLElement = HTMLInputElement>(selector: string) =>
  document.querySelector(selector) as Found;
const names = () => [...document.querySelectorAll('.record-name')].map((name) => name.textContent);
const headings = () => [...document.querySelectorAll('#gearList h3')].map((title) => title.textContent?.trim());
const stored = async () => (await kvStore.getItem<{ name: string; checked: boolean }[]>(storeKey)) ?? [];
const packed = async () => (await stored()).filter(({ checked }) => checked).map(({ name }) => name);
/**
 * The name doubles as a hexadecimal id, 'A' giving 10 and 'B' 11, so names here have to be hex
 * digits and differ within a list.
 */
const item = (name: string, fields = {}) => ({ id: Number(`0x${name}`), name, ...fields });

async function open(items: unknown): Promise<void> {
  await kvStore.setItem(storeKey, items);
  gear.openGearPanel();
  // The panel draws no count before the list is loaded, so a filled count shows that loading is
  // done.
  await expect.poll(() => find('#gearTotalItems').textContent).not.toBe('');
}

beforeEach(() => {
  showPageFrame();
  bindControls(document);
});

test('items stand under their categories, those of unknown ones under Other, with their weights', async () => {
  await open([
    item('A', { category: 'Boat', weight: 16, worn: 'worn' }),
    item('B', { category: 'Shelter', weight: 2, unit: 'lb', qty: 2 }),
    null,
    item('C', {}),
  ]);
  expect(names()).toEqual(['B', 'A', 'C']);
  // B weighs 2 lb × 2 = 64 oz. Boat has no heading of its own, so A joins C, which has no weight,
  // under Other.
  expect(headings()).toEqual(['Shelter (1) · 4 lb 0.0 oz', 'Other (2) · 1 lb 0.0 oz']);
  expect(find('#gearPanel .record-summary').textContent).toMatch(/3 items\s+Base: 4 lb 0.0 oz · Total: 5 lb 0.0 oz/);

  gear.filterGear('BOAT');
  expect(names()).toEqual(['A']);
  // The count and the base weight still cover the whole list; the total covers A alone, 16 oz.
  expect(find('#gearPanel .record-summary').textContent).toMatch(/3 items\s+Base: 4 lb 0.0 oz · Total: 1 lb 0.0 oz/);
  gear.filterGear('sled');
  expect(find('#gearList').textContent).toContain('No gear matches the filter.');
});

test('an edit keeps the check mark and the unknown category, and needs a name', async () => {
  await open([item('A', { category: 'Boat', unit: 'stone', checked: true })]);
  find('.record-name').click();
  find('#gearName').value = ' ';
  find('#gearForm [type=submit]').click();
  expect(find('#qStatusBanner').textContent).toBe('Name is required');
  expect(find('#gearForm').hidden).toBe(false);
  find('#gearName').value = 'Kayak';
  find('#gearQty').value = '2';
  find('#gearForm [type=submit]').click();
  expect(find('#gearForm').hidden).toBe(true);
  await expect.poll(stored).toMatchObject([{ name: 'Kayak', category: 'Boat', unit: 'stone', qty: 2, checked: true }]);
});

test('Escape leaves the form and not the panel', async () => {
  await open([]);
  gear.openGearAddForm();
  const press = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true });
  find('#gearName').dispatchEvent(press);
  expect(press.defaultPrevented && find('#gearForm').hidden).toBe(true);
  expect(find('#gearPanel').classList).toContain('open');
});

test('a change is added to what another tab has stored meanwhile', async () => {
  await open([item('A'), item('B')]);
  // Written past gearList, as another tab would do it: the list in memory still has A unchecked
  // and no C.
  await kvStore.setItem(storeKey, [item('A', { checked: true }), item('B'), item('C')]);
  (document.querySelectorAll('.gear-check input')[1] as HTMLInputElement).click();
  await expect.poll(packed).toEqual(['A', 'B']);
  await expect.poll(names).toEqual(['A', 'B', 'C']);
});

test('a list that could not be read is neither shown as empty nor erased by the next change', async () => {
  await kvStore.setItem(storeKey, [item('A')]);
  const read = vi.spyOn(kvStore, 'getItem').mockRejectedValue(new Error('no answer'));
  gear.openGearPanel();
  await expect.poll(() => find('#qStatusBanner')?.textContent).toContain('could not be read');
  expect(find('#gearList').textContent).not.toContain('No gear yet');
  read.mockRestore();
  // By its type readGearFields may give null; flatMap turns that into an empty array.
  await gearList.add([readGearFields({ name: 'B' })].flatMap((fields) => fields ?? []));
  expect(names()).toEqual(['A', 'B']);
});

test('what could not be stored stays on the screen, is told, and is stored with the next change', async () => {
  await open([item('A'), item('B')]);
  const save = vi.spyOn(kvStore, 'runStep').mockRejectedValue(new DOMException('full', 'QuotaExceededError'));
  find('.gear-check input').click();
  await expect.poll(unsavedMessages).toHaveLength(1);
  expect(find('.gear-check input').checked).toBe(true);
  // The screen is ahead of the store here: the check mark shows, but the stored A has none.
  expect(await packed()).toEqual([]);
  save.mockRestore();
  // This change doesn't touch check marks, so a packed A in the store proves that the earlier
  // change was written along with it.
  await gearList.change((items) => items.slice(0, 1));
  expect([await packed(), unsavedMessages()]).toEqual([['A'], []]);
});

test('a change waits for the disk, so that a killed browser has it', async () => {
  await open([]);
  // The spy starts after open() has stored its list, so that write isn't counted. Calls still go
  // through to the database.
  const begin = vi.spyOn(IDBDatabase.prototype, 'transaction');
  const fields = readGearFields({ name: 'Tent' });
  if (fields) await gearList.add([fields]);
  const writes = begin.mock.results
    .map(({ value }) => value as IDBTransaction)
    .filter(({ mode }) => mode !== 'readonly');
  expect(writes.map(({ durability }) => durability)).toEqual(['strict']);
  expect(await stored()).toMatchObject([{ name: 'Tent' }]);
});

test('a thousand items that are imported at once get ids of their own', async () => {
  await open([]);
  const fields = readGearFields({ name: 'Peg' });
  // fill repeats one and the same object, so nothing in the entries themselves tells them apart.
  if (fields) await gearList.add(Array(1000).fill(fields));
  const ids = (await kvStore.getItem<{ id: number }[]>(storeKey))?.map(({ id }) => id);
  expect(new Set(ids).size).toBe(1000);
});
