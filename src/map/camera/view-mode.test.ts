import { expect, test } from 'vitest';
import {
  changesTerrain,
  getNextViewMode,
  getViewModeMaxPitch,
  getViewModePitch,
  getViewModeProjection,
  maxPitchForTier,
  toggleViewModeAxis,
  type ViewMode,
} from './view-mode';

test.each([
  // mode, projection, highest pitch of 85 and 55, pitch from 0 and 30, next, with terrain, with globe toggled
  ['flat', 'mercator', 0, 0, 0, 0, 'terrain', 'terrain', 'globe'],
  ['terrain', 'mercator', 85, 55, 50, 30, 'globe', 'flat', 'globe-terrain'],
  ['globe', 'globe', 60, 55, 0, 0, 'flat', 'globe-terrain', 'flat'],
  ['globe-terrain', 'globe', 60, 55, 50, 30, 'flat', 'globe', 'terrain'],
] as const)('the view %s', (mode, projection, high, low, fromFlat, fromTilted, next, terrainToggled, globeToggled) => {
  expect(getViewModeProjection(mode)).toBe(projection);
  expect([getViewModeMaxPitch(mode, 85), getViewModeMaxPitch(mode, 55)]).toEqual([high, low]);
  expect([getViewModePitch(mode, 0), getViewModePitch(mode, 30)]).toEqual([fromFlat, fromTilted]);
  expect(getNextViewMode(mode)).toBe(next);
  expect(toggleViewModeAxis(mode, 'terrain')).toBe(terrainToggled);
  expect(toggleViewModeAxis(mode, 'globe')).toBe(globeToggled);
  expect(toggleViewModeAxis(mode, 'sideways')).toBe(mode);
  expect(changesTerrain(mode, terrainToggled)).toBe(true);
  expect(changesTerrain(mode, globeToggled)).toBe(false);
});

test('an unknown view counts as flat', () => {
  expect(toggleViewModeAxis('upside-down' as ViewMode, 'globe')).toBe('globe');
});

test('weaker devices tilt less', () => {
  const tier = (severe: boolean, constrained: boolean) => ({ severe, constrained }) as never;
  expect([tier(true, true), tier(false, true), tier(false, false)].map(maxPitchForTier)).toEqual([55, 70, 85]);
});
