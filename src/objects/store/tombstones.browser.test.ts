import { expect, test, vi } from 'vitest';
import { formatErrorReport } from '../../core/error-log';
import { itemTombstones, tombstonesKey } from './tombstones';

const now = Date.now();
const stored = () => Object.keys(JSON.parse(localStorage.getItem(tombstonesKey) ?? '{}')).sort();

test('deletions of two pages and those that could not be stored at first are all kept', async () => {
  itemTombstones.bury('a', now);
  itemTombstones.bury('b', now);
  await Promise.resolve();
  // The other page has deleted c at the same moment, and doesn't know of b yet.
  localStorage.setItem(tombstonesKey, JSON.stringify({ a: now, c: now }));

  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  itemTombstones.bury('d', now);
  await Promise.resolve();
  expect(formatErrorReport()).toContain('save-deletions');
  itemTombstones.reread();
  expect(itemTombstones.get('d')).toBe(now);

  full.mockRestore();
  itemTombstones.unbury('a');
  await Promise.resolve();
  expect(stored()).toEqual(['b', 'c', 'd']);
});

test('thousands of deletions are one write', async () => {
  const written = vi.spyOn(Storage.prototype, 'setItem');
  const read = vi.spyOn(Storage.prototype, 'getItem');
  for (let id = 0; id < 2000; id++) itemTombstones.bury(id, now);
  await Promise.resolve();
  expect(written).toHaveBeenCalledOnce();
  expect(read.mock.calls.length).toBeLessThan(3);
});
