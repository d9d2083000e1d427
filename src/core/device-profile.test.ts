import { afterEach, expect, test, vi } from 'vitest';
import { countActiveOverlays, deviceMemoryGb, getDeviceProfile, isAndroidWebView } from './device-profile';

afterEach(() => vi.unstubAllGlobals());

type Device = { userAgent?: string; deviceMemory?: number; connection?: object; coarse?: boolean; overlays?: number };

function useDevice({ coarse = false, overlays = 0, ...navigator }: Device): void {
  vi.stubGlobal('navigator', { userAgent: 'Mozilla/5.0 (X11; Linux x86_64) Chrome/140.0', ...navigator });
  vi.stubGlobal('matchMedia', () => ({ matches: coarse }));
  countActiveOverlays.connect(() => overlays);
}

const severe = { severe: true, rasterMaxUrls: 40, vectorMaxUrls: 32, batch: 4, gl3dCacheSize: 768 };
const constrained = { severe: false, constrained: true, rasterMaxUrls: 60, vectorMaxUrls: 50, batch: 6 };
const normal = { severe: false, constrained: false, rasterMaxUrls: 800, vectorMaxUrls: 600, batch: 8 };

test.each<[string, Device, object]>([
  ['a desktop with enough memory', { deviceMemory: 8, connection: { effectiveType: '4g' } }, normal],
  ['a browser that tells neither memory nor network', {}, { ...normal, mem: null, slowNet: false }],
  ['a phone with 8 GB', { deviceMemory: 8, coarse: true }, constrained],
  ['a web view of Android', { userAgent: 'Mozilla/5.0 (Linux; Android 15; Pixel 9; wv)' }, constrained],
  ['a slow network', { connection: { effectiveType: '3g' } }, { ...constrained, slowNet: true, deepAllowed: true }],
  ['three overlays', { overlays: 3 }, constrained],
  ['a desktop with 2 GB', { deviceMemory: 2 }, { ...severe, constrained: true, gl3dCacheZoomLevels: 5 }],
  ['saving data', { connection: { saveData: true } }, { ...severe, slowNet: true, deepAllowed: false }],
  ['five overlays', { overlays: 5 }, severe],
])('the limits suit %s', (_name, device, expected) => {
  useDevice(device);
  expect(getDeviceProfile()).toMatchObject(expected);
});

test('a deep prefetch may queue more, by the same tiers', () => {
  const deepLimits = (device: Device) => {
    useDevice(device);
    const { rasterMaxUrls, vectorMaxUrls, batch, deepBufferScale } = getDeviceProfile({ deep: true });
    return [rasterMaxUrls, vectorMaxUrls, batch, deepBufferScale];
  };
  expect(deepLimits({ deviceMemory: 1 })).toEqual([200, 170, 4, 0.6]);
  expect(deepLimits({ deviceMemory: 4 })).toEqual([300, 250, 6, 0.8]);
  expect(deepLimits({ deviceMemory: 16 })).toEqual([6400, 5200, 10, 1]);
});

test('a memory size of zero counts as unknown, and a phone browser is no web view', () => {
  useDevice({ deviceMemory: 0, userAgent: 'Mozilla/5.0 (Linux; Android 15; Pixel 9) Chrome/140.0 Mobile' });
  expect(deviceMemoryGb()).toBeNull();
  expect(isAndroidWebView()).toBe(false);
});
