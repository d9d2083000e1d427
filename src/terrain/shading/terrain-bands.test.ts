import { expect, test } from 'vitest';
import { settings } from '../../core/settings/settings';
import { hashTerrainBandSpec, normalizeTerrainBandSpec, TERRAIN_BAND_PRESETS } from './terrain-bands';
import { readBands, writeBands } from './terrain-bands-text';

test('anything becomes valid bands', () => {
  expect(normalizeTerrainBandSpec(null)).toEqual({ variable: 'elevation', bands: [] });
  const good = { min: 0, max: 10, color: '#A0b1c2' };
  const bad = [null, { ...good, max: 0 }, { ...good, min: 'x' }, { ...good, color: 'red;}' }];
  expect(normalizeTerrainBandSpec({ variable: 'depth', bands: [...bad, { ...good, min: '0', more: 1 }] })).toEqual({
    variable: 'elevation',
    bands: [good],
  });
  expect(normalizeTerrainBandSpec({ variable: 'slope', bands: Array(13).fill(good) }).bands).toHaveLength(12);
});

test('bands have a name that stays the same', () => {
  expect(hashTerrainBandSpec(TERRAIN_BAND_PRESETS.elevation)).toBe('10iggf8');
});

test('bands are written and read in the user’s unit', () => {
  expect(writeBands(TERRAIN_BAND_PRESETS.elevation)).toBe(
    '-1640-3281 #1a9850; 3281-6562 #91cf60; 6562-8202 #fee08b; 8202-9843 #fc8d59; 9843-29528 #d73027',
  );
  settings.elevUnit = 'm';
  const text = '0-1000 #1a9850\n1000 - 2000  #FEE08B; 5-6 123456; 7-8 #12345; 2000-1000 #123456;';
  expect(readBands(text, 'elevation').bands).toEqual([
    { min: 0, max: 1000, color: '#1a9850' },
    { min: 1000, max: 2000, color: '#FEE08B' },
  ]);
});
