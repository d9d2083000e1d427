import { beforeEach, expect, test, vi } from 'vitest';
import { formatDate, formatTime } from '../../core/i18n/locale-formatting';
import { settings } from '../../core/settings/settings';
import { fixAt } from '../../testing/geolocation';
import { noteStamp } from '../position/fix-age';
import type { PositionFix } from '../position/fixes';
import { addFix, liveText, measureWay, type Recording, silenceNotes, summaryText } from './recording';

const start = 1_800_000_000_000;
beforeEach(() => {
  vi.useFakeTimers({ now: start });
  Object.assign(settings, { trackDetail: 'highest', distUnit: 'metric', elevUnit: 'm' });
});

const makeRecording = (): Recording => ({ id: 1, startedAt: start, points: [], clockLead: 0 });

/** Adds positions taken so many seconds after the start, all arriving together at the last one's time. */
function record(fixes: [second: number, fix?: Partial<PositionFix>][], recording = makeRecording()): number[] {
  vi.setSystemTime(start + 1000 * Math.max(...fixes.map(([second]) => second)));
  for (const [second, fix] of fixes) addFix(recording, fixAt(46, 8, { timestamp: start + second * 1000, ...fix }));
  return recording.points.map(({ time }) => (time - start) / 1000);
}

const radius = (accuracy: number): Partial<PositionFix> => ({ coords: { latitude: 46, longitude: 8, accuracy } });

test.each<[string, Parameters<typeof record>[0], number[]]>([
  ['a point every 2.5 s, by the time of the positions', [[0], [1], [2], [3], [4], [5], [6]], [0, 3, 6]],
  [
    'none from the network',
    [
      [0, { provider: 'network' }],
      [3, { provider: 'gps' }],
    ],
    [3],
  ],
  [
    'none that is hundreds of metres off',
    [
      [0, radius(900)],
      [3, radius(20)],
      [6, radius(300)],
    ],
    [3],
  ],
  [
    'satellites rather than others',
    [
      [0, { provider: 'gps' }],
      [5, { provider: 'fused' }],
      [6, { provider: 'gps' }],
    ],
    [0, 6],
  ],
])('a track takes %s', (_, fixes, taken) => {
  expect(record(fixes)).toEqual(taken);
});

test('a clock that is set back does not end the track', () => {
  const recording = makeRecording();
  record([[3600]], recording);
  expect(record([[10], [13]], recording)).toEqual([3600, 10, 13]);
});

test.each([3600, -3600, 0])(
  'with a clock that is ahead by %d s, a track has all its points, and no time without',
  (lead) => {
    const recording = makeRecording();
    const hear = (seconds: number[]) => {
      const fixes = seconds.map((second) => fixAt(46, 8, { timestamp: start + (second - lead) * 1000 }));
      vi.setSystemTime(start + Math.max(...seconds) * 1000);
      noteStamp(fixes[fixes.length - 1]);
      for (const fix of fixes) addFix(recording, fix);
    };
    for (let second = 0; second < 30; second += 3) hear([second]);
    hear(Array.from({ length: 3000 }, (_, index) => 30 + 3 * index)); // of a phone that has slept
    expect(recording.points.length).toBeGreaterThan(3007);
    expect(silenceNotes(recording, Date.now())).toBe('');
  },
);

test('the notes name each time without positions, and the day where it is another', () => {
  const at = (hour: number) => new Date(2027, 0, 15, hour, 5).getTime();
  const points = [8, 9, 33].flatMap((hour) =>
    [0, 170_000].map((ms) => ({ lat: 46, lng: 8, time: at(hour) + ms, altitude: null, speed: null })),
  );
  const [first, , second, , third, last] = points.map(({ time }) => time);
  const notes = (endedAt: number) =>
    silenceNotes({ id: 1, startedAt: first, points, clockLead: 0 }, endedAt).split('\n');
  const withDay = (time: number) => formatDate(time, { dateStyle: 'short', timeStyle: 'short' });
  const later = last + 3_600_000;
  expect(notes(later)).toEqual([
    `No positions ${formatTime(first + 170_000)}–${formatTime(second)}`,
    `No positions ${formatTime(second + 170_000)}–${withDay(third)}`,
    `No positions ${withDay(last)}–${withDay(later)}`,
  ]);
  expect(notes(last)).toHaveLength(2);
});

test('only upward steps count as climb', () => {
  const points = [100, 105, null, 103, 110].map((altitude) => ({ lat: 46, lng: 8, time: 0, altitude, speed: null }));
  expect(measureWay(points)).toEqual({ length: 0, climb: 12 });
});

test('length, climb, time and speed follow the units', () => {
  vi.setSystemTime(start + 605_000);
  expect(liveText({ length: 1210, climb: 12 }, start)).toBe('1.21 km · ↑12 m · 10:05 · 7.2 km/h');
  expect(
    summaryText({ ...makeRecording(), points: [{ lat: 1, lng: 1, time: 0, altitude: 1, speed: 5 }] }, Date.now()),
  ).toBe('0.00 km · ↑0 m · 10 min · max 18.0 km/h');
  Object.assign(settings, { distUnit: 'imperial', elevUnit: 'ft' });
  expect(liveText({ length: 1210, climb: 12 }, start)).toBe('0.75 mi · ↑39 ft · 10:05 · 4.5 mph');
});
