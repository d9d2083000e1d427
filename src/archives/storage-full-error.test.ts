/*
 * Checks how failed writes become an error the user can act on. The stubbed `estimate` feeds quota
 * and usage through `browserStorageEstimate` into the message.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { toStorageFullError } from './storage-full-error';

const estimate = vi.fn();
beforeEach(() => void vi.stubGlobal('navigator', { storage: { estimate } }));

// One failure for each sign that is recognised: the name, the numeric code, and two wordings,
// matched regardless of case.
test.each([
  new DOMException('', 'QuotaExceededError'),
  Object.assign(new Error('x'), { code: 1014 }),
  new Error('The storage is Full'),
  new Error('write failed: No space left on device'),
])('%s tells how full the storage is and what to do', async (failure) => {
  // 2048 - 1024 leaves 1024 bytes free, under the 100 MiB threshold, so the figures appear.
  estimate.mockResolvedValue({ quota: 2048, usage: 1024 });
  const error = await toStorageFullError(failure);
  expect(error).toMatchObject({
    name: 'StorageFullError',
    quotaExceeded: true,
    quarlStorageOwn: true,
    cause: failure,
    message:
      'Not enough storage to finish this map. 1.0 KB of 2.0 KB is in use (1.0 KB free). Delete an offline map or clear the tile cache in Settings ▸ Storage, or download a smaller area or zoom range.',
  });
  expect(await toStorageFullError(error)).toBe(error);
});

test('figures that are missing or contradict the message are left out; other failures come back as they are', async () => {
  // The rejected estimate yields null figures; the next leaves nearly 16 GiB free, over the
  // threshold. Both messages therefore omit them.
  estimate.mockRejectedValueOnce(new Error('refused')).mockResolvedValue({ quota: 2 ** 34, usage: 1024 });
  for (const failure of [new Error('quota'), new Error('quota')]) {
    const { message } = (await toStorageFullError(failure)) as Error;
    expect(message).toMatch(/^Not enough storage to finish this map\. Delete an offline map/);
  }
  const other = new Error('network');
  expect(await toStorageFullError(other)).toBe(other);
  expect(await toStorageFullError(null)).toBeNull();
});
