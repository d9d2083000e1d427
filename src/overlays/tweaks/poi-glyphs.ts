/**
 * The glyphs of points of interest and of sea names, for a canvas of 44 × 44: SVG paths, the lowest first. A glyph has two
 * colours. `ink` is its own, `edge` that of what surrounds it.
 */

export type GlyphPart = {
  /**
   * In canvas units from 0 to 44. Whoever draws the part may scale it.
   */
  path: string;
  /** Without a width, the path is filled. */
  width?: number;
  /** Drawn below the part in the colour `edge`, so that the part stands off from what is there. */
  edgeWidth?: number;
  /** Another colour than `ink`. */
  color?: string;
  /** Left out where the glyph is white on a dark edge. */
  onLightOnly?: true;
};
/**
 * A string is drawn as text, not read as a path.
 */
export type Glyph = GlyphPart[] | string;

/**
 * Gives the full width of the edge's stroke, half of which falls outside the outline. An area with
 * 6 gets max(1.5, 3, 0) + 3.2 = 6.2, so 3.1 shows around it. A line passes its own width as the
 * minimum, which keeps the edge at least 3.2 wider than the line.
 */
const edgeAround = (width: number, atLeast = 0): number => Math.max(1.5, width / 2, atLeast) + 3.2;

/**
 * Without an edge value the edge width stays undefined and no edge is drawn.
 */
const area = (path: string, edge?: number): GlyphPart => ({ path, edgeWidth: edge && edgeAround(edge) });
/**
 * For a width of 4.5 and an edge of 9 the stroke below is 4.5 + 3.2 = 7.7 wide, so 1.6 shows on
 * either side.
 */
const line = (path: string, width: number, edge?: number): GlyphPart => ({
  path,
  width,
  edgeWidth: edge && edgeAround(edge, width),
});
const tinted = (color: string, path: string, width?: number): GlyphPart => ({ path, color, width });
/**
 * Erases nothing: it paints over earlier parts in the colour of the surroundings, which looks like
 * a hole. It therefore has to come after the part it cuts into.
 */
const cut = (path: string, width?: number): GlyphPart => tinted('edge', path, width);

/**
 * Two half arcs, because an SVG arc that ends where it starts draws nothing. For (22, 10, 4.5) the
 * path runs from x 17.5 to 26.5 and back, at y 10.
 */
const ellipse = (x: number, y: number, radiusX: number, radiusY = radiusX): string => {
  const half = (toX: number) => `A${radiusX} ${radiusY} 0 0 1 ${toX} ${y}`;
  return `M${x - radiusX} ${y}${half(x + radiusX)}${half(x - radiusX)}Z`;
};

/**
 * Runs clockwise from the end of the top left corner in relative steps. For (9, 8, 16, 30, 2.5) it
 * starts at 11.5, 8 with straight sides of 11 and 25. The radius may be at most half the shorter
 * side, or the straight parts turn negative and the outline crosses itself.
 */
const box = (x: number, y: number, width: number, height: number, radius: number): string => {
  const corner = (toX: number, toY: number) => `a${radius} ${radius} 0 0 1 ${toX} ${toY}`;
  const [across, down] = [width - 2 * radius, height - 2 * radius];
  return `M${x + radius} ${y}h${across}${corner(radius, radius)}v${down}${corner(-radius, radius)}h${-across}${corner(-radius, -radius)}v${-down}${corner(radius, -radius)}Z`;
};

/**
 * The highlight has a fixed translucent white, whatever the two colours of the glyph are, and
 * comes second to lie on the drop.
 */
const drop = (): Glyph => [
  area('M22 6C35 23 33 33 22 39 11 33 9 23 22 6Z', 6),
  tinted('rgba(255,255,255,0.85)', ellipse(18, 27, 3)),
];

