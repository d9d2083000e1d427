import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { recordSent } from '../../testing/item-feed';
import { assignToFolder, createFolder, removeFolder, toggleFolderVisibility } from './folders';
import type { MapObject } from './map-object';
import { createMapObject, objectFolders, opPeriods } from './object-store';
import {
  applyAssignmentFields,
  assignmentColorPalette,
  createSearchPeriod,
  objectDisplayColor,
  removeSearchPeriod,
  searchPeriodAssignments,
  shuffleAssignmentColors,
  toggleSearchPeriodVisibility,
} from './search-periods';

let sent: string[];
const add = (fields: Partial<MapObject> = {}) =>
  createMapObject({ type: 'assignment-area', latlngs: [{ lat: 1, lng: 2 }], ...fields });

beforeEach(() => {
  vi.useFakeTimers();
  sent = recordSent();
});
afterEach(() => vi.clearAllTimers());

const expectSent = (...items: MapObject[]) => expect(sent).toEqual(items.map(({ id }) => `+${id}`));

test('an item is found in its folder whether the id comes as number or text, and outlives the folder', () => {
  const folder = createFolder('');
  expect(folder).toMatchObject({ name: 'New Folder', visible: true });
  const item = add();
  assignToFolder(String(item.id), String(folder.id));
  expect(item.folderId).toBe(folder.id);
  Object.assign(item, { folderId: String(folder.id) });
  toggleFolderVisibility(folder.id);
  expect([folder.visible, item.visible]).toEqual([false, false]);
  removeFolder(String(folder.id));
  expect(item.folderId).toBeNull();
  expect(objectFolders()).not.toContain(folder);
  expectSent(); // folders stay on the device
});

test('a search period colours, hides and releases its assignments', () => {
  const period = createSearchPeriod(' Day 1 ');
  expect(period).toMatchObject({ name: 'Day 1', color: '#f97316', thickness: 3, opacity: 0.7 });
  const item = add({ color: '#123456', sar: { OpPeriod: String(period.id) } });
  add({ type: 'clue', sar: { OpPeriod: String(period.id) } });
  expect(searchPeriodAssignments(period.id)).toEqual([item]);
  expect(objectDisplayColor(item)).toBe('#f97316');
  toggleSearchPeriodVisibility(period.id);
  expect(item.visible).toBe(false);
  removeSearchPeriod(period.id);
  expect([item.sar?.OpPeriod, objectDisplayColor(item), opPeriods()]).toEqual(['', '#123456', []]);
  for (let count = 0; count < 9; count++) createSearchPeriod('x');
  expect(opPeriods()[8].color).toBe('#f97316');
  expectSent(); // so do search periods
});

test('a bulk change counts and publishes what it changes, and a new status ends the acknowledgement', () => {
  const known = add({ sar: { Status: 'Acknowledged', AcknowledgedBy: 'K9', Freq1: '1', Freq2: '2' } });
  const fresh = add();
  expect(applyAssignmentFields([known, fresh], { freq1: '1', freq2: '' })).toBe(3);
  expect(known.sar).toMatchObject({ AcknowledgedBy: 'K9', Freq2: '' });
  expect(applyAssignmentFields([known, fresh], { status: 'Assigned' })).toBe(2);
  expect([known.sar, fresh.sar?.Status]).toEqual([{ Status: 'Assigned', Freq1: '1', Freq2: '' }, 'Assigned']);
  expectSent(known, fresh, known, fresh);
  expect(applyAssignmentFields([known, fresh], { status: 'Assigned' })).toBe(0);
  expect(applyAssignmentFields([known, fresh], { freq1: '1', freq2: '2' })).toBe(2);
  expectSent(known, fresh, known, fresh, known, fresh);
});

test('fifteen assignments get fifteen colours, and the next one the first again', () => {
  const items = Array.from({ length: 16 }, () => add());
  shuffleAssignmentColors(items);
  const colors = items.map(({ color }) => color);
  expect(colors.slice(0, 15).sort()).toEqual([...assignmentColorPalette].sort());
  expect(colors[15]).toBe(colors[0]);
});
