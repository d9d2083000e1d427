/** Colours as `#rrggbb`, as red, green and blue from 0 to 255, and as hue (0 to 360), saturation and value (0 to 1). */
import { normalizeHexColor } from '../store/item-colors';

export type Rgb = [red: number, green: number, blue: number];
export type Hsv = [hue: number, saturation: number, value: number];

/**
 * Whatever comes in, normalizeHexColor gives six digits: `#0F8` becomes 0, 255, 136, and `red`
 * gives the fallback colour.
 */
export function hexToRgb(hex: unknown): Rgb {
  const digits = normalizeHexColor(hex).slice(1);
  return [0, 2, 4].map((start) => Number.parseInt(digits.slice(start, start + 2), 16)) as Rgb;
}

/** Fractions are rounded, and what lies outside 0 to 255 is cut. */
export function rgbToHex(rgb: Rgb): string {
  const toDigits = (channel: number) =>
    Math.round(Math.min(Math.max(channel, 0), 255))
      .toString(16)
      .padStart(2, '0');
  return `#${rgb.map(toDigits).join('')}`;
}

export function rgbToHsv(rgb: Rgb): Hsv {
  const [red, green, blue] = rgb.map((channel) => channel / 255);
  const value = Math.max(red, green, blue);
  const spread = value - Math.min(red, green, blue);
  // A grey has no hue, so 0 stands for it. Black leaves here too, which keeps both divisions below
  // from dividing by zero.
  if (spread === 0) return [0, 0, value];
  let sixths = (red - green) / spread + 4;
  // Adding 6 keeps the hue from going negative: 255, 0, 51 gives -0.2, then 5.8 sixths, which is
  // 348 degrees.
  if (value === red) sixths = ((green - blue) / spread + 6) % 6;
  else if (value === green) sixths = (blue - red) / spread + 2;
  return [sixths * 60, spread / value, value];
}

export function hsvToRgb([hue, saturation, value]: Hsv): Rgb {
  // For hue 120 the green offset 3 gives 5 sixths, so nothing is taken away; red gets 1 and loses
  // its full share.
  const channel = (offset: number): number => {
    const sixths = (offset + hue / 60) % 6;
    return 255 * value * (1 - saturation * Math.max(0, Math.min(sixths, 4 - sixths, 1)));
  };
  return [channel(5), channel(3), channel(1)];
}

export const hsvToHex = (hsv: Hsv): string => rgbToHex(hsvToRgb(hsv));
