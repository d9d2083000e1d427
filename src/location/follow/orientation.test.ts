/*
 * Checks when a reading counts as knowing north, and that the heading then comes out clockwise:
 * alpha 300 on a flat device gives 360 - 300 = 60.
 */
import { expect, test, vi } from 'vitest';
import { compassHeading } from './orientation';

const flat = { type: 'deviceorientation', absolute: false, alpha: 300, beta: 0, gamma: 0 };

test.each<[string, object, number | null]>([
  ['absolute events', { type: 'deviceorientationabsolute' }, 60],
  ['events that say they are absolute', { absolute: true }, 60],
  ["Safari's compass", { alpha: 10, webkitCompassHeading: 60 }, 60],
  ['no device that counts from wherever it pointed at first', {}, null],
  ['no magnetometer that is silent', { type: 'deviceorientationabsolute', alpha: null }, null],
])('north is known from %s', (_, event, heading) => {
  // An empty screen has no orientation, so the angle falls back to 0 and leaves the heading
  // unturned.
  vi.stubGlobal('screen', {});
  const reading = { ...flat, ...event } as DeviceOrientationEvent;
  expect(compassHeading(reading)).toEqual(heading === null ? null : expect.closeTo(heading));
});
