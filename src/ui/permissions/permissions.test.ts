import { expect, test, vi } from 'vitest';
import { setHost } from '../../core/host';
import type { LocationDiagnostics, LocationPlugin } from '../../core/host-plugins';
import { fakeLocationPlugin } from '../../testing/location-plugin';
import { requestNativeLocationPermission, requestPermission } from './permission-requests';
import { listPermissions, queryPermissionStates } from './permission-states';

/** An Android shell whose diagnostics follow one another. */
function useAndroid(diagnostics: LocationDiagnostics[], operations: Partial<LocationPlugin> = {}): LocationPlugin {
  const answers = [...diagnostics];
  const location = fakeLocationPlugin({
    diagnostics: vi.fn(async () => (answers.length > 1 ? answers.shift() : answers[0]) as LocationDiagnostics),
    ...operations,
  }).plugin;
  setHost({ kind: 'android', location });
  return location;
}

test('the permissions of a native app are not listed in a browser', () => {
  expect(listPermissions().map(({ id }) => id)).toEqual(['location', 'camera', 'microphone', 'notifications']);
  setHost({ kind: 'android' });
  expect(listPermissions()).toHaveLength(6);
});

test.each<[LocationDiagnostics, object]>([
  [
    { fine: true, background: true, notifications: true },
    { location: 'granted', precise: 'granted', background: 'granted', notifications: 'granted' },
  ],
  [
    { coarse: true, notifications: false },
    { location: 'granted', precise: 'prompt', background: 'prompt', notifications: 'prompt' },
  ],
  [
    { permanentlyDenied: true },
    { location: 'denied', precise: 'denied', background: 'prompt', notifications: 'unsupported' },
  ],
])('native states follow the diagnostics %o', async (diagnostics, states) => {
  useAndroid([diagnostics]);
  expect(await queryPermissionStates()).toMatchObject(states);
});

test('what the device does not tell is unknown', async () => {
  useAndroid([], { diagnostics: () => Promise.reject(new Error('no answer')) });
  expect(await queryPermissionStates()).toMatchObject({ location: 'unknown', precise: 'unknown', camera: 'unknown' });
});

test('everybody who asks while the system dialog is open gets its one answer', async () => {
  const requestLocationPermissionOs = vi.fn(async () => ({ granted: true }));
  useAndroid([{ fine: true }], { requestLocationPermissionOs });
  const answers = await Promise.all([requestNativeLocationPermission(), requestNativeLocationPermission()]);
  expect(answers).toEqual([{ granted: true }, { granted: true }]);
  expect(requestLocationPermissionOs).toHaveBeenCalledOnce();
  await requestNativeLocationPermission();
  expect(requestLocationPermissionOs).toHaveBeenCalledTimes(2);
});

test('without a location plugin the native request fails, and asking for a permission still answers', async () => {
  await expect(requestNativeLocationPermission()).rejects.toThrow('Location plugin unavailable');
  useAndroid([{}]);
  expect(await requestPermission('location')).toBe('denied');
});

test('location in the background is asked for after the location itself', async () => {
  const requestLocationPermission = vi.fn(async () => ({ granted: true }));
  const requestBackgroundLocation = vi.fn(async () => ({ granted: false }));
  useAndroid([{}, { coarse: true }, { coarse: true, background: true }], {
    requestLocationPermission,
    requestBackgroundLocation,
  });
  expect(await requestPermission('background')).toBe('granted');
  expect(requestLocationPermission).toHaveBeenCalledOnce();

  useAndroid([{}], { requestLocationPermission, requestBackgroundLocation });
  expect(await requestPermission('background')).toBe('prompt');
  expect(requestBackgroundLocation).toHaveBeenCalledOnce();
});

test('a shell that cannot ask for the background opens its settings', async () => {
  const openAppSettings = vi.fn(async () => {});
  useAndroid([{ fine: true }], { openAppSettings });
  expect(await requestPermission('background')).toBe('prompt');
  expect(openAppSettings).toHaveBeenCalledOnce();
});

test.each([
  ['NotAllowedError', 'denied'],
  ['NotFoundError', 'unsupported'],
  ['AbortError', 'unknown'],
])('a camera that answers %s is %s', async (name, access) => {
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: () => Promise.reject(new DOMException('', name)) } });
  expect(await requestPermission('camera')).toBe(access);
});

test('the camera is released as soon as it was allowed', async () => {
  const stop = vi.fn();
  const getUserMedia = async () => ({ getTracks: () => [{ stop }] });
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
  expect(await requestPermission('camera')).toBe('granted');
  expect(stop).toHaveBeenCalledOnce();
});
