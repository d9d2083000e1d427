/*
 * Checks the arithmetic, labels and path of the scale bars with plain numbers, without a map or a
 * page.
 */
import { expect, test } from 'vitest';
import { computeScaleBars, formatScaleLabel, formatScaleNumber, metersPerPixel, scaleBarPath } from './scale-bar';

// The span is the ground covered by the widest bar, 110 pixels, hence the division below. 109 m
// are about 357.6 ft, which gives 200 ft. Exactly 5280 ft already switches to miles.
test.each([
  { span: 109, metric: '100 m', imperial: '200 ft' },
  { span: 110 * 0.3048, metric: '20 m', imperial: '100 ft' },
  { span: 999, metric: '500 m', imperial: '2000 ft' },
  { span: 5280 * 0.3048, metric: '1 km', imperial: '1 mi' },
  { span: 0.004, metric: '0.002 m', imperial: '0.01 ft' },
])('$span m of room hold bars of $metric and $imperial', ({ span, metric, imperial }) => {
  const bars = computeScaleBars(span / 110);
  expect(formatScaleLabel(bars.metric)).toBe(metric);
  expect(formatScaleLabel(bars.imperial)).toBe(imperial);
});

test('the whole world on the equator', () => {
  const scale = metersPerPixel(0, 0);
  expect(scale).toBeCloseTo(78271.5, 1);
  // 78271.5 m times 110 pixels is about 8610 km, so the bar is 5000 km and 5,000,000 / 78271.5 =
  // 63.9 pixels long.
  const { metric, imperial } = computeScaleBars(scale);
  expect(metric).toMatchObject({ value: 5000, unit: 'km', px: expect.closeTo(63.9, 1) });
  expect(imperial).toMatchObject({ value: 5000, unit: 'mi', px: expect.closeTo(102.8, 1) });
});

test('numbers keep three digits, or all before the point', () => {
  expect([1234.5, 12.345, 0.0012345].map(formatScaleNumber)).toEqual(['1235', '12.3', '0.00123']);
});

test('both bars share the baseline of the longer one', () => {
  expect(scaleBarPath(2, 16, 63.877, 100)).toBe('M2 11V21M2 16H102M65.88 16V11M102 16V21');
});
