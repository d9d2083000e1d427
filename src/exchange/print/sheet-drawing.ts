/** What all that is drawn on a sheet needs: the paper's pixels, sizes in points and millimetres, and the font. */
import type { LatLng } from '../../core/geo/lat-lng';
import type { Project } from './mercator';
import { millimetresToPixels, pointsToPixels, type SheetGeometry } from './sheet-geometry';

export type Sheet = {
  pen: CanvasRenderingContext2D;
  geometry: SheetGeometry;
  /** The map on the page, in pixels. */
  area: { x: number; y: number; w: number; h: number };
  /** From a point to the page's pixels. */
  project: Project;
};

export const ink = '#111';
/** From the map to the outer line around it, in millimetres. */
export const neatlineGap = 0.9;

export const pt = ({ geometry }: Pick<Sheet, 'geometry'>, points: number): number =>
  pointsToPixels(points, geometry.dpi);
export const mm = ({ geometry }: Pick<Sheet, 'geometry'>, millimetres: number): number =>
  millimetresToPixels(millimetres, geometry.dpi);

/** A point beyond the date line lies beside the sheet's middle, not around the world. */
export function place({ project, geometry }: Sheet, { lat, lng }: LatLng): [x: number, y: number] {
  return project(lng + 360 * Math.round((geometry.center.lng - lng) / 360), lat);
}

const fontFamily = (): string => getComputedStyle(document.body).fontFamily;

type FontOptions = { isBold?: boolean; isMono?: boolean };

export function sheetFont(points: number, dpi: number, { isBold, isMono }: FontOptions = {}): string {
  const size = Math.max(1, Math.round(pointsToPixels(points, dpi)));
  return `${isBold ? 700 : 400} ${size}px ${isMono ? 'monospace' : fontFamily()}`;
}

/** The browser would draw with another font while this one loads. Its parts are loaded by the letters that they hold. */
export async function loadSheetFont(texts: readonly string[]): Promise<void> {
  const letters = [...new Set(texts.join(''))].join('') || 'N';
  const load = (weight: number) => document.fonts.load(`${weight} 16px ${fontFamily()}`, letters);
  await Promise.all([400, 700].map(load)).catch(() => {}); // another font is readable too
}

type TextOptions = FontOptions & {
  size: number;
  color?: string;
  align?: CanvasTextAlign;
  baseline?: CanvasTextBaseline;
  /** In pixels: what doesn't fit is cut off. */
  room?: number;
};

/** Sizes are points. */
export function write(
  { pen, geometry }: Pick<Sheet, 'pen' | 'geometry'>,
  text: string,
  x: number,
  y: number,
  options: TextOptions,
): void {
  const { size, color = ink, align = 'left', baseline = 'alphabetic', room } = options;
  Object.assign(pen, {
    font: sheetFont(size, geometry.dpi, options),
    fillStyle: color,
    textAlign: align,
    textBaseline: baseline,
  });
  pen.fillText(room === undefined ? text : shorten(pen, text, room), x, y);
}

function shorten(pen: CanvasRenderingContext2D, text: string, room: number): string {
  if (pen.measureText(text).width <= room) return text;
  const letters = [...text];
  while (letters.length > 0 && pen.measureText(`${letters.join('')}…`).width > room) letters.pop();
  return `${letters.join('').trimEnd()}…`;
}

/** Draws a line through pixels. */
export function trace(pen: CanvasRenderingContext2D, points: readonly (readonly [number, number])[], isClosed = false) {
  pen.beginPath();
  for (const [x, y] of points) pen.lineTo(x, y);
  if (isClosed) pen.closePath();
}
