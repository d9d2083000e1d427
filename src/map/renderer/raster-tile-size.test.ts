import { expect, test } from 'vitest';
import { chooseRasterTileSize, getTileZoomOffset } from './raster-tile-size';

test('sharp screens get smaller tiles of the next zoom, unless that costs too much', () => {
  const sharp = { devicePixelRatio: 2, metered: false, constrained: false };
  expect(chooseRasterTileSize(sharp)).toBe(128);
  expect(chooseRasterTileSize({ ...sharp, devicePixelRatio: 1.5 })).toBe(256);
  expect(chooseRasterTileSize({ ...sharp, metered: true })).toBe(256);
  expect(chooseRasterTileSize({ ...sharp, constrained: true })).toBe(256);
  expect([128, 256].map(getTileZoomOffset)).toEqual([2, 1]);
});
