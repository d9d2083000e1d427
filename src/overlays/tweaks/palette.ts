/** Colours, widths and label paints that the layers of the style tweaks share. */
import type { ExpressionSpecification, LineLayerSpecification, SymbolLayerSpecification } from 'maplibre-gl';

type LabelPaint = NonNullable<SymbolLayerSpecification['paint']>;

/**
 * The renderer expects a list of font names, even for a single font.
 */
export const regularFont = ['noto_sans_regular'];
export const boldFont = ['noto_sans_bold'];

/** `byZoom(10, 0.66, 14, 1.68)`: linear between the zooms, constant beyond them. */
export const byZoom = (...stops: number[]): ExpressionSpecification => [
  'interpolate',
  ['linear'],
  ['zoom'],
  stops[0],
  stops[1],
  ...stops.slice(2),
];

/**
 * A missing name becomes the empty string first, so features without the attribute and those with
 * an empty one are both left out.
 */
export const hasName: ExpressionSpecification = ['!=', ['coalesce', ['get', 'name'], ''], ''];

/** Values of the attribute `surface`. */
export const unpavedSurfaces =
  'gravel fine_gravel compacted dirt ground unpaved earth grass sand pebblestone rock mud woodchips'.split(' ');

export type RoadClass = 'motorway' | 'trunk' | 'primary' | 'secondary' | 'tertiary' | 'minor' | 'service';

const greyEdge = 'rgba(20, 20, 20, 0.55)';
/**
 * The record is keyed by the type, so a new road class does not compile until it has colours here.
 */
export const roadClassPalette: Record<RoadClass, { ink: string; edge: string; opacity: number; label: string }> = {
  motorway: { ink: '#E8B179', edge: '#C89E6C', opacity: 1, label: '#000000' },
  trunk: { ink: '#E8D090', edge: '#CDB67A', opacity: 1, label: '#000000' },
  primary: { ink: '#FFE880', edge: '#DDCF92', opacity: 1, label: '#000000' },
  secondary: { ink: '#FFE880', edge: '#DDCF92', opacity: 1, label: '#000000' },
  tertiary: { ink: '#cccccc', edge: greyEdge, opacity: 0.8, label: '#000000' },
  minor: { ink: '#bfbfbf', edge: greyEdge, opacity: 0.75, label: '#000000' },
  service: { ink: '#b0b0b0', edge: greyEdge, opacity: 0.65, label: '#000000' },
};

/**
 * Width and blur of the halo are in pixels. A blur of 0 leaves a hard edge, and a larger one fades
 * the halo out.
 */
const labelPaint = (color: string, halo: string, width: number, blur: number): LabelPaint => ({
  'text-color': color,
  'text-halo-color': halo,
  'text-halo-width': width,
  'text-halo-blur': blur,
});

/**
 * The text colour comes from the palette of the class, while the halo is the same for all roads.
 */
export const roadLabelPaint = (road: RoadClass): LabelPaint =>
  labelPaint(roadClassPalette[road].label, '#e0e0e0', 1.1, 0.4);
/**
 * The blur of 1 is larger than the width of 0.8, so the halo has no solid rim and only lightens
 * what lies behind the text.
 */
export const softHaloPaint = (color: string): LabelPaint => labelPaint(color, 'rgba(255,255,255,0.45)', 0.8, 1);
export const placeLabelPaint = labelPaint('#ffffff', 'rgba(0,0,0,0.88)', 1.4, 0.3);
export const trailLabelPaint = labelPaint('#000000', '#ffffff', 1.1, 0.3);
export const poiLabelPaint = labelPaint('#f2f2f2', '#2a2a2a', 1.2, 0);
export const borderLabelPaint = labelPaint('#f2f2f2', '#2a2a2a', 1.4, 0);
export const contourLabelPaint = labelPaint('#6b3e1a', '#ffffff', 1.1, 0);
export const countyLabelPaint: LabelPaint = { ...trailLabelPaint, 'text-opacity': 1 };

export type BorderLevel = 'country' | 'state' | 'county';

export const borderColors = { line: '#ffffff', edge: 'rgba(0, 0, 0, 0.4)' };

/** Widths and dashes are in pixels. */
const borderLevels: Record<BorderLevel, { width: number; edge: number; opacity: number; dash?: number[] }> = {
  country: { width: 2, edge: 1, opacity: 0.95 },
  state: { width: 1.8, edge: 0.9, opacity: 0.9, dash: [5, 4] },
  county: { width: 1.3, edge: 0.8, opacity: 0.8, dash: [3.5, 3] },
};

/**
 * Gives the paint for one of two layers that lie on each other: the casing, which shows on both
 * sides, or the line itself.
 */
export function borderLinePaint(level: BorderLevel, isCasing: boolean): NonNullable<LineLayerSpecification['paint']> {
  const { width: lineWidth, edge, opacity, dash } = borderLevels[level];
  // The edge is added on both sides: a county line of 1.3 with edges of 0.8 has a casing of 2.9.
  const width = isCasing ? lineWidth + 2 * edge : lineWidth;
  // The casing gets no opacity, as its colour is already translucent. Dividing by the layer's own
  // width keeps the dashes of both layers equally long: 3.5 pixels are about 2.69 widths of the
  // county line and about 1.21 of its casing, so the gaps coincide. Country borders have no dash
  // and stay solid.
  return {
    'line-color': isCasing ? borderColors.edge : borderColors.line,
    'line-width': width,
    ...(isCasing ? {} : { 'line-opacity': opacity }),
    // The renderer measures dashes in line widths.
    ...(dash ? { 'line-dasharray': dash.map((length) => length / width) } : {}),
  };
}
