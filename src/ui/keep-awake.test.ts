/*
 * Runs the requests for a lit screen against a fake browser lock and a fake plugin of the shell.
 * The tests count how often each is asked and set `released` by hand, as the browser would. Much
 * depends on requests running one after another, so several tests start two at once or wait for
 * the queue to empty.
 */
import { expect, test, vi } from 'vitest';
import { setHost } from '../core/host';
import { settings } from '../core/settings/settings';
import { followKeepAwakeSetting, setKeepAwake } from './keep-awake';

function offerWakeLock() {
  const lock = {
    released: false,
    async release() {
      lock.released = true;
    },
  };
  // Each request hands out the same object, so `released` stays true after a release until a test
  // changes it.
  const request = vi.fn(async () => lock);
  vi.stubGlobal('navigator', { wakeLock: { request } });
  return { lock, request };
}

test('the browser’s lock is taken once, released, and taken again', async () => {
  const { lock, request } = offerWakeLock();
  // The second call waits for the first, finds the lock held and succeeds without a request.
  expect(await Promise.all([setKeepAwake(true), setKeepAwake(true)])).toEqual([true, true]);
  expect(request).toHaveBeenCalledTimes(1);
  lock.released = true; // as when the page was hidden
  await setKeepAwake(true);
  expect(request).toHaveBeenCalledTimes(2);
});

test('switching off right after on leaves the screen free to sleep', async () => {
  const { lock } = offerWakeLock();
  // Were the two not queued, "off" would find no lock yet, and the one granted afterwards would
  // stay.
  await Promise.all([setKeepAwake(true), setKeepAwake(false)]);
  expect(lock.released).toBe(true);
});

test('after a start, and whenever the page is back in sight, the screen stays on as set', async () => {
  const { lock, request } = offerWakeLock();
  // `followKeepAwakeSetting` needs only the visibility and the event from the document.
  const page = Object.assign(new EventTarget(), { visibilityState: 'visible' });
  vi.stubGlobal('document', page);
  const show = (visibilityState: string) => {
    page.visibilityState = visibilityState;
    page.dispatchEvent(new Event('visibilitychange'));
  };
  settings.keepScreenOn = true;
  followKeepAwakeSetting();
  await vi.waitFor(() => expect(request).toHaveBeenCalledTimes(1));
  lock.released = true; // the browser does so
  // Being hidden must not ask for a lock: that request would raise the final count to 3.
  show('hidden');
  show('visible');
  await vi.waitFor(() => expect(request).toHaveBeenCalledTimes(2));
  lock.released = true;
  settings.keepScreenOn = false;
  show('visible');
  // When this resolves, the requests queued before it are done, so the count includes them.
  await setKeepAwake(false);
  expect(request).toHaveBeenCalledTimes(2);
});

test('without any way to hold the screen only "off" succeeds', async () => {
  vi.stubGlobal('navigator', {});
  expect(await setKeepAwake(true)).toBe(false);
  expect(await setKeepAwake(false)).toBe(true);
});

test('a refused lock reaches the caller, and the next request is tried', async () => {
  const { request } = offerWakeLock();
  request.mockRejectedValueOnce(new Error('battery saver'));
  await expect(setKeepAwake(true)).rejects.toThrow('battery saver');
  // The queue drops the earlier failure before it goes on; otherwise one refusal would fail all
  // later requests.
  expect(await setKeepAwake(true)).toBe(true);
});

test.each([
  [async () => ({ isSupported: true }), 'keepAwake'],
  [async () => Promise.reject(new Error('no such question')), 'keepAwake'],
  [async () => ({ isSupported: false }), 'request'],
])('the shell’s plugin is used unless it says no', async (isSupported, expected) => {
  // Both ways are on offer, so the two counts tell which was taken. A question that fails counts
  // as a yes.
  const { request } = offerWakeLock();
  const keepAwake = vi.fn(async () => {});
  setHost({ kind: 'android', keepAwake: { isSupported, keepAwake, allowSleep: vi.fn() } });
  expect(await setKeepAwake(true)).toBe(true);
  expect([keepAwake.mock.calls.length, request.mock.calls.length]).toEqual(expected === 'keepAwake' ? [1, 0] : [0, 1]);
});
