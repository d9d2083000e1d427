import { expect, test } from 'vitest';
import { formatRecentTime } from './recent-time';

test('a time of an earlier day has its weekday', () => {
  const now = new Date(2026, 2, 5, 9, 0).getTime(); // a Thursday
  expect(formatRecentTime(new Date(2026, 2, 5, 0, 5).getTime(), now)).toBe('00:05');
  expect(formatRecentTime(new Date(2026, 2, 4, 21, 5).getTime(), now)).toBe('Wed 21:05');
});
