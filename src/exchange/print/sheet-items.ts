/** Map items on a sheet: with symbols and names in sizes for paper, and the legend. */
import type { LatLng } from '../../core/geo/lat-lng';
import { makeCircleRing, rangeRingRadii } from '../../objects/ring-geometry';
import { areaColor } from '../../objects/store/item-colors';
import type { MapObject } from '../../objects/store/map-object';
import { mapObjects } from '../../objects/store/object-store';
import { ink, mm, place, pt, type Sheet, sheetFont, trace, write } from './sheet-drawing';

/**
 * Kinds whose outline is closed and filled; other shapes stay open lines.
 */
const areaKinds = new Set(['polygon', 'buffer', 'assignment-area']);

/**
 * An item without a `visible` value counts as shown. The order is kept: later items are drawn over
 * earlier ones, and the legend lists its groups as they first appear.
 */
export const shownItems = (): MapObject[] => mapObjects().filter(({ visible, hidden }) => visible !== false && !hidden);

export const colorOf = ({ color }: MapObject): string => color || areaColor;

/**
 * A marker or clue without a position isn't a symbol, but can still be drawn as a shape if it has
 * `latlngs`.
 */
export const isDrawnAsSymbol = ({ type, latlng }: MapObject): boolean =>
  ['marker', 'clue'].includes(type) && Boolean(latlng);

/** Other items are on the map below. */
export const isDrawnOnSheet = (item: MapObject): boolean =>
  isDrawnAsSymbol(item) || Boolean(item.latlngs?.length) || (item.type === 'range' && Boolean(item.latlng));

/** What the sheet's font must hold. */
export const shownNames = (): string[] => shownItems().map(({ name }) => name);

export function drawSheetItems(sheet: Sheet): void {
  const { pen } = sheet;
  pen.save();
  Object.assign(pen, { lineJoin: 'round', lineCap: 'round' });
  for (const item of shownItems()) drawItem(sheet, item);
  pen.restore();
}

/**
 * The branches match the conditions of `isDrawnOnSheet` and must change together with them, or an
 * item could be missing from the sheet or appear on it twice.
 */
function drawItem(sheet: Sheet, item: MapObject): void {
  const { latlng, latlngs } = item;
  if (latlng && isDrawnAsSymbol(item)) drawSymbol(sheet, item, latlng);
  else if (latlngs?.length) drawShape(sheet, item, latlngs);
  else if (latlng && item.type === 'range') drawRings(sheet, item, latlng);
}

export function drawSymbol(sheet: Sheet, item: MapObject, point: LatLng): void {
  const { pen, geometry } = sheet;
  const [x, y] = place(sheet, point);
  // Symbols shrink on small scales: a radius of 2.1 mm becomes 1.89 mm from 1:50,000 and 1.64 mm
  // from 1:100,000. The floor of 1.35 mm would only matter for a factor below about 0.64.
  const factor = geometry.D >= 100_000 ? 0.78 : geometry.D >= 50_000 ? 0.9 : 1;
  const radius = Math.max(mm(sheet, 1.35), mm(sheet, 2.1) * factor);
  if (item.type === 'clue') {
    // A diamond covers less than a circle of the same reach, so its corners go 15% farther out.
    const reach = 1.15 * radius;
    const corners: [number, number][] = [
      [x, y - reach],
      [x + reach, y],
      [x, y + reach],
      [x - reach, y],
    ];
    trace(pen, corners, true);
  } else {
    pen.beginPath();
    pen.arc(x, y, radius, 0, 2 * Math.PI);
  }
  pen.fillStyle = colorOf(item);
  pen.fill();
  // The wide white line comes first and the narrow dark one on top; the other way round, white
  // would cover the dark. Filling and stroking keep the path, so it is traced only once.
  for (const [strokeStyle, width] of [
    ['rgb(255 255 255 / 96%)', 0.34],
    ['rgb(17 17 17 / 72%)', 0.16],
  ] as const) {
    Object.assign(pen, { strokeStyle, lineWidth: Math.max(1, width * radius) });
    pen.stroke();
  }
  drawName(sheet, item.name, x + radius + mm(sheet, 1.2), y, false);
}

function drawShape(sheet: Sheet, item: MapObject, points: readonly LatLng[]): void {
  const { pen } = sheet;
  const isArea = areaKinds.has(item.type);
  const places = points.map((point) => place(sheet, point));
  // The path isn't part of what `save` and `restore` keep, so tracing it before the save is fine.
  trace(pen, places, isArea);
  pen.save();
  Object.assign(pen, { strokeStyle: colorOf(item), fillStyle: colorOf(item) });
  if (isArea) {
    pen.globalAlpha = 0.18;
    pen.fill();
    // Back to full strength, or the outline would be as faint as the fill.
    pen.globalAlpha = 1;
  }
  pen.lineWidth = mm(sheet, isArea ? 0.5 : item.type === 'track' ? 0.8 : 0.55);
  if (item.type === 'bearing') pen.setLineDash([mm(sheet, 2), mm(sheet, 1.4)]);
  pen.stroke();
  pen.restore();
  // The name stands at the first point. `drawItem` passes only lists that aren't empty; an empty
  // one would throw here.
  const [[x, y]] = places;
  drawName(sheet, item.name, x + mm(sheet, 1.5), y, true);
}

