import { beforeEach, expect, test, vi } from 'vitest';
import { setHost } from '../../core/host';
import { services } from '../../core/services';
import { answerDialog } from '../../testing/dialogs';
import { fakeGeolocation, fixAt } from '../../testing/geolocation';
import { fakeLocationPlugin } from '../../testing/location-plugin';
import { type ExternalSource, setExternalSource } from './external-source';
import type { PositionFix } from './fixes';
import { estimateListeners, gps, gpsOffListeners, lastFixAgeMs, positionListeners } from './gps-state';
import {
  getCurrentFix,
  restartLocationWatch,
  startLocationWatch,
  turnGpsOff,
  watchPositionAnySource,
} from './position-watch';

const sheets = () => document.querySelectorAll('#qChooserBackdrop.open');
const position = () => gps.ownPosition && [gps.ownPosition._lat, gps.ownPosition._lng];

/** Time passes in steps, so that what waits for an answer goes on. */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

function turnGpsOn(): void {
  gps.gpsMode = 'locked';
  void startLocationWatch();
}

function fakeReceiver() {
  const listeners = new Set<(fix: PositionFix) => void>();
  const receiver = { isConnected: true, report: (fix: PositionFix) => listeners.forEach((tell) => void tell(fix)) };
  const source: ExternalSource = {
    isActive: () => receiver.isConnected,
    subscribe(onFix) {
      listeners.add(onFix);
      return () => void listeners.delete(onFix);
    },
  };
  setExternalSource(source);
  return receiver;
}

const receiverFix = (lat: number): PositionFix => fixAt(lat, 8, { provider: 'external' });

beforeEach(() => {
  document.body.replaceChildren();
  setExternalSource({ isActive: () => false, subscribe: () => () => {} });
  vi.useFakeTimers();
});

test('what the device remembers is shown until a live position comes', async () => {
  const device = fakeGeolocation();
  const heard = vi.fn();
  positionListeners.add((_fix, isFirst) => heard(isFirst));
  turnGpsOn();
  await pass(100);
  device.answer(fixAt(47, 8, { timestamp: Date.now() - 300_000 }));
  await pass(100);
  expect(position()).toEqual([47, 8]);
  device.report(fixAt(47.1, 8));
  expect(position()).toEqual([47.1, 8]);
  device.report(fixAt(0, 0));
  expect(position()).toEqual([47.1, 8]);
  expect(gps.rejected).toEqual({ 'null-island': 1 });
  expect(heard.mock.calls).toEqual([[true], [false]]);
});

test('a remembered position that comes late does not replace the live one', async () => {
  const device = fakeGeolocation();
  turnGpsOn();
  await pass(2000);
  device.report(fixAt(47.1, 8));
  device.answer(fixAt(47, 8, { timestamp: Date.now() - 300_000 }));
  await pass(10);
  expect(position()).toEqual([47.1, 8]);
  expect(lastFixAgeMs()).toBeLessThan(100);
});

test('turned off while it starts, GPS stays off', async () => {
  const device = fakeGeolocation();
  const share = vi.fn();
  const forget = vi.fn();
  positionListeners.add(share);
  gpsOffListeners.add(forget);
  turnGpsOn();
  await pass(100);
  turnGpsOff();
  device.answer(fixAt(47, 8));
  await pass(5000);
  expect(device.watches.size).toBe(0);
  expect(gps).toMatchObject({ gpsMode: 'off', ownPosition: null, locationWatch: null });
  expect(share).not.toHaveBeenCalled();
  expect(forget).toHaveBeenCalledOnce();
});

test('turned off and on again, the first usable position is taken', async () => {
  const device = fakeGeolocation();
  turnGpsOn();
  await pass(2000);
  device.report(fixAt(47, 8, { provider: 'gps' }));
  turnGpsOff();
  turnGpsOn();
  await pass(2000);
  device.report(fixAt(47.001, 8, { provider: 'network', coords: { latitude: 47.001, longitude: 8, accuracy: 900 } }));
  expect(position()).toEqual([47.001, 8]);
});

test('a poorer position that is not shown does not make the shown one current', async () => {
  const device = fakeGeolocation();
  turnGpsOn();
  await pass(2000);
  device.report(fixAt(47, 8, { provider: 'gps' }));
  await pass(50_000);
  device.report(fixAt(47.1, 8, { provider: 'network', coords: { latitude: 47.1, longitude: 8, accuracy: 900 } }));
  expect(position()).toEqual([47, 8]);
  const current = getCurrentFix();
  await pass(10);
  device.answer(fixAt(47.002, 8));
  await expect(current).resolves.toMatchObject({ coords: { latitude: 47.002 } });
});

test.each(['denied', 'prompt'] as const)(
  'where location is blocked (%s), one sheet says what to do, and GPS is off',
  async (permission) => {
    const device = fakeGeolocation({ permission });
    turnGpsOn();
    await pass(100);
    device.refuse();
    await pass(100);
    device.refuse();
    await pass(100);
    expect(gps.gpsMode).toBe('off');
    expect(sheets()).toHaveLength(1);
    expect(await answerDialog('Close')).toContain('Location blocked');
    await pass(60_000);
    expect(sheets()).toHaveLength(0);
  },
);

