import { expect, test } from 'vitest';
import { formatBootTrace, listBootMarks, markBootStep, timeBootPhase } from './boot-trace';

test('a phase is recorded with its duration, also when it fails', async () => {
  await expect(timeBootPhase('loadData', () => Promise.reject(new Error('no store')))).rejects.toThrow('no store');
  expect(listBootMarks()).toMatchObject([{ name: 'loadData', ms: expect.any(Number) }]);
  expect(formatBootTrace()).toMatch(
    /^▸ boot timeline\n {1,6}\d+ ms {2}loadData {1,6}\d+ ms\n\n▸ slowest phases\n {1,6}\d+ ms {2}loadData$/,
  );
});

test('the report says how many marks did not fit', () => {
  expect(formatBootTrace()).toBe('boot trace  (empty — init() never ran)');
  for (let n = 0; n < 201; n++) markBootStep('step', n === 0 ? 'first' : undefined);
  const lines = formatBootTrace().split('\n');
  expect(lines[1]).toMatch(/^ {1,6}\d+ ms {2}step {2}first$/);
  expect(lines).toHaveLength(203);
  expect(lines.at(-1)).toBe('(1 further marks dropped — MAX_MARKS)');
});
