/*
 * Feeds made-up positions to `noteStamp` and checks the age that `fixAge` then gives. Fake timers
 * hold the clock still between steps, so a stamp's lag behind `Date.now()` is exactly the clock's
 * lead plus the position's age.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { fixAt } from '../../testing/geolocation';
import { fixAge, noteStamp } from './fix-age';

const [second, minute] = [1000, 60_000];
const start = Date.UTC(2027, 0, 1);
beforeEach(() => void vi.useFakeTimers({ now: start }));

/** A position taken so many milliseconds ago, on a device whose clock is ahead by `lead`. Returns its age. */
function hear(takenBefore: number, lead = 0): number {
  const fix = fixAt(46, 8, { timestamp: Date.now() - lead - takenBefore });
  noteStamp(fix);
  return fixAge(fix);
}
function listen(seconds: number, lead = 0): void {
  for (let count = 0; count < seconds; count++) {
    vi.advanceTimersByTime(second);
    // Ages run from 200 to 400 ms, well within the jitter, so the lead counts as steady by the
    // fourth position, 3 s after the first.
    hear(200 + 50 * (count % 5), lead);
  }
}

test.each([60 * minute, -60 * minute, 0])(
  'with a clock that is ahead by %d ms, positions have their true age',
  (lead) => {
    listen(5, lead);
    expect(hear(300, lead)).toBeLessThan(second);
    expect(Math.abs(hear(40 * minute, lead) - 40 * minute)).toBeLessThan(second);
    expect(hear(300, lead)).toBeLessThan(second);
    listen(5); // the clock was set right
    expect(hear(300)).toBeLessThan(second);
    expect(Math.abs(hear(40 * minute) - 40 * minute)).toBeLessThan(second);
  },
);

test('what is remembered, and what comes after a sleep, is as old as it says', () => {
  for (let repeat = 0; repeat < 10; repeat++) {
    // The stamp stays the same while the clock moves on: its lag grows by 1 s a turn and leaves
    // the jitter of 1.5 s at every second one, so it never looks like a live lead.
    expect(hear(40 * minute + repeat * second)).toBe(40 * minute + repeat * second);
    vi.advanceTimersByTime(second);
  }
  // Stamps 2 s apart, all heard at one instant.
  for (let left = 300; left > 0; left--) expect(hear(left * 2 * second)).toBe(left * 2 * second);
  vi.advanceTimersByTime(5 * second);
  expect(hear(10 * minute)).toBe(10 * minute);
});
