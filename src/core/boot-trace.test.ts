/*
 * Checks the text report of startup steps under a faked clock: the first reading is 110,000 ms and
 * later ones 110,250, so expected times are exact.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { formatBootTrace, listBootMarks, markBootStep, timeBootPhase } from './boot-trace';

// The trace tells how long the process has run.
beforeEach(() => void vi.spyOn(performance, 'now').mockReturnValue(110_250).mockReturnValueOnce(110_000));

test('a phase is recorded with its duration, also when it fails', async () => {
  await expect(timeBootPhase('loadData', () => Promise.reject(new Error('no store')))).rejects.toThrow('no store');
  expect(listBootMarks()).toMatchObject([{ name: 'loadData', ms: expect.any(Number) }]);
  // The left column is when the phase ended, 110,250; its duration is 110,250 - 110,000 = 250.
  expect(formatBootTrace()).toBe(
    '▸ boot timeline\n110250 ms  loadData    250 ms\n\n▸ slowest phases\n   250 ms  loadData',
  );
});

test('the report says how many marks did not fit', () => {
  expect(formatBootTrace()).toBe('boot trace  (empty — init() never ran)');
  // One mark more than the 200 that fit: the earliest stay, and the surplus is only counted.
  for (let n = 0; n < 201; n++) markBootStep('step', n === 0 ? 'first' : undefined);
  const lines = formatBootTrace().split('\n');
  expect(lines[1]).toBe('110000 ms  step  first');
  expect(lines).toHaveLength(203);
  expect(lines.at(-1)).toBe('(1 further marks dropped — MAX_MARKS)');
});
