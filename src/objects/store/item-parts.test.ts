import { expect, test } from 'vitest';
import { findPartEnds, listRuns } from './item-parts';
import type { MapObject } from './map-object';

const items = (ids: string) => [...ids].map((id) => ({ id }) as MapObject);
const runs = (list: string, parts: Record<string, string>) =>
  listRuns(items(list), new Map(Object.entries(parts).map(([key, ids]) => [key, items(ids)]))).map(
    ({ key, items }) => `${key}:${items.map(({ id }) => id).join('')}`,
  );

test.each([
  ['a deletion', 'bcdef', ['A:bc', 'B:def']],
  ['an addition at the end', 'abcdefg', ['A:abc', 'B:defg']],
  ['one before all others', 'xabcdef', ['A:xabc', 'B:def']],
  ['one in the middle', 'abcxdef', ['A:abcx', 'B:def']],
  ['a part that is gone', 'def', ['B:def']],
  ['another order', 'dbaefc', ['B:d', 'A:baefc']],
])('%s leaves the items in their parts and in their order', (_, list, expected) => {
  expect(runs(list, { A: 'abc', B: 'def' })).toEqual(expected);
});

test('a part ends at a hundred items and at 50 kB, and one long item is a part by itself', () => {
  expect(findPartEnds([])).toEqual([]);
  expect(findPartEnds(Array(230).fill(200))).toEqual([100, 200, 230]);
  expect(findPartEnds([20_000, 20_000, 20_000, 90_000, 10])).toEqual([2, 3, 4, 5]);
});
