import { beforeEach, expect, test, vi } from 'vitest';
import { formatErrorReport } from '../../core/error-log';
import { resetModuleState } from '../../core/module-state';
import { partingStore } from '../../core/storage/key-value-store';
import { eventually } from '../../testing/eventually';
import { setDeviceUser } from './device-user';
import { itemTombstones, tombstonesKey } from './tombstones';

const now = Date.now();
const stored = () => Object.keys(JSON.parse(localStorage.getItem(tombstonesKey) ?? '{}')).sort();
const areStored = (...ids: string[]) => eventually(() => expect(stored()).toEqual(ids));

beforeEach(async () => {
  localStorage.clear();
  await partingStore.clear();
});

test('deletions of two pages and those that could not be stored at first are all kept', async () => {
  itemTombstones.bury('a', now);
  itemTombstones.bury('b', now);
  await areStored('a', 'b');
  // The other page has deleted c at the same moment, and doesn't know of b yet.
  localStorage.setItem(tombstonesKey, JSON.stringify({ a: now, c: now }));
  itemTombstones.reread();
  await areStored('a', 'b', 'c');

  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  itemTombstones.bury('d', now);
  await eventually(() => expect(formatErrorReport()).toContain('save-deletions'));
  itemTombstones.reread();
  expect(itemTombstones.get('d')).toBe(now);

  full.mockRestore();
  itemTombstones.unbury('a');
  await areStored('b', 'c', 'd');
});

test('a killed browser keeps its deletions, also when the next page deletes before they are read', async () => {
  itemTombstones.bury('a', now);
  await eventually(async () => expect(await partingStore.keys()).toHaveLength(1));
  localStorage.clear(); // the disk has nothing of the last minutes
  resetModuleState();
  itemTombstones.bury('b', now);
  await areStored('a', 'b');
});

test('thousands of deletions are one write', async () => {
  await itemTombstones.restore();
  const written = vi.spyOn(Storage.prototype, 'setItem');
  const read = vi.spyOn(Storage.prototype, 'getItem');
  for (let id = 0; id < 2000; id++) itemTombstones.bury(id, now);
  await eventually(() => expect(stored()).toHaveLength(2000));
  expect(written.mock.calls.filter(([key]) => key === tombstonesKey)).toHaveLength(1);
  expect(read.mock.calls.length).toBeLessThan(20);
});

test('a deletion keeps its user, also on later pages, until another tab has brought the item back', async () => {
  const ofOthers = () => ['a', 'b', 'c', 'd'].filter(itemTombstones.isByOthers);
  localStorage.setItem(tombstonesKey, JSON.stringify({ a: now })); // by an older version, which knew no users
  setDeviceUser('ann', false);
  itemTombstones.bury('b', now);
  await areStored('a', 'b');
  resetModuleState();
  itemTombstones.bury('c', now); // whoever isn't remembered is signed out with the page
  await areStored('a', 'b', 'c');
  expect(ofOthers()).toEqual(['b']);

  setDeviceUser('bob');
  itemTombstones.bury('d', now);
  itemTombstones.bury('c', now);
  await areStored('a', 'b', 'c', 'd');
  expect(ofOthers()).toEqual(['b', 'c']);
  localStorage.setItem(tombstonesKey, JSON.stringify({ a: now, b: now }));
  itemTombstones.reread();
  await areStored('a', 'b', 'd');
  expect(itemTombstones.get('c')).toBeNull();
});
