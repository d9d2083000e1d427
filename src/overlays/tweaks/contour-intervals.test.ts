/*
 * Sets both contour settings, then compares the whole table of zooms and distances: the automatic
 * steps of each unit, a chosen interval with the zoom it starts at, and NaN, which gives the
 * automatic steps.
 */
import { expect, test } from 'vitest';
import { settings } from '../../core/settings/settings';
import { contourThresholds } from './contour-intervals';

test.each([
  ['ft', 'auto', { 9: [400, 2000], 11: [200, 1000], 12: [100, 500], 14: [40, 200] }],
  ['m', 'auto', { 9: [100, 500], 11: [50, 250], 12: [20, 100], 14: [10, 50] }],
  ['m', 50, { 10: [50, 250] }],
  ['ft', 40, { 12: [40, 200] }],
  ['ft', 1000, { 9: [1000, 5000] }],
  ['m', Number.NaN, { 9: [100, 500], 11: [50, 250], 12: [20, 100], 14: [10, 50] }],
] as const)('in %s with the interval %s, contours are %j apart', (elevUnit, contourInterval, thresholds) => {
  // The thresholds are read from the shared settings, so each case overwrites both values before
  // it asks.
  Object.assign(settings, { elevUnit, contourInterval });
  expect(contourThresholds()).toEqual(thresholds);
});
