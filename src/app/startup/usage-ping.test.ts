/*
 * Checks the limit on the usage ping with a fake clock, a `Map` in place of `localStorage` and a
 * `fetch` that always fails. Since no request succeeds, the test shows that the pause starts after
 * a failure as well.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { sendTelemetryPing } from './usage-ping';

const stored = new Map<string, string>();
const storage = {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => void stored.set(key, value),
};
afterEach(() => stored.clear());

test('the ping is sent once in 20 hours, also when it fails', async () => {
  vi.useFakeTimers({ now: Date.UTC(2027, 0, 1) });
  const fetch = vi.fn().mockRejectedValue(new TypeError('Failed to fetch'));
  vi.stubGlobal('fetch', fetch);
  vi.stubGlobal('localStorage', storage);
  services.account = 'https://account.test';

  await sendTelemetryPing();
  // The clock has not moved since the first call, so this one stops at the stored time.
  await sendTelemetryPing();
  expect(fetch).toHaveBeenCalledTimes(1);
  const [address, request] = fetch.mock.calls[0];
  expect(address).toBe('https://account.test/v1/telemetry/ping');
  const anonId = stored.get('quarl_anon_id');
  expect(anonId).toMatch(/^[\w-]{20,}$/);
  expect(JSON.parse(request.body)).toEqual({ anonId, version: '1.18.18', platform: 'web' });

  // Exactly the length of the pause: the ping is held back only while less time than that has
  // passed.
  vi.advanceTimersByTime(20 * 3_600_000);
  await sendTelemetryPing();
  expect(fetch).toHaveBeenCalledTimes(2);
  expect(JSON.parse(fetch.mock.calls[1][1].body).anonId).toBe(anonId);
});
