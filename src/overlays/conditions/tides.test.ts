import { beforeEach, expect, test, vi } from 'vitest';
import { answerRequests } from '../../testing/elevation';
import { fetchTideForecast } from './tides';

const hour = 3_600_000;
const start = Date.UTC(2026, 5, 1, 6);
beforeEach(() => void vi.useFakeTimers({ now: start + 1.5 * hour, toFake: ['Date'] }));

const answerWithLevels = (levels: (number | null)[], cell = { latitude: 60, longitude: 5 }) =>
  answerRequests(() => ({
    ...cell,
    hourly: { time: levels.map((_, index) => (start + index * hour) / 1000), sea_level_height_msl: levels },
  }));

test('the tide tells the level now, and the turns between the hours', async () => {
  answerWithLevels([0, 0.4, 0.8, 1, 1.2, 1.1, 0.5, 0.2, 0.4]);
  const { cur, rising, nextHigh, nextLow } = await fetchTideForecast(60, 5);
  expect([cur, rising]).toEqual([expect.closeTo(0.6), true]);
  expect(nextHigh).toEqual({ t: start + 4 * hour + 10 * 60_000, h: expect.closeTo(1.2042, 4) });
  expect(nextLow?.h).toBeCloseTo(0.1975);
});

test('a high that was a moment ago is not the next one, though the hour after it is still to come', async () => {
  answerWithLevels([0, 1, 1.001, 0, -1, -1, 0, 1, 0]);
  vi.setSystemTime(start + 1.8 * hour);
  expect((await fetchTideForecast(60, 5)).nextHigh?.t).toBe(start + 7 * hour);
});

const flat = Array(9).fill(1);
test.each([
  ['a sea more than 0.6° away', flat, { latitude: 60.7, longitude: 5 }, 'no tide coverage here'],
  ['a model without levels here', [1, 1, null, null, null, null, null, null], undefined, 'no tide coverage here'],
])('%s gives no tide', async (_, levels, cell, message) => {
  answerWithLevels(levels, cell);
  await expect(fetchTideForecast(60, 5)).rejects.toThrow(message);
});

test('a degree of longitude is short in the north, and the date line is no distance', async () => {
  answerWithLevels(flat, { latitude: 60, longitude: -179.6 });
  expect(await fetchTideForecast(60, 179.5)).toMatchObject({ cur: 1, nextHigh: { h: 1 }, nextLow: { h: 1 } });
});