function drawRings(sheet: Sheet, item: MapObject, { lat, lng }: LatLng): void {
  const { pen } = sheet;
  Object.assign(pen, { strokeStyle: colorOf(item), lineWidth: mm(sheet, 0.35) });
  for (const radius of rangeRingRadii(item)) {
    // Skips zero, negative and NaN radii.
    if (!(radius > 0)) continue;
    // The ring comes as longitude before latitude, so the pairs are turned into points by name.
    const ring = makeCircleRing(lat, lng, radius).map(([ringLng, ringLat]) => ({ lat: ringLat, lng: ringLng }));
    trace(
      pen,
      ring.map((point) => place(sheet, point)),
      true,
    );
    pen.stroke();
  }
}

/** In the middle of the given height. */
function drawName(sheet: Sheet, name: string, x: number, y: number, hasBox: boolean): void {
  if (!name) return;
  const { pen, geometry } = sheet;
  // Sizes given at 96 pixels per inch: 13 become about 40.6 at 300 dpi.
  const pixels = (count: number): number => (count / 96) * geometry.dpi;
  // Must come before the measuring below, which uses the pen's current font.
  Object.assign(pen, { font: sheetFont(7, geometry.dpi), textAlign: 'left', textBaseline: 'middle' });
  if (hasBox) {
    pen.fillStyle = 'rgb(255 255 255 / 82%)';
    // The width of an M stands in for the height of the letters above the middle.
    const top = y - pen.measureText('M').width;
    pen.fillRect(x - pixels(2), top, pen.measureText(name).width + pixels(4), pixels(13));
  }
  Object.assign(pen, { strokeStyle: 'rgb(255 255 255 / 90%)', lineWidth: Math.max(2, pixels(3)), fillStyle: ink });
  // The pale edge goes under the letters; drawn after them, it would eat into their strokes.
  pen.strokeText(name, x, y);
  pen.fillText(name, x, y);
}

const categories = new Map([
  ['clue', 'Clues'],
  ['marker', 'Markers'],
  ['polygon', 'Areas'],
  ['buffer', 'Areas'],
  ['assignment-area', 'Areas'],
  ['track', 'Tracks'],
  ['assignment-line', 'Routes'],
  ['line', 'Routes'],
  ['bearing', 'Routes'],
  ['range', 'Range rings'],
]);

/** In the top right corner of the map. */
export function drawLegend(sheet: Sheet): void {
  const groups = new Map<string, { color: string; count: number }>();
  for (const item of shownItems()) {
    const label = categories.get(item.type) ?? 'Features';
    const group = groups.get(label) ?? { color: colorOf(item), count: 0 };
    // A group keeps the colour of its first item and its place in the list. Three polygons and a
    // buffer give one row, "Areas  (4)".
    groups.set(label, { ...group, count: group.count + 1 });
  }
  if (groups.size === 0) return;
  const { pen, area, geometry } = sheet;
  const [inset, row, swatch, heading] = [mm(sheet, 2.5), pt(sheet, 11.5), pt(sheet, 9), pt(sheet, 11)];
  const rows = [...groups].map(([label, { color, count }]) => ({ text: `${label}  (${count})`, color }));
  pen.save();
  // The same size and weight as the rows are written in below; otherwise the measured box wouldn't
  // fit its texts.
  pen.font = sheetFont(7.5, geometry.dpi);
  // Three insets: left of the swatch, between swatch and text, and right of the text.
  const width = Math.max(...rows.map(({ text }) => pen.measureText(text).width)) + swatch + 3 * inset;
  const height = rows.length * row + 2 * inset + heading;
  const [x, y] = [area.x + area.w - mm(sheet, 3) - width, area.y + mm(sheet, 3)];
  Object.assign(pen, {
    fillStyle: 'rgb(255 255 255 / 90%)',
    strokeStyle: '#333',
    lineWidth: Math.max(1, mm(sheet, 0.25)),
  });
  pen.fillRect(x, y, width, height);
  pen.strokeRect(x, y, width, height);
  write(sheet, 'LEGEND', x + inset, y + inset + pt(sheet, 3), { size: 7, isBold: true });
  for (const [index, { text, color }] of rows.entries()) {
    // Half a row down gives the row's centre, on which both swatch and text are aligned. The last
    // row ends one inset above the box's lower edge.
    const middle = y + heading + inset + (index + 0.5) * row;
    Object.assign(pen, { fillStyle: color, strokeStyle: 'rgb(0 0 0 / 40%)' });
    pen.fillRect(x + inset, middle - swatch / 2, swatch, swatch);
    pen.strokeRect(x + inset, middle - swatch / 2, swatch, swatch);
    write(sheet, text, x + 2 * inset + swatch, middle, { size: 7.5, baseline: 'middle' });
  }
  pen.restore();
}
