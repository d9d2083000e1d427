import { expect, test, vi } from 'vitest';
import { makeRoom, saveMakingRoom } from './make-room';

test.each([
  [0, 0, true],
  [1, 1, true],
  [2, 2, true],
  [3, 2, false],
])('a save that finds no room %i times has room made %i times', async (failures, times, isSaved) => {
  const full = new DOMException('full', 'QuotaExceededError');
  const save = vi.fn(async () => true);
  for (let count = 0; count < failures; count++) save.mockRejectedValueOnce(full);
  const free = vi.fn(async () => true);
  makeRoom.connect(free);
  expect(await saveMakingRoom(save).catch(() => false)).toBe(isSaved);
  expect(free).toHaveBeenCalledTimes(times);
});