test('who asks for one position explains no refusal that the user has been told of', async () => {
  fakeGeolocation({ permission: 'denied' });
  await expect(getCurrentFix()).rejects.toMatchObject({ code: 'LOCATION_EXPLAINED' });
  expect(sheets()).toHaveLength(1);
});

test('the shown position serves for 45 seconds, also over a sleep of the device', async () => {
  const device = fakeGeolocation();
  turnGpsOn();
  await pass(2000);
  device.report(fixAt(47, 8));
  await pass(30_000);
  const age = Date.now() - ((await getCurrentFix()).timestamp ?? 0);
  expect(age).toBe(30_000);
  vi.setSystemTime(Date.now() + 3_600_000); // the monotonic clock stands still
  device.reads.length = 0;
  const fix = getCurrentFix();
  await pass(10);
  device.answer(fixAt(48, 8));
  expect((await fix).coords.latitude).toBe(48);
  expect(position()).toEqual([47, 8]);
});

test('a receiver needs no permission, and takes over running watches until it is gone', async () => {
  const device = fakeGeolocation();
  const track = vi.fn();
  await watchPositionAnySource((fix) => track(fix.coords.latitude), vi.fn());
  device.report(fixAt(1, 8));
  const receiver = fakeReceiver();
  void restartLocationWatch();
  await pass(100);
  expect(device.watches.size).toBe(0);
  receiver.report(receiverFix(2));
  expect(position()).toEqual([2, 8]);
  expect(gps.gpsMode).toBe('off');

  receiver.isConnected = false;
  void restartLocationWatch();
  await pass(100);
  expect(position()).toBeNull();
  expect(device.watches.size).toBe(1); // the track's alone
  device.report(fixAt(3, 8));
  expect(track.mock.calls).toEqual([[1], [2], [3]]);
  expect(position()).toBeNull();
});

test('with a receiver, blocked location in the browser is no obstacle', async () => {
  fakeGeolocation({ permission: 'denied' });
  const receiver = fakeReceiver();
  turnGpsOn();
  await pass(100);
  receiver.report(receiverFix(47));
  expect(position()).toEqual([47, 8]);
  expect(sheets()).toHaveLength(0);
  await expect(Promise.all([getCurrentFix(), pass(10)])).resolves.toMatchObject([{ coords: { latitude: 47 } }, {}]);
});

test('the estimate from the internet address has its own listeners, and counts for nothing else', async () => {
  const device = fakeGeolocation();
  setHost({ kind: 'desktop' });
  services.openIpLocation = 'https://ip.invalid/';
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(Response.json({ success: true, latitude: 47, longitude: 8 }));
  const [share, estimated] = [vi.fn(), vi.fn()];
  positionListeners.add(share);
  estimateListeners.add(estimated);
  turnGpsOn();
  await pass(3000);
  expect(gps.estimate?.coords).toMatchObject({ latitude: 47, accuracy: 25_000 });
  expect(estimated).toHaveBeenCalledExactlyOnceWith(gps.estimate);
  expect([position(), lastFixAgeMs(), share.mock.calls.length]).toEqual([null, null, 0]);
  device.report(fixAt(46, 8, { coords: { latitude: 46, longitude: 8, accuracy: 40_000 } }));
  expect([position(), gps.estimate]).toEqual([[46, 8], null]);
});

test('in the Android shell, silence is explained when location is off', async () => {
  fakeGeolocation();
  let servicesEnabled = true;
  const { plugin, emit } = fakeLocationPlugin({ diagnostics: async () => ({ fine: true, servicesEnabled }) });
  setHost({ kind: 'android', location: plugin });
  turnGpsOn();
  await pass(30_000);
  servicesEnabled = false;
  await pass(20_000);
  expect(await answerDialog('Close')).toContain('Location is turned off');
  expect(gps.gpsMode).toBe('locked');
  emit('location', fixAt(47, 8));
  expect(position()).toEqual([47, 8]);
  emit('providerChange', { enabled: false });
  await pass(100);
  expect(gps.gpsMode).toBe('off');
  expect(await answerDialog('Turn on location')).toContain('Location is turned off');
});

test('a start that fails is tried once more, and then explained', async () => {
  fakeGeolocation();
  const startUpdates = vi.fn().mockRejectedValue({ code: 'X', message: 'no provider' });
  setHost({ kind: 'android', location: fakeLocationPlugin({ startUpdates }).plugin });
  turnGpsOn();
  await pass(3000);
  expect(startUpdates).toHaveBeenCalledTimes(2);
  expect(gps).toMatchObject({ gpsMode: 'off', lastError: 'no provider (code X)' });
  expect(await answerDialog('Close')).toContain('Waiting for GPS fix…');
});

test('a position that another app made up is shown with a warning, once', async () => {
  const device = fakeGeolocation();
  turnGpsOn();
  await pass(2000);
  device.report(fixAt(47, 8, { mock: true }));
  document.querySelector<HTMLElement>('#qMockLocBanner button')?.click();
  device.report(fixAt(47.1, 8, { mock: true }));
  expect(gps.isMockSeen).toBe(true);
  expect(document.getElementById('qMockLocBanner')).toBeNull();
});