/** A text stands for its letters. */
export const poiGlyphs = {
  peak: [area('M22 6 40 38H4Z', 7), { ...cut('M22 6 28 17 25 15 22 18 19 15 16 17Z'), onLightOnly: true }],
  boat: [line(`${ellipse(22, 10, 4.5)}M22 14.5V34M13 20H31M8 26 10.18 27.5A14 14 0 0 0 33.82 27.5`, 4.5, 9)],
  fishing: [area('M5 22Q16 8 30 18L39 11 37 22 39 33 30 26Q16 36 5 22Z', 6), cut(ellipse(13, 20, 1.8))],
  camp: [area('M22 8 41 37H3Z', 7), cut('M22 16 29 37H15Z')],
  viewpoint: [area('M22 4 26.5 17.5 40 22 26.5 26.5 22 40 17.5 26.5 4 22 17.5 17.5Z', 6)],
  picnic: [line('M6 16H38M3 26H41M16 16 10 38M28 16 34 38', 4, 8.5)],
  parking: 'P',
  fuel: [
    area(box(9, 8, 16, 30, 2.5), 6),
    cut(box(12, 11, 10, 7, 1)),
    cut('M12 22h10v2.4H12Z'),
    line('M25 14H30Q34 14 34 19V27', 3.4, 6),
    area(box(31.3, 26, 5.4, 7, 1.4)),
  ],
  food: [line('M13 7V19M19 7V19M16 19V38M30 7V38', 3.6, 7)],
  shop: [area(box(9, 15, 26, 24, 3), 6), cut('M15.5 16A6.5 6.5 0 0 1 28.5 16', 3.4)],
  medical: [area('M17 7H27V17H37V27H27V37H17V27H7V17H17Z', 6)],
  police: [
    area('M22 5 37 11V21Q37 33 22 40 7 33 7 21V11Z', 6),
    cut('M22 13 24.3 20H31L25.6 24.3 27.7 31 22 26.8 16.3 31 18.4 24.3 13 20H19.7Z'),
  ],
  fire: [area('M22 5Q34 17 30 28 29 35 22 39 15 35 14 28 12 22 17 16 18 22 21 20 24 14 22 5Z', 6)],
  spring: drop(),
  drinking: drop(),
  hotspring: drop(),
  waterfall: [line('M8 13H36M14 13V35M22 13V35M30 13V35', 3.6, 7), area(ellipse(22, 37, 12, 2.6))],
  trailhead: [
    area(ellipse(23.5, 10.5, 3.4)),
    area(box(14.5, 14.5, 5.5, 10, 1.8)),
    line('M22.5 15.5 20.5 25.5', 4.6),
    line('M20.5 25.5 24.5 30 25.5 36M20.5 25.5 17.5 30.5 14.5 35.5', 3.6),
    line('M22.5 17.5 27 22.5', 2.6),
    line('M28 15 30.5 36.5', 1.8),
  ],
  pass: [area('M4 37 15 15 22 27 29 15 40 37Z', 6)],
  cave: [area('M7 38V24A15 15 0 0 1 37 24V38Z', 6), tinted('#1c1917', 'M15 38V27A7 7 0 0 1 29 27V38Z')],
  helipad: 'H',
  airstrip: [area('M22 4 24 20 39 29V32L24 27V35L29 39V41L22 39 15 41V39L20 35V27L5 32V29L20 20Z', 5)],
  shelter: [area('M6 16 40 26V38H6Z', 6)],
  rescue: [
    area(ellipse(22, 22, 15), 6),
    cut(ellipse(22, 22, 6.5)),
    cut('M26.95 26.95 32.61 32.61M17.05 26.95 11.39 32.61M17.05 17.05 11.39 11.39M26.95 17.05 32.61 11.39', 4),
  ],
  lookout: [
    area(box(14, 9, 16, 10, 2), 6),
    area('M11 9 22 2 33 9Z', 5),
    line('M16 19 12 40M28 19 32 40M15 31H29', 3, 6),
  ],
  phone: 'SOS',
  ranger: 'R',
  ford: 'F',
  dam: 'D',
} satisfies Record<string, Glyph>;

/** Three waves side by side. */
const wave = (y: number, { from = 7, to = 37, height = 3.2, width = 3.4 } = {}): GlyphPart => {
  // Three waves of four quarters each make twelve. With the defaults, (37 - 7) / 12 = 2.5, so one
  // wave is 10 wide.
  const quarter = (to - from) / 12;
  // One crest and one trough in relative steps, ending at the height where they began, so repeats
  // join without a gap. The height is that of the control point; the curve itself reaches half of
  // it, 1.6 for 3.2.
  const crest = `q${quarter} ${-height} ${2 * quarter} 0q${quarter} ${height} ${2 * quarter} 0`;
  return line(`M${from} ${y}${crest.repeat(3)}`, width);
};

/**
 * One path for the shaft and both arrowheads, centred at 22, 22. It fits between the two shores of
 * the strait.
 */
const upAndDown = line('M22 10V34M17 28 22 34 27 28M17 16 22 10 27 16', 3);
const leftAndRight = line('M10 22H34M28 17 34 22 28 27M16 17 10 22 16 27', 3);

/**
 * None of these parts asks for an edge, so they rely on a plain ground such as the coloured tile.
 * A new class also needs a colour in the icon module, whose record is typed by these keys.
 */
export const seaGlyphs = {
  ocean: [wave(13), wave(22), wave(31)],
  sea: [wave(17), wave(28)],
  gulf: [line('M34.14 30.82A15 15 0 1 1 34.14 13.18', 4.5), wave(22, { from: 13, to: 31, height: 2.6, width: 3 })],
  bay: [line('M7 7C7 42 37 42 37 7', 4.5), wave(20, { from: 14, to: 30, height: 2.4, width: 3 })],
  strait: [area('M4 5H16L13 22 16 39H4ZM40 5H28L31 22 28 39H40Z'), upAndDown],
  channel: [line('M5 10H39M5 34H39', 4), leftAndRight],
  river: [line('M14 4C36 12 8 24 26 30Q34 34 30 40', 5)],
  sound: [area('M4 4H30L22 14 4 15ZM40 40H14L22 30 40 29Z'), wave(22, { from: 8, to: 36, height: 2.6, width: 3 })],
  water: [area('M22 5C22 5 9 20 9 27A13 13 0 0 0 35 27C35 20 22 5 22 5Z')],
  reef: [line('M22 40V10M22 30 12 20V10M22 26 32 16V8M12 20 7 15M32 16 37 12', 3.6), line('M6 40H38', 3.2)],
  fjord: [area('M3 34V8L9 4 18 34ZM41 34V8L35 4 26 34Z'), wave(38, { from: 6, to: 38, height: 2.2, width: 3 })],
  inlet: [area('M4 5H40V30H26L22 12 18 30H4Z'), wave(37, { from: 6, to: 38, height: 2.2, width: 3 })],
  lagoon: [line('M16.48 35.95A15 15 0 1 1 27.52 35.95', 5), wave(22, { from: 13, to: 31, height: 2.4, width: 3 })],
  undersea: [wave(9, { from: 5, to: 39, height: 2.4, width: 3 }), area('M5 40 17 20 21 25 27 16 39 40Z')],
} satisfies Record<string, Glyph>;
