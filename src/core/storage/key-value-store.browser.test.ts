import { openDB } from 'idb';
import { expect, test, vi } from 'vitest';
import { resetModuleState } from '../module-state';
import { createRetryingStore, isDbConnectionLost, kvStore } from './key-value-store';

test('values come back as they were stored, and missing ones as null', async () => {
  await kvStore.setItem('a', { list: [1, new Uint8Array([2])] });
  await kvStore.setItem('b', 0);
  expect(await kvStore.getItem('a')).toEqual({ list: [1, new Uint8Array([2])] });
  expect(await kvStore.getItem('b')).toBe(0);
  expect(await kvStore.getItem('c')).toBeNull();
  expect([await kvStore.keys(), await kvStore.length(), await kvStore.key(1)]).toEqual([['a', 'b'], 2, 'b']);
  await kvStore.removeItem('a');
  expect(await kvStore.keys()).toEqual(['b']);
  await kvStore.clear();
  expect(await kvStore.length()).toBe(0);
});

test('iterating ends at the first callback that returns a value', async () => {
  const store = kvStore.createInstance({ name: 'iterated', storeName: 'entries' });
  for (const [index, key] of ['a', 'b', 'c'].entries()) await store.setItem(key, index);
  const seen: unknown[] = [];
  const found = await store.iterate((value, key, position) => {
    seen.push([value, key, position]);
    return key === 'b' ? 'found' : undefined;
  });
  expect(found).toBe('found');
  expect(seen).toEqual([
    [0, 'a', 0],
    [1, 'b', 1],
  ]);
});

test('a read and write in one step loses no other write', async () => {
  const add = () => kvStore.updateItem<number>('count', (count) => (count ?? 0) + 1);
  await Promise.all(Array.from({ length: 20 }, add));
  expect(await kvStore.getItem('count')).toBe(20);
});

test('the writes of one step happen together or not at all', async () => {
  await kvStore.setItem('a', 1);
  const fail = kvStore.runStep(async (step) => {
    await step.put('a', 2);
    await step.remove('a');
    throw new Error('changed my mind');
  });
  await expect(fail).rejects.toThrow('changed my mind');
  expect(await kvStore.getItem('a')).toBe(1);
  const unclonable = kvStore.runStep(async (step) => {
    await step.put('a', 2);
    await step.put('b', () => {});
  });
  await expect(unclonable).rejects.toThrow();
  expect(await kvStore.getItem('a')).toBe(1);
});

test('stores asked for later, together and by another page open at once and keep the older data', async () => {
  const open = (storeName: string) => kvStore.createInstance({ name: 'growing', storeName });
  const first = open('first');
  await first.setItem('key', 'old');

  // Another page with the same database, which lets go when asked.
  const other = await openDB('growing', undefined, {
    blocking: (_a, _b, event) => (event.target as IDBDatabase).close(),
  });
  await Promise.all(['second', 'third'].map((name) => open(name).setItem('key', name)));
  expect(other.objectStoreNames).toHaveLength(1);

  // And one that adds a store while this page is connected.
  const adding = await openDB('growing', 9, { upgrade: (database) => void database.createObjectStore('theirs') });
  adding.close();
  expect(await first.getItem('key')).toBe('old');
  expect(await open('third').getItem('key')).toBe('third');
});

test('a connection that the browser closed is opened again', async () => {
  await kvStore.setItem('key', 1);
  const transaction = vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementationOnce(function (
    this: IDBDatabase,
  ) {
    this.close();
    throw new DOMException('The database connection is closing.', 'InvalidStateError');
  });
  expect(await kvStore.getItem('key')).toBe(1);
  expect(transaction).toHaveBeenCalledTimes(2);
});

test('a database that failed to open is tried again by the next operation', async () => {
  resetModuleState();
  vi.spyOn(indexedDB, 'open').mockImplementationOnce(() => {
    throw new Error('no database today');
  });
  await expect(kvStore.getItem('key')).rejects.toThrow('no database today');
  await expect(kvStore.getItem('key')).resolves.not.toThrow();
});

test.each([
  [new Error('Connection to Indexed Database server lost. Refresh the page to try again'), true],
  ['the DATABASE CONNECTION IS CLOSING', true],
  [new DOMException('A transaction is not open', 'InvalidStateError'), true],
  [new DOMException('The cursor is at its end', 'InvalidStateError'), false],
  [new DOMException('The transaction is full', 'QuotaExceededError'), false],
  [null, false],
])('%s is a lost connection: %s', (error, expected) => {
  expect(isDbConnectionLost(error)).toBe(expected);
});

test('only a lost connection is retried, once, and a failed read calls no callback', async () => {
  const lost = new Error('database connection is closing');
  const getItem = vi.fn().mockRejectedValue(lost);
  const setItem = vi.fn().mockRejectedValue(new DOMException('full', 'QuotaExceededError'));
  const iterate = vi.fn(async (callback: (...entry: unknown[]) => unknown) => {
    callback('value', 'key', 0);
    if (iterate.mock.calls.length === 1) throw lost;
  });
  const store = createRetryingStore({ ...kvStore, getItem, setItem, iterate } as never, 1);
  await expect(store.getItem('key')).rejects.toBe(lost);
  await expect(store.setItem('key', 1)).rejects.toThrow('full');
  const callback = vi.fn();
  await store.iterate(callback);
  expect([getItem, setItem, callback].map((call) => call.mock.calls.length)).toEqual([2, 1, 1]);
});
