import { expect, test } from 'vitest';
import { settings } from '../settings/settings';
import { parseDistanceText } from './distance-parse';

test.each([
  ['', 'metric', 1000],
  ['2.5 km', 'metric', 2500],
  [' 0.5MI ', 'metric', 804.672],
  ['300', 'metric', 300],
  ['300', 'imperial', 91.44],
  ['1,000', 'metric', null],
  ['-5', 'metric', null],
  ['0 m', 'metric', null],
  ['5 parsecs', 'metric', null],
  ['about 5', 'metric', null],
] as const)('“%s” in %s units is %s m', (text, unit, metres) => {
  settings.distUnit = unit;
  expect(parseDistanceText(text, 1000)).toEqual(metres === null ? null : expect.closeTo(metres, 6));
});
