/** The browser's location service in the test's hands. The user has seen why the app asks, and has allowed it. */
import { vi } from 'vitest';
import type { PositionFix } from '../core/geo/position-fix';
import { markDisclosureSeen } from '../ui/permissions/permission-record';

export const fixAt = (latitude: number, longitude: number, more: Partial<PositionFix> = {}): PositionFix => ({
  coords: { latitude, longitude, accuracy: 10 },
  timestamp: Date.now(),
  ...more,
});

export function fakeGeolocation({ permission = 'granted' as PermissionState } = {}) {
  markDisclosureSeen();
  vi.spyOn(navigator.permissions, 'query').mockImplementation(
    async () => Object.assign(new EventTarget(), { state: permission }) as PermissionStatus,
  );
  type Watch = { onFix: (fix: PositionFix) => void; onError: (error: unknown) => void };
  const watches = new Map<number, Watch>();
  const reads: Watch[] = [];
  let lastId = 0;
  const service = {
    watchPosition(onFix: Watch['onFix'], onError: Watch['onError']) {
      watches.set(++lastId, { onFix, onError });
      return lastId;
    },
    clearWatch: (id: number) => void watches.delete(id),
    /** Stays unanswered until `answer` or `refuse`. */
    getCurrentPosition: (onFix: Watch['onFix'], onError: Watch['onError']) => void reads.push({ onFix, onError }),
  };
  vi.spyOn(navigator, 'geolocation', 'get').mockReturnValue(service as unknown as Geolocation);
  return {
    watches,
    reads,
    report: (fix: PositionFix) => watches.forEach(({ onFix }) => void onFix(fix)),
    fail: (error: { code: number; message: string }) => watches.forEach(({ onError }) => void onError(error)),
    answer: (fix: PositionFix) => reads.splice(0).forEach(({ onFix }) => void onFix(fix)),
    refuse: (code = 1) => reads.splice(0).forEach(({ onError }) => void onError({ code, message: '' })),
  };
}
