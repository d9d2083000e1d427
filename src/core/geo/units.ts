/** The choices of the unit settings. This module imports nothing, so that the settings can be checked against it. */

/** In the order in which the coordinate readout cycles through them. */
export const coordFormats = ['dd', 'dms', 'ddm', 'utm', 'mgrs'] as const;
export type CoordFormat = (typeof coordFormats)[number];

export const distanceUnits = ['imperial', 'metric'] as const;
export type DistanceUnit = (typeof distanceUnits)[number];

export const elevationUnits = ['ft', 'm'] as const;
export type ElevationUnit = (typeof elevationUnits)[number];

export const areaUnitSystemNames = [
  'metric',
  'metric-are',
  'metric-ha',
  'imperial',
  'imperial-yd',
  'nautical-m',
  'nautical-ft',
] as const;
export type AreaUnitSystem = (typeof areaUnitSystemNames)[number];

/** With "auto", areas follow the distance unit. */
export const areaUnitChoices = ['auto', ...areaUnitSystemNames] as const;
export type AreaUnitChoice = (typeof areaUnitChoices)[number];

export const angleUnitNames = [
  'deg',
  'deg180',
  'quadrant',
  'grad',
  'grad200',
  'mil-exact',
  'mil-nato',
  'mil-swedish',
  'mil-warsaw',
] as const;
export type AngleUnit = (typeof angleUnitNames)[number];

export const northReferenceNames = ['true', 'grid', 'magnetic'] as const;
export type NorthReference = (typeof northReferenceNames)[number];
