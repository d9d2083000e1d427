/** The grid of a sheet with its labels: UTM or MGRS lines, or meridians and parallels. */
import type { LatLng } from '../../core/geo/lat-lng';
import { centralMeridian, getUtmBandLetter, getUtmZone, latLngToUtmInZone, utmToLatLng } from '../../core/geo/utm';
import { mm, neatlineGap, place, pt, type Sheet, trace, write } from './sheet-drawing';
import { type SheetGeometry, sheetBounds } from './sheet-geometry';

export type GridKind = 'none' | 'utm' | 'mgrs' | 'latlon';

const utmSpacings = [100, 250, 500, 1000, 2000, 5000, 10_000, 50_000, 100_000]; // metres
const second = 1 / 3600;
const graticuleSpacings = [1, 2, 5, 15, 30, 60, 120, 300, 900, 1800, 3600, 7200].map((seconds) => seconds * second);
const mostLines = { utm: 8, graticule: 7 };
/** In degrees from the middle of the zone: farther off, the grid's lines mean nothing. */
const zoneReach = 15;
const falseNorthing = 10_000_000;
const stepsOfLine = 24;

/** The finest spacing that doesn't crowd the sheet. */
export const pickGridSpacing = (spacings: readonly number[], extent: number, most: number): number =>
  spacings.find((spacing) => extent / spacing <= most) ?? (spacings.at(-1) as number);

type Range = [from: number, to: number];
type Axis = { range: Range; label: (value: number) => string };
/** Both kinds of grid are lines of equal x and of equal y. */
type Grid = { spacing: number; x: Axis; y: Axis; toPoint: (x: number, y: number) => LatLng };

const lines = ([from, to]: Range, spacing: number): number[] => {
  // A value on the edge may lie beside it by the last digit.
  const first = Math.ceil(from / spacing - 1e-9);
  const count = Math.max(0, Math.floor(to / spacing + 1e-9) - first + 1);
  return Array.from({ length: count }, (_, index) => (first + index) * spacing);
};

function buildGraticule(geometry: SheetGeometry): Grid {
  const { south, north, west, east } = sheetBounds(geometry);
  const spacing = pickGridSpacing(graticuleSpacings, Math.max(north - south, east - west), mostLines.graticule);
  return {
    spacing,
    x: { range: [west, east], label: (lng) => formatAngle(((((lng + 180) % 360) + 360) % 360) - 180, 'EW', spacing) },
    y: { range: [south, north], label: (lat) => formatAngle(lat, 'NS', spacing) },
    toPoint: (lng, lat) => ({ lat, lng }),
  };
}

/** Such as 45°30'N or 122°7.5'W, and 45°30'15"N where lines are closer than half a minute. */
export function formatAngle(value: number, [positive, negative]: string, spacing: number): string {
  const hemisphere = value < -second / 2 ? negative : positive;
  if (spacing < 30 * second - 1e-9) {
    const seconds = Math.round(Math.abs(value) * 3600);
    return `${Math.floor(seconds / 3600)}°${Math.floor(seconds / 60) % 60}'${seconds % 60}"${hemisphere}`;
  }
  const tenths = Math.round(Math.abs(value) * 600);
  return `${Math.floor(tenths / 600)}°${(tenths % 600) / 10}'${hemisphere}`;
}

function buildUtmGrid(geometry: SheetGeometry, isMgrs: boolean): Grid {
  const { center } = geometry;
  const zone = getUtmZone(center.lat, center.lng);
  const isNorth = center.lat >= 0;
  const toUtm = (lat: number, lng: number): [x: number, y: number] => {
    const { x, y } = latLngToUtmInZone(lat, lng, zone);
    // Across the equator, the numbers go on as in the hemisphere of the sheet's middle.
    return [x, y + (isNorth === lat >= 0 ? 0 : isNorth ? -falseNorthing : falseNorthing)];
  };
  const { south, north, west, east } = sheetBounds(geometry);
  // Edges are curved on this grid: their middles can reach farther than the corners.
  const edge = [south, center.lat, north].flatMap((lat) => [west, center.lng, east].map((lng) => toUtm(lat, lng)));
  const rangeOf = (values: number[]): Range => [Math.min(...values), Math.max(...values)];
  const x = rangeOf(edge.map(([easting]) => easting));
  const y = rangeOf(edge.map(([, northing]) => northing));
  const spacing = pickGridSpacing(utmSpacings, Math.max(x[1] - x[0], y[1] - y[0]), mostLines.utm);
  const format = (metres: number): string => formatKilometres(metres, spacing, isMgrs);
  const square = `${zone}${getUtmBandLetter(center.lat)}`;
  return {
    spacing,
    x: { range: x, label: (easting) => (isMgrs ? format(easting) : `${square} ${format(easting)}kmE`) },
    y: { range: y, label: (northing) => (isMgrs ? format(northing) : `${format(northing)}kmN`) },
    toPoint: (easting, northing) => utmToLatLng(zone, isNorth, easting, northing),
  };
}

