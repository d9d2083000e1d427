/*
 * Checks that the times of local changes keep rising while the clock stands still.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { addMapObject, commitChange } from './local-changes';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => vi.clearAllTimers());

test('every change has a later time than the one before, also within a millisecond', () => {
  const item = addMapObject({ type: 'marker', latlng: { lat: 46, lng: 8 } });
  const before = item.updatedAt;
  for (const _ of [1, 2]) void commitChange({ changed: [item] });
  // The faked clock never moves, so each commit adds exactly 1 ms.
  expect(item.updatedAt).toBe(before + 2);
});
