import { expect, test } from 'vitest';
import { settings } from '../settings/settings';
import {
  formatAngle,
  formatBearing,
  formatBearingAt,
  formatBearingInReference,
  gridConvergence,
  northReferencesInOrder,
} from './angles';
import { getMagneticDeclination } from './declination';
import type { AngleUnit } from './units';

test.each<[number, AngleUnit, number, string]>([
  [359.6, 'deg', 0, '0°'],
  [-0.2, 'deg180', 0, '0°'],
  [180.2, 'deg180', 0, '180°'],
  [-90, 'deg180', 0, '-90°'],
  [90, 'quadrant', 0, 'E'],
  [180, 'quadrant', 0, 'S'],
  [225, 'quadrant', 0, 'S 45° W'],
  [359.7, 'quadrant', 0, 'N'],
  [359.96, 'grad', 1, '0.0 gon'],
  [200, 'grad200', 0, '-178 gon'],
  [36, 'mil-nato', 2, '0640 mil'],
  [359.99, 'mil-exact', 0, '0000 mil'],
  [Number.NaN, 'deg', 0, '–'],
])('%d in %s with %d decimals is %s', (angle, unit, decimals, text) => {
  expect(formatAngle(angle, unit, decimals)).toBe(text);
});

test('grid north leans away from the central meridian, the other way in the south', () => {
  expect(gridConvergence(0, 5)).toBe(0);
  expect(gridConvergence(60, 9)).toBe(0);
  expect(gridConvergence(45, 5)).toBeCloseTo(1.4145, 3);
  expect(gridConvergence(-45, 5)).toBeCloseTo(-1.4145, 3);
  expect(gridConvergence(85, 20)).toBe(20);
  expect(gridConvergence(-85, 20)).toBe(-20);
});

test('a bearing carries the letter of its reference', () => {
  expect(formatBearing(100, { ref: 'magnetic', declination: 12 })).toBe('88°M');
  expect(formatBearing(100, { ref: 'magnetic', declination: Number.NaN })).toBe('100°M');
  expect(formatBearing(36, { unit: 'mil-nato', ref: 'grid', lat: 0, lng: 3 })).toBe('0640 mil G');
  expect(formatBearing(Number.NaN)).toBe('–');
});

test('bearings at a place follow the settings and the magnetic model', () => {
  const seattle = { lat: 47.6, lng: -122.3 };
  const declination = getMagneticDeclination(seattle.lat, seattle.lng);
  expect(declination).toBeGreaterThan(12);
  expect(declination).toBeLessThan(17);
  expect(getMagneticDeclination(Number.NaN, 0)).toBe(0);

  settings.northRef = 'magnetic';
  expect(formatBearingAt(90, seattle, 1)).toBe(`${(90 - declination).toFixed(1)}°M`);
  expect(formatBearingAt(90, null)).toBe('90°M');
  expect(formatBearingInReference(90, seattle, 'true')).toBe('90°');
  expect(northReferencesInOrder()).toEqual(['magnetic', 'true', 'grid']);
});
