/** The colours of the terrain shadings, which the legend explains. */

/** Red, green, blue and alpha, from 0 to 255. */
export type Color = readonly [red: number, green: number, blue: number, alpha: number];

type Class = { label: string; color: Color; colorblind: Color };
export type Palette = 'color' | 'colorblind';
export type SlopePalette = Palette | 'redLight';

/** Red light shows the brightness alone, so steeper ground is always brighter there, whatever it lies on. */
const glow = (step: number): Color => [255, 255, 255, 25 + 25 * step];

/** How bright the map is where this lies on it, as a grey. */
export const glowSeen = ([, , , alpha]: Color): string => {
  const grey = Math.round(87 + alpha * 0.96);
  return hexColor([grey, grey, grey, 255]);
};

/** Each from its angle in degrees up to the next one's. Flatter ground stays clear. */
export const slopeBands: readonly (Class & { from: number; redLight: Color })[] = [
  { from: 27, label: '27–29°', color: [255, 255, 0, 110], colorblind: [240, 228, 66, 120], redLight: glow(1) },
  { from: 30, label: '30–34°', color: [255, 165, 0, 140], colorblind: [230, 159, 0, 150], redLight: glow(2) },
  { from: 35, label: '35–45°', color: [255, 40, 40, 160], colorblind: [213, 94, 0, 165], redLight: glow(3) },
  { from: 46, label: '46–50°', color: [200, 0, 200, 160], colorblind: [204, 121, 167, 160], redLight: glow(4) },
  { from: 51, label: '51–59°', color: [90, 130, 255, 160], colorblind: [0, 114, 178, 160], redLight: glow(5) },
  { from: 60, label: '60°+', color: [150, 150, 150, 170], colorblind: [153, 153, 153, 170], redLight: glow(6) },
];

/** Clockwise from north, each in the middle of an eighth of the compass. */
export const aspectSectors: readonly Class[] = [
  { label: 'N', color: [70, 120, 235, 150], colorblind: [0, 114, 178, 150] },
  { label: 'NE', color: [40, 180, 200, 150], colorblind: [86, 180, 233, 150] },
  { label: 'E', color: [60, 195, 85, 150], colorblind: [0, 158, 115, 150] },
  { label: 'SE', color: [170, 205, 55, 150], colorblind: [240, 228, 66, 150] },
  { label: 'S', color: [235, 70, 60, 150], colorblind: [213, 94, 0, 150] },
  { label: 'SW', color: [240, 140, 40, 150], colorblind: [230, 159, 0, 150] },
  { label: 'W', color: [180, 90, 215, 150], colorblind: [204, 121, 167, 150] },
  { label: 'NW', color: [110, 95, 225, 150], colorblind: [153, 153, 153, 150] },
];

export const sunShadeColors = {
  lit: [255, 205, 40, 130],
  shade: [40, 80, 190, 150],
  night: [20, 30, 70, 170],
} as const satisfies Record<string, Color>;

export const bandAlpha = 150;

/** The colour without its alpha, as CSS takes it. */
export const hexColor = ([red, green, blue]: Color): string =>
  `#${[red, green, blue].map((part) => part.toString(16).padStart(2, '0')).join('')}`;
