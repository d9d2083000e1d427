/*
 * Paints icons on a real canvas and compares single pixels, at spots that tell glyph, tile and
 * empty ground apart.
 */
import { expect, test } from 'vitest';
import { paintPoiIcon } from './poi-icons';

/**
 * Pixels lie row by row, four bytes each: red, green, blue, alpha.
 */
const colorAt = (image: ImageData, x: number, y: number) => [
  ...image.data.slice(4 * (y * image.width + x), 4 * (y * image.width + x) + 4),
];

test.each([
  ['a peak is white without a snow cap', 'peak', [22, 13], [255, 255, 255, 255]],
  ['and stands free', 'peak', [3, 10], [0, 0, 0, 0]],
  ['a camp is a small tent', 'camp', [11, 31], [255, 255, 255, 255]],
  ['on a tile of its colour', 'camp', [22, 9], [0, 0, 0, 255]],
  ['an unknown kind is the bare tile', 'castle', [22, 22], [0, 0, 0, 255]],
] as const)('%s', (_name, kind, [x, y], color) => {
  expect(colorAt(paintPoiIcon(kind, '#000000'), x, y)).toEqual(color);
});
