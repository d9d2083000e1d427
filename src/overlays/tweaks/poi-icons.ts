/** Paints the icons of points of interest and of sea names, which the map asks for by id, and gives the legend the same. */
import type { StyleImageMetadata } from 'maplibre-gl';
import { moduleState } from '../../core/module-state';
import type { MapWithImages } from '../../map/map-hooks';
import { isHighVisibilityPinSet } from '../../objects/layers/pin-images';
import { type Glyph, type GlyphPart, poiGlyphs, seaGlyphs } from './poi-glyphs';

/**
 * In canvas pixels, and also the unit of the glyph paths. With the pixel ratio of 2, an icon
 * measures 22 on the map at an icon size of 1.
 */
const size = 44;
const pixelRatio = 2;
/** Inter is the font of the app. */
const fontOf = (pixels: number): string => `700 ${pixels}px Inter, system-ui, sans-serif`;

type PoiKind = keyof typeof poiGlyphs;
type SeaClass = keyof typeof seaGlyphs;

/**
 * The type demands a colour for each glyph, and the table of image ids is built from these
 * colours. A glyph without one would have no id.
 */
const poiColors: Record<PoiKind, string> = {
  peak: '#6b5546',
  boat: '#4b6486',
  fishing: '#45707a',
  camp: '#4e6b52',
  viewpoint: '#8a6a45',
  picnic: '#4e6b52',
  parking: '#4e5f7d',
  fuel: '#7d6a4a',
  food: '#6f5a72',
  shop: '#665c7a',
  medical: '#a04a48',
  police: '#4a5c7f',
  fire: '#93504a',
  spring: '#4a6f8f',
  drinking: '#47798a',
  hotspring: '#9a5b4c',
  waterfall: '#42708f',
  trailhead: '#8a6a45',
  pass: '#6b5546',
  cave: '#5d5a55',
  helipad: '#4d7a80',
  airstrip: '#56606e',
  shelter: '#4a6b56',
  rescue: '#a06a3f',
  lookout: '#7a6247',
  phone: '#8f4f52',
  ranger: '#43603f',
  ford: '#7b6a4e',
  dam: '#5f6873',
};

const seaColors: Record<SeaClass, string> = {
  ocean: '#1d4e89',
  sea: '#2563a8',
  gulf: '#1f6f8b',
  bay: '#2a7fa8',
  strait: '#236a7a',
  channel: '#2b6f9e',
  river: '#2f7fc1',
  sound: '#28758f',
  water: '#3a86c8',
  reef: '#c2566b',
  fjord: '#35607a',
  inlet: '#2d7596',
  lagoon: '#1f8a8a',
  undersea: '#27336b',
};

/** By kind, where that of a sea class is `sea-` and the class. */
const glyphs = new Map<string, Glyph>([
  ...Object.entries(poiGlyphs),
  ...Object.entries(seaGlyphs).map(([cls, glyph]) => [`sea-${cls}`, glyph] as const),
]);

/**
 * The layers spell out full ids such as 'ql-ico-camp', so a change of this prefix or of a kind has
 * to be made there too.
 */
const idStart = 'ql-ico-';

/** By image id. */
export const poiIconTable: ReadonlyMap<string, { kind: string; color: string }> = new Map(
  [...Object.entries(poiColors), ...Object.entries(seaColors).map(([cls, color]) => [`sea-${cls}`, color])].map(
    ([kind, color]) => [idStart + kind, { kind, color }],
  ),
);

/**
 * Drawn unscaled on their tile. Kinds not listed are shrunk to 0.7 to fit inside its border.
 */
const fullSizeGlyphKinds = ['parking', 'trailhead', 'helipad', 'phone', 'ranger', 'ford', 'dam'];
/**
 * These get no tile, so their glyphs need edges to stand off from the map.
 */
const freeStandingKinds = ['peak', 'pass'];
/**
 * Compared as text, so a caller has to pass this very spelling to get the dark look.
 */
const nearBlack = '#0A0A0A';

/**
 * Images are kept by image id, data URLs by kind and colour together.
 */
const state = moduleState(() => ({
  images: new Map<string, ImageData>(),
  dataUrls: new Map<string, string>(),
}));

function makePen(width: number): CanvasRenderingContext2D {
  // The size is set before the context gets its line style, because resizing a canvas resets the
  // state of its context.
  const canvas = Object.assign(document.createElement('canvas'), { width, height: width });
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('No canvas to paint on');
  return Object.assign(pen, { lineJoin: 'round', lineCap: 'round' } as const);
}

/** An unknown kind gives the bare tile. */
export function paintPoiIcon(kind: string, color: string): ImageData {
  const pen = makePen(size);
  drawIcon(pen, kind, color);
  return pen.getImageData(0, 0, size, size);
}

