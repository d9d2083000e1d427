/*
 * Runs `listEntries` on the real object store and checks which rows come out and in what order.
 * `addSearch` fills the store with a period, folders and items, and `rows` turns each entry into a
 * short string, so that a whole list can be compared at once. The tests count on an empty store at
 * their start, as leftover items would add rows.
 */
import { expect, test } from 'vitest';
import type { MapObject, NewMapObject } from '../store/map-object';
import { addRecord, replaceFolders, replaceObjects, replacePeriods } from '../store/object-store';
import { listEntries } from './list-entries';

const latlng = { lat: 46.5, lng: 8 };
/**
 * A marker with a position unless the record says otherwise, so that each test names only what
 * matters to it.
 */
const add = (record: Partial<NewMapObject>): MapObject => addRecord({ type: 'marker', latlng, ...record });

/** One line for each row: headers with their count, items with the group that they stand in. */
const rows = (filter = ''): string[] =>
  listEntries(filter).map((entry) => {
    switch (entry.kind) {
      case 'period':
        return `${entry.period.name} (${entry.count})`;
      case 'folder':
        return `${entry.folder.name} (${entry.count})`;
      case 'clues-title':
        return `Clues (${entry.count})`;
      case 'item':
        return `${entry.group ?? 'unfiled'}: ${entry.item.name}`;
      default:
        return entry.kind;
    }
  });

/**
 * The ids are mixed on purpose: period 7.5 is also referred to as '7.5' and folder 1 as '1', so
 * lookups must compare them as text. The id 'constructor' would find an inherited property in a
 * plain object.
 */
function addSearch(): void {
  replacePeriods([{ id: 7.5, name: 'Night', color: '#f97316', thickness: 3, opacity: 0.7, visible: true }]);
  replaceFolders([
    { id: 1, name: 'Huts', visible: true },
    { id: 'constructor', name: 'Imported', visible: true },
    { id: 3, name: 'Empty', visible: true },
  ]);
  add({ name: 'Base Camp' });
  add({ name: 'Hut', folderId: '1' });
  add({ name: 'Trail', type: 'line', desc: 'past the campsite', folderId: 'constructor' });
  add({ name: 'Sweep', type: 'assignment-line', folderId: 1, sar: { OpPeriod: '7.5' } });
  add({ name: 'Other team', type: 'assignment-area', folderId: 1, sar: { OpPeriod: 'elsewhere' } });
  add({ name: 'Glove', type: 'clue', folderId: 1, sar: { OpPeriod: 7.5 } });
  add({ name: 'Lost folder', folderId: 99 });
}

// Sweep and Glove are in folder 1 as well, yet Huts counts only 2: the period and the clues come
// first. An unknown period leaves Other team in its folder, and the unknown folder 99 leaves its
// item unfiled.
test('items stand in their search period, with the clues, in their folder or in none', () => {
  addSearch();
  expect(rows()).toEqual([
    'Night (2)',
    'period: Sweep',
    'period: Glove',
    'Clues (1)',
    'clues: Glove',
    'Huts (2)',
    'folder: Hut',
    'folder: Other team',
    'Imported (1)',
    'folder: Trail',
    'Empty (0)',
    'unfiled: Base Camp',
    'unfiled: Lost folder',
    'new-folder',
  ]);
});

test('without items the list says so, above the folders and periods that there are', () => {
  // With neither folders nor periods, the row for a new folder is left out too.
  expect(rows()).toEqual(['no-items']);
  addSearch();
  replaceObjects([]);
  expect(rows()).toEqual(['no-items', 'Night (0)', 'Huts (0)', 'Imported (0)', 'Empty (0)', 'new-folder']);
});

test('the filter looks into names and notes, and follows their changes', () => {
  addSearch();
  const tent = add({ name: 'Tent' });
  // Night keeps its full count of 2 although none of its rows pass. Trail passes through its note,
  // and folders without a match are gone.
  expect(rows('camp')).toEqual(['Night (2)', 'Imported (1)', 'folder: Trail', 'unfiled: Base Camp']);
  // The filter above has already prepared this item's text, so the change shows that the kept text
  // is renewed.
  Object.assign(tent, { desc: 'CAMP 2' });
  expect(rows('camp')).toContain('unfiled: Tent');
  expect(rows('nothing like it')).toEqual([]);
});
