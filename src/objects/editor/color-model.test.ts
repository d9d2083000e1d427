/*
 * Checks the colour conversions against known colours in all three models, then with input that is
 * out of range, short or unreadable.
 */
import { expect, test } from 'vitest';
import { type Hsv, hexToRgb, hsvToHex, type Rgb, rgbToHex, rgbToHsv } from './color-model';

test.each<[string, Rgb, Hsv]>([
  ['#000000', [0, 0, 0], [0, 0, 0]],
  ['#808080', [128, 128, 128], [0, 0, 128 / 255]],
  ['#ff0000', [255, 0, 0], [0, 1, 1]],
  ['#ffff00', [255, 255, 0], [60, 1, 1]],
  ['#00ff80', [0, 255, 128], [150.12, 1, 1]],
  ['#0000ff', [0, 0, 255], [240, 1, 1]],
  ['#ff0033', [255, 0, 51], [348, 1, 1]],
  ['#40bf9f', [64, 191, 159], [164.88, 127 / 191, 191 / 255]],
])('%s is the same colour in every model', (hex, rgb, hsv) => {
  expect(hexToRgb(hex)).toEqual(rgb);
  rgbToHsv(rgb).forEach((part, index) => {
    expect(part).toBeCloseTo(hsv[index], 2);
  });
  // The way back must be exact, although the parts above are only compared to two decimals.
  expect(hsvToHex(rgbToHsv(rgb))).toBe(hex);
});

test('channels are rounded and cut, and short or unusable colours are completed', () => {
  // 300 is cut to 255, -4 to 0, and 127.5 is rounded to 128, which is 80 in hex.
  expect(rgbToHex([300, -4, 127.5])).toBe('#ff0080');
  expect(hexToRgb('#0F8')).toEqual([0, 255, 136]);
  expect(hexToRgb('red')).toEqual([239, 68, 68]);
  expect(hsvToHex([360, 1, 1])).toBe('#ff0000');
});