/** With as many decimals as the spacing needs. MGRS has the last two digits of the kilometres. */
export function formatKilometres(metres: number, spacing: number, isMgrs: boolean): string {
  const decimals = [0, 1, 2].find((count) => (spacing * 10 ** count) % 1000 === 0) ?? 3;
  const kilometres = (metres / 1000).toFixed(decimals);
  if (!isMgrs) return kilometres;
  const [whole, fraction] = kilometres.split('.');
  return [whole.slice(-2).padStart(2, '0'), fraction].filter(Boolean).join('.');
}

/** The chosen grid, or none where it can't be drawn: UTM ends near the poles, and doesn't reach around the world. */
export function gridOn(geometry: SheetGeometry, kind: GridKind): GridKind {
  if (kind === 'none' || kind === 'latlon') return kind;
  const { south, north, west, east } = sheetBounds(geometry);
  const middle = centralMeridian(getUtmZone(geometry.center.lat, geometry.center.lng));
  const reach = Math.max(...[west, east].map((lng) => Math.abs(lng - middle - 360 * Math.round((lng - middle) / 360))));
  return south < -80 || north > 84 || east - west > 2 * zoneReach || reach > zoneReach ? 'none' : kind;
}

function buildGrid(geometry: SheetGeometry, kind: GridKind): Grid | null {
  const shown = gridOn(geometry, kind);
  if (shown === 'none') return null;
  return shown === 'latlon' ? buildGraticule(geometry) : buildUtmGrid(geometry, shown === 'mgrs');
}

const steps = ([from, to]: Range): number[] =>
  Array.from({ length: stepsOfLine + 1 }, (_, step) => from + ((to - from) * step) / stepsOfLine);

export function drawGrid(sheet: Sheet, kind: GridKind, color: string): void {
  const grid = buildGrid(sheet.geometry, kind);
  if (!grid) return;
  const { pen } = sheet;
  const { spacing, x, y, toPoint } = grid;
  const drawLine = (points: LatLng[]): void => {
    trace(
      pen,
      points.map((point) => place(sheet, point)),
    );
    // The edge keeps dark lines visible on dark maps and pictures.
    Object.assign(pen, { strokeStyle: '#fff', globalAlpha: 0.35, lineWidth: Math.max(3, mm(sheet, 0.5)) });
    pen.stroke();
    Object.assign(pen, { strokeStyle: color, globalAlpha: 0.55, lineWidth: Math.max(1, mm(sheet, 0.22)) });
    pen.stroke();
  };
  pen.save();
  for (const value of lines(x.range, spacing)) drawLine(steps(y.range).map((other) => toPoint(value, other)));
  for (const value of lines(y.range, spacing)) drawLine(steps(x.range).map((other) => toPoint(other, value)));
  pen.restore();
}

/** Labels the lines above the map and left of it. */
export function drawEdgeTicks(sheet: Sheet, kind: GridKind, frameWidth = mm(sheet, neatlineGap)): void {
  const grid = buildGrid(sheet.geometry, kind);
  if (!grid) return;
  const { pen, area } = sheet;
  const { spacing, x, y, toPoint } = grid;
  const gap = frameWidth + pt(sheet, 2);
  for (const value of lines(x.range, spacing)) {
    const [left] = crossing(sheet, (other) => toPoint(value, other), y.range, 1, area.y);
    if (left <= area.x || left >= area.x + area.w) continue;
    write(sheet, x.label(value), left, area.y - gap, { size: 6, align: 'center' });
  }
  for (const value of lines(y.range, spacing)) {
    const [, top] = crossing(sheet, (other) => toPoint(other, value), x.range, 0, area.x);
    if (top <= area.y || top >= area.y + area.h) continue;
    pen.save();
    pen.translate(area.x - gap, top);
    if (y.label(value).length > 4) {
      // The margin is narrow: longer labels stand upright.
      pen.rotate(-Math.PI / 2);
      write(sheet, y.label(value), 0, 0, { size: 6, align: 'center' });
    } else write(sheet, y.label(value), 0, 0, { size: 6, align: 'right', baseline: 'middle' });
    pen.restore();
  }
}

/** Where a line of the grid meets an edge: `axis` is 0 for an edge of equal x on the page, 1 for one of equal y. */
function crossing(
  sheet: Sheet,
  pointAt: (along: number) => LatLng,
  range: Range,
  axis: 0 | 1,
  edge: number,
): [x: number, y: number] {
  const [first, ...rest] = steps(range).map((along) => place(sheet, pointAt(along)));
  let from = first;
  for (const to of rest) {
    const [a, b] = [from[axis] - edge, to[axis] - edge];
    if (a * b <= 0 && a !== b) {
      const share = a / (a - b);
      return [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share];
    }
    from = to;
  }
  return [Number.NaN, Number.NaN];
}
