import { beforeEach, expect, test, vi } from 'vitest';
import { moonIllumination, moonPhaseName, moonTimes } from './moon';

beforeEach(() => void vi.stubEnv('TZ', 'UTC'));

const minutesApart = (time: Date | null, expected: string): number =>
  Math.abs(Number(time) - Date.parse(expected)) / 60_000;

// The expected times and phases are those of an astronomical almanac.
test('moonrise and moonset in London', () => {
  const { rise, set } = moonTimes(51.5, -0.1, new Date('2025-06-12T15:00Z'));
  expect(minutesApart(rise, '2025-06-12T22:08:43Z')).toBeLessThan(15);
  expect(minutesApart(set, '2025-06-12T03:49:50Z')).toBeLessThan(15);
});

test('a day may lack a moonrise', () => {
  const times = moonTimes(51.5, -0.1, new Date('2025-06-18T00:00Z'));
  expect(times).toMatchObject({ rise: null, alwaysUp: false, alwaysDown: false });
  expect(minutesApart(times.set, '2025-06-18T11:34:10Z')).toBeLessThan(15);
});

test('in the far north the moon stays up or down for days', () => {
  for (const day of ['2025-06-01', '2025-06-22', '2025-06-26']) {
    expect(moonTimes(78, 15, new Date(day)), day).toEqual({ rise: null, set: null, alwaysUp: true, alwaysDown: false });
  }
  for (const day of ['2025-06-07', '2025-06-12']) {
    expect(moonTimes(78, 15, new Date(day)), day).toEqual({ rise: null, set: null, alwaysUp: false, alwaysDown: true });
  }
});

test('the refraction just below the horizon does not move a moonrise', () => {
  const { rise } = moonTimes(0, 29.48, new Date('2024-11-11T00:00Z'));
  expect(minutesApart(rise, '2024-11-11T11:59:41Z')).toBeLessThan(15);
});

test.each([
  ['2025-06-25T10:31Z', 0, 'New moon'],
  ['2025-06-03T03:41Z', 0.5, 'First quarter'],
  ['2025-06-11T07:44Z', 1, 'Full moon'],
  ['2025-06-18T19:19Z', 0.5, 'Last quarter'],
])('at %s the lit part is %d: %s', (time, lit, name) => {
  const { fraction, name: shown } = moonIllumination(new Date(time));
  expect(shown).toBe(name);
  expect(Math.abs(fraction - lit)).toBeLessThan(0.03);
});

test('the last days before the new moon carry its name', () => {
  expect([0.3, 0.5, 0.97].map(moonPhaseName)).toEqual(['First quarter', 'Full moon', 'New moon']);
});
