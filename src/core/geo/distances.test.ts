import { expect, test } from 'vitest';
import { settings } from '../settings/settings';
import { formatArea, formatAreaDisplay, formatAreaResult } from './areas';
import { formatDistance, formatScaleDistance, niceDistanceStep, niceStepForSpan } from './distances';
import { estimateTravelHours, formatTravelTime, turnInstruction } from './travel';
import type { AreaUnitChoice, DistanceUnit } from './units';

test.each<[number, DistanceUnit, string]>([
  [999.6, 'metric', '1000 m'],
  [1000, 'metric', '1.00 km'],
  [150, 'imperial', '492 ft'],
  [161, 'imperial', '0.10 mi'],
])('%d m in %s units is %s', (metres, unit, text) => {
  settings.distUnit = unit;
  expect(formatDistance(metres)).toBe(text);
});

test.each<[number, boolean, string]>([
  [1600, false, '5,249 ft'],
  [1608, false, '1 mi'],
  [2.5 * 1609.344, false, '2.5 mi'],
  [2500, true, '2.5 km'],
  [500, true, '500 m'],
])('a scale step of %d m (metric: %s) is labelled %s', (metres, metric, text) => {
  expect(formatScaleDistance(metres, metric)).toBe(text);
});

test('steps are even in the unit that is shown', () => {
  expect(niceDistanceStep(740, true)).toBe(500);
  expect(niceDistanceStep(2600, true)).toBe(2500);
  expect(niceDistanceStep(7400, true)).toBe(5000);
  expect(niceDistanceStep(500, false)).toBeCloseTo(304.8, 9);
  for (const feet of [1, 2, 5, 10, 20, 25, 50, 100, 200, 250, 500, 1000, 2000, 2500, 5000]) {
    expect(niceDistanceStep(feet * 0.3048, false) / 0.3048).toBeCloseTo(feet, 6);
  }
  expect(niceStepForSpan(10, 400, true)).toBe(1000);
  expect(niceStepForSpan(Number.NaN, 400, true)).toBe(0);
});

test.each<[number, AreaUnitChoice, DistanceUnit, string]>([
  [99_999, 'metric', 'metric', '99,999 m²'],
  [100_000, 'metric', 'metric', '0.10 km²'],
  [50, 'metric-are', 'metric', '50 m²'],
  [150, 'metric-are', 'metric', '1.50 a'],
  [123_456, 'metric-ha', 'metric', '12.3 ha'],
  [4046.8564224, 'imperial-yd', 'imperial', '1.00 ac'],
  [1_234_567, 'auto', 'metric', '1.235 km²'],
  [40_468.564224, 'auto', 'imperial', '10.0 ac'],
  [Number.NaN, 'nautical-ft', 'metric', '0 ft²'],
])('%d m² in the system %s with %s distances is %s', (area, system, unit, text) => {
  expect(formatArea(area, system, unit)).toBe(text);
});

test('a measured area follows the settings', () => {
  expect(formatAreaResult(40_469)).toBe('Area: 10.0 ac  (0.0405 km²)');
  settings.areaUnit = 'metric-ha';
  expect(formatAreaDisplay(40_469)).toBe('4.05 ha');
  expect(formatAreaResult(40_469)).toBe('Area: 4.05 ha');
});

test.each([
  [15, 'Straight'],
  [16, 'Slight right'],
  [-46, 'Turn left'],
  [165, 'Sharp right'],
  [180, 'U-turn'],
  [345, 'Straight'],
  [Number.NaN, 'Straight'],
])('a target %d° off the nose means: %s', (bearing, word) => {
  expect(turnInstruction(bearing).word).toBe(word);
});

test('walking time counts climbs, and is never shown as 60 minutes', () => {
  expect(estimateTravelHours(8000, 400)).toBe(3);
  expect(estimateTravelHours(8000, 0, 0, 0)).toBe(0);
  const texts = [0, 0.001, 0.9999, 1.0833, 1.9999].map(formatTravelTime);
  expect(texts).toEqual(['0 min', '1 min', '1 h', '1 h 5 min', '2 h']);
});
