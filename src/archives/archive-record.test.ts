/*
 * Checks what completionOf makes of a planned and a written tile count, from a shortfall to an
 * empty plan.
 */
import { expect, test } from 'vitest';
import { completionOf } from './archive-record';

test.each([
  [1000, 899, true, 'Only 899 of 1,000 planned tiles were saved (90%). Some areas may need a retry.'],
  [1000, 999, false, 'Only 999 of 1,000 planned tiles were saved (99%). Some areas may need a retry.'],
  [1000, 1000, false, ''],
  [0, 0, false, ''],
])('of %i planned tiles %i were written', (planned, written, incomplete, warning) => {
  // A plan of 0 stays 0 here; dividing would give NaN.
  const completionRatio = planned && written / planned;
  expect(completionOf(planned, written)).toEqual({ completionRatio, incomplete, warning });
});