function drawIcon(pen: CanvasRenderingContext2D, kind: string, color: string): void {
  // A kind without a glyph becomes an empty list of parts, so nothing is drawn on its tile.
  const glyph = glyphs.get(kind) ?? [];
  if (freeStandingKinds.includes(kind)) {
    // On dark, the glyph turns white with a near-black edge, and parts meant for light ground,
    // such as the snow cap of the peak, are skipped.
    const isDark = isHighVisibilityPinSet() || color === nearBlack;
    drawGlyph(pen, glyph, isDark ? { ink: '#ffffff', edge: nearBlack, isDark } : { ink: color, edge: '#ffffff' });
    return;
  }
  drawTile(pen, color);
  if (!fullSizeGlyphKinds.includes(kind)) {
    // Shrinks around the centre instead of the corner: x becomes 22 + 0.7 × (x - 22), so 8 moves
    // to 12.2 and 22 stays. The tile has to be drawn before this, or it would shrink as well.
    pen.translate(size / 2, size / 2);
    pen.scale(0.7, 0.7);
    pen.translate(-size / 2, -size / 2);
  }
  drawGlyph(pen, glyph, { ink: '#ffffff', edge: color });
}

function drawTile(pen: CanvasRenderingContext2D, color: string): void {
  pen.beginPath();
  pen.roundRect(4.5, 4.5, 35, 35, 8.5);
  Object.assign(pen, { strokeStyle: '#f2f2f2', lineWidth: 3.4, fillStyle: color });
  // The fill comes second and covers the inner half of the stroke, so 1.7 of the 3.4 remain as a
  // border.
  pen.stroke();
  pen.fill();
}

type Colors = { ink: string; edge: string; isDark?: boolean };

function drawGlyph(pen: CanvasRenderingContext2D, glyph: Glyph, colors: Colors): void {
  if (typeof glyph === 'string') drawLetters(pen, glyph, colors.ink);
  else for (const part of glyph) if (!(part.onLightOnly && colors.isDark)) drawPart(pen, part, colors);
}

function drawPart(pen: CanvasRenderingContext2D, part: GlyphPart, { ink, edge }: Colors): void {
  const path = new Path2D(part.path);
  const stroke = (strokeStyle: string, lineWidth: number): void => {
    Object.assign(pen, { strokeStyle, lineWidth });
    pen.stroke(path);
  };
  // The edge goes first, under its own part but over the parts before it.
  if (part.edgeWidth) stroke(edge, part.edgeWidth);
  // The word 'edge' stands for the surrounding colour and is no CSS colour, so it has to be
  // replaced before painting.
  const color = part.color === 'edge' ? edge : (part.color ?? ink);
  if (part.width) {
    stroke(color, part.width);
  } else {
    pen.fillStyle = color;
    pen.fill(path);
  }
}

function drawLetters(pen: CanvasRenderingContext2D, letters: string, fillStyle: string): void {
  // One letter gets 22 pixels and two get 15. Longer texts fall off the list and get 12, as 'SOS'
  // does. The P is set a little larger than other single letters.
  const pixels = letters === 'P' ? 24 : [0, 22, 15][letters.length] || 12;
  Object.assign(pen, { font: fontOf(pixels), textAlign: 'center', textBaseline: 'middle', fillStyle });
  pen.fillText(letters, size / 2, 23.5);
}

const shieldBox = 'ql-shield-box';
/** Its middle stretches around the number of a road, its border stays. */
const shieldOptions: Partial<StyleImageMetadata> = {
  stretchX: [[3, 9]],
  stretchY: [[3, 9]],
  content: [0, 0, 12, 12],
};

/**
 * The dark border is 2 pixels wide. The stretch zone from 3 to 9 lies within the white middle,
 * which spans 2 to 10, so fitting the box to a longer number leaves the border as thick as before.
 */
function paintShieldBox(): ImageData {
  const pen = makePen(12);
  pen.fillStyle = '#3a3a3a';
  pen.fillRect(0, 0, 12, 12);
  pen.fillStyle = '#ffffff';
  pen.fillRect(2, 2, 8, 8);
  return pen.getImageData(0, 0, 12, 12);
}

/** Gives the map one of the images, if it is one and the map lacks it. Each is painted once. */
export async function registerPoiIcon(id: string, map: MapWithImages): Promise<void> {
  const icon = poiIconTable.get(id);
  // Ids that belong to neither the table nor the shield are left alone without an error.
  if (!icon && id !== shieldBox) return;
  // A canvas doesn't wait for fonts: text painted before the font is loaded would stay in the
  // fallback font in the stored image.
  await document.fonts.load(fontOf(size)).catch(() => {}); // the letters of another font serve too
  // There is no await from here to the end, so of two calls for one id the second finds the image
  // of the first.
  const image = state.images.get(id) ?? (icon ? paintPoiIcon(icon.kind, icon.color) : paintShieldBox());
  state.images.set(id, image);
  // Asked only now, because another call may have added the image while the font was loading, and
  // adding an id twice is an error for the map.
  if (!map.hasImage(id)) map.addImage(id, image, { pixelRatio, ...(icon ? {} : shieldOptions) });
}

/** Empty when it can't be painted. */
export function poiIconDataUrl(kind: string, color: string): string {
  // Unlike the map images, which have one colour per id, the legend can ask for a kind in
  // different colours.
  const key = `${kind}|${color}`;
  const known = state.dataUrls.get(key);
  if (known) return known;
  try {
    const pen = makePen(size);
    drawIcon(pen, kind, color);
    const url = pen.canvas.toDataURL();
    // Stored only on success, so a failed attempt is tried again at the next call.
    state.dataUrls.set(key, url);
    return url;
  } catch {
    return ''; // the legend's text still tells what it is
  }
}
