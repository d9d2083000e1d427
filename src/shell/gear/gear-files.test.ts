/*
 * Checks the pack list's files without a page, by calling the writer and the reader directly. One
 * test sends items through CSV and back; the others feed the reader text from spreadsheets and
 * JSON with odd or broken values. A bad value gets a default or drops its entry, while a file of
 * the wrong shape throws as a whole.
 */
import { expect, test } from 'vitest';
import { gearToCsv, readGearFile } from './gear-files';

/**
 * Comma, quotes and a line break are the characters that CSV must quote.
 */
const tent = {
  name: 'Tent, "red"',
  category: 'Shelter',
  weight: 1.5,
  unit: 'kg',
  qty: 2,
  worn: 'pack',
  notes: 'pegs\n"blue" bag, top',
  checked: true,
};
/**
 * Weight 0 is written as an empty cell and has to come back as 0.
 */
const rope = { ...tent, name: 'Rope', category: 'Climbing', weight: 0, notes: '', worn: 'worn', checked: false };

test('what is exported as CSV comes back as it was', () => {
  // Items need an id, but the file has no column for it, so the result is compared with the plain
  // fields.
  const items = [tent, rope].map((fields, id) => ({ id, ...fields }));
  expect(gearToCsv(items)).toMatch(/^"Name","Category","Weight","Unit","Qty","Worn","Notes","Checked"\n/);
  expect(gearToCsv(items)).toMatch(/"Rope","Climbing","","kg","2","worn","","N"$/);
  expect(readGearFile('GEAR.CSV', gearToCsv(items))).toEqual([tent, rope]);
});

test('columns go by their names, and blank records are skipped', () => {
  // The last record has no name but a price, so it isn't blank and becomes `Unnamed`. Its `yes` is
  // not one of the accepted words for checked, and its quantity 0 becomes 1.
  const text = '\uFEFFChecked, QTY ,"name",Price\r\ntrue,3,Stove,9\r\n , \r\n,,,\r\nyes,0,,9\r\n';
  expect(readGearFile('list.csv', text)).toMatchObject([
    { name: 'Stove', category: 'Other', weight: 0, unit: 'oz', qty: 3, worn: 'pack', checked: true },
    { name: 'Unnamed', qty: 1, checked: false },
  ]);
});

test('a German spreadsheet separates with semicolons, and writes decimals with a comma', () => {
  // The commas in `Zelt, rot` and `1,5` are not separators here, and the quoted semicolon stays in
  // the note.
  const text = 'Name;Weight;Unit;Notes\r\nZelt, rot;1,5;kg;"Heringe; blau"\r\n';
  expect(readGearFile('liste.csv', text)).toMatchObject([
    { name: 'Zelt, rot', weight: 1.5, unit: 'kg', notes: 'Heringe; blau' },
  ]);
});

test('an entry of a JSON file has sound values or is left out', () => {
  // `1e999` parses to Infinity, which is no usable weight and becomes 0. Quantity -4 becomes 1,
  // and 2.5 is cut to 2.
  const text = `[null, 5, {"name": " "}, {"name": "A", "weight": 1e999, "qty": -4, "notes": {}},
    {"name": "B", "weight": -1, "qty": 2.5, "checked": true}]`;
  expect(readGearFile('gear.JSON', text)).toMatchObject([
    { name: 'A', weight: 0, qty: 1, notes: '', checked: false },
    { name: 'B', weight: 0, qty: 2, checked: true },
  ]);
});

// In turn: an unknown extension, JSON that is no array, a first line without a name column, and an
// empty file.
test.each([
  ['gear.txt', 'Name\nTent'],
  ['gear.json', '{"name": "Tent"}'],
  ['gear.csv', 'Tent;2'],
  ['gear.csv', ''],
])('%s with %j is refused', (name, text) => {
  expect(() => readGearFile(name, text)).toThrow('Invalid format');
});

test('a quote that is never closed fails the whole file', () => {
  expect(() => readGearFile('gear.csv', 'Name,Notes\nTent,"red\nStove,')).toThrow('unterminated');
});
