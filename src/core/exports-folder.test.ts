import { expect, test } from 'vitest';
import { fakeShellFiles } from '../testing/shell-files';
import {
  deleteAllExports,
  exportsFolderSize,
  selectExportsToDelete,
  sweepNativeStorage,
  writeExportFile,
} from './exports-folder';
import { setHost } from './host';

const mebibyte = 1_048_576;
const now = Date.parse('2026-06-01');
const hoursAgo = (hours: number): number => now - hours * 3_600_000;

test.each([
  ['a large file that is new', [['new.gpx', 300, 2]], []],
  ['an old one, also in a small folder', [['old.PDF', 1, 8 * 24]], ['old.PDF']],
  [
    'the oldest of what is too large, and files without a time last',
    [
      ['none.csv', 100],
      ['b.kml', 100, 10],
      ['a.json', 100, 20],
      ['new.gpx', 150, 1],
    ],
    ['a.json', 'b.kml'],
  ],
  [
    'other files',
    [
      ['notes.txt', 900, 900],
      ['all.zip', 900, 900],
    ],
    [],
  ],
] as [string, [string, number, number?][], string[]][])('retention: %s', (_, files, expected) => {
  const entries = files.map(([name, size, age]) => ({
    name,
    size: size * mebibyte,
    mtime: age === undefined ? undefined : hoursAgo(age),
  }));
  expect(selectExportsToDelete([{ name: 'folder.gpx', type: 'directory', mtime: 1 }, ...entries], now)).toEqual(
    expected,
  );
});

test('files are written in pieces, into the cache where there is no other storage, and removed again', async () => {
  const { plugin, files, writes } = fakeShellFiles(
    { 'CACHE/older.gpx': { size: 5, mtime: 1 }, 'CACHE/keep.bin': { size: 5, mtime: 1 } },
    { external: false },
  );
  setHost({ kind: 'android', files: plugin });
  const uri = await writeExportFile(plugin, new Blob([new Uint8Array(7 * mebibyte)]), 'map.pmtiles');
  expect(uri).toBe('file:///CACHE/Exports/map.pmtiles');
  expect(writes).toEqual([3 * mebibyte, 3 * mebibyte, mebibyte]);
  expect(await exportsFolderSize()).toBe(7 * mebibyte);
  expect(await sweepNativeStorage()).toEqual({ deleted: 0, bytes: 0, legacy: 1 });
  expect(await deleteAllExports()).toBe(1);
  expect([...files.keys()]).toEqual(['CACHE/keep.bin']);
});

test('without a native shell there is nothing to sweep', async () => {
  setHost({ kind: 'web' });
  expect([await sweepNativeStorage(), await exportsFolderSize(), await deleteAllExports()]).toEqual([
    { deleted: 0, bytes: 0, legacy: 0 },
    0,
    0,
  ]);
});
