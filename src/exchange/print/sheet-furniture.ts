/** The title block below the map, with the scale bar and the north arrow. */

import { formatCoordinateAs } from '../../core/geo/coordinate-format';
import { getMagneticDeclination } from '../../core/geo/declination';
import { centralMeridian, getUtmBandLetter, getUtmZone, wrapLongitude } from '../../core/geo/utm';
import { formatDate, formatNumber } from '../../core/i18n/locale-formatting';
import { shownMapTitle } from '../../core/settings/map-title';
import { settings } from '../../core/settings/settings';
import type { PrintSettings } from './print-settings';
import { ink, mm, pt, type Sheet, trace, write } from './sheet-drawing';
import { type SheetGeometry, sheetMargin, titleBlockHeight } from './sheet-geometry';
import { gridOn } from './sheet-grid';

const gridNames = { utm: 'UTM', mgrs: 'MGRS', latlon: 'Graticule', none: 'None' };
/**
 * Counted in characters, before the cut by measured width in `write`. This cut adds no ellipsis.
 */
const longestTitle = 52;

/**
 * Draws the rule under the map, then lays out up to three columns from the right margin: the
 * arrow's column starts 34 mm in, the bar's 62 mm farther left, and the title gets what remains
 * less a 3 mm gap. Switching the bar or the arrow off doesn't move the others or widen the title.
 * On paper 8.5 inches wide, 7.9 inches (200.7 mm) lie between the margins, which leaves about
 * 101.7 mm for the title.
 */
export function drawTitleBlock(sheet: Sheet, choices: PrintSettings): void {
  const { pen, geometry } = sheet;
  const { paperW, paperH, dpi } = geometry;
  const top = Math.round((paperH - titleBlockHeight) * dpi) + Math.round(mm(sheet, 2));
  const [left, right] = [sheetMargin * dpi, (paperW - sheetMargin) * dpi];
  Object.assign(pen, { strokeStyle: ink, lineWidth: Math.max(1, mm(sheet, 0.3)) });
  trace(pen, [
    [left, top],
    [right, top],
  ]);
  pen.stroke();
  const arrowColumn = right - mm(sheet, 34);
  const barColumn = arrowColumn - mm(sheet, 62);
  if (choices.titleblock) writeTitle(sheet, choices, left, top, barColumn - left - mm(sheet, 3));
  if (choices.scalebar) drawScaleBar(sheet, barColumn, top + pt(sheet, 20), mm(sheet, 56));
  if (choices.north) {
    drawNorthArrow(sheet, arrowColumn + mm(sheet, 16), top + mm(sheet, 4.5), mm(sheet, 5.5), choices.decl);
  }
}

function writeTitle(sheet: Sheet, { title, preparedBy, grid }: PrintSettings, x: number, top: number, room: number) {
  const { center, D } = sheet.geometry;
  // Spreading splits by code point, so the cut can't leave half of a surrogate pair at the end.
  const name = [...shownMapTitle(title)].slice(0, longestTitle).join('');
  write(sheet, name, x, top + pt(sheet, 11), { size: 12, isBold: true, room });
  // Asks the same function as the drawing of the grid does, so a UTM choice that can't be drawn on
  // this sheet reads "Grid None" and has no zone.
  const shownGrid = gridOn(sheet.geometry, grid);
  const zone = `${getUtmZone(center.lat, center.lng)}${getUtmBandLetter(center.lat)}`;
  const hasZone = shownGrid === 'utm' || shownGrid === 'mgrs';
  const lines = [
    `Scale 1:${formatNumber(D)}   Datum WGS 84   Grid ${gridNames[shownGrid]}${hasZone ? ` (Zone ${zone})` : ''}`,
    `Center ${formatCoordinateAs(center, settings.coordFormat || 'dd')}`,
    `Projection Web Mercator (capture)   ${formatDate(new Date(), { dateStyle: 'short', timeStyle: 'short' })}`,
    ...(preparedBy ? [`Prepared by ${preparedBy}`] : []),
  ];
  // Baselines fall 23, 32.5, 42 and 51.5 points below the rule. From the rule to the paper's edge
  // are about 62.7 points, so a fifth line would come very close to the edge.
  for (const [index, line] of lines.entries()) {
    write(sheet, line, x, top + pt(sheet, 23 + index * 9.5), { size: 7, isMono: true, color: '#333', room });
  }
}

/** The longest of 1, 2, 2.5 and 5 times a power of ten. */
function roundDown(value: number): number {
  // Written as a negation so that NaN ends here too, before the logarithm.
  if (!(value > 0)) return 1;
  const power = 10 ** Math.floor(Math.log10(value));
  // Steps are tried from the largest down. For 3700 the power is 1000: 5000 is too long, 2500
  // fits. For 1344 none fits, and the power itself, 1000, is the answer.
  return ([5, 2.5, 2].find((step) => step * power <= value) ?? 1) * power;
}

/** `wanted` is the longest that it may be, in pixels. */
export function drawScaleBar(sheet: Sheet, x: number, y: number, wanted: number): void {
  const { pen, geometry } = sheet;
  const isMetric = (settings.distUnit || 'metric') === 'metric';
  const unit = isMetric ? 1000 : 1609.344;
  // Rounded in kilometres or miles, then turned back into metres. At 1:24,000, 56 mm of paper are
  // 1344 m: the bar becomes 1 km and 41.7 mm long, or 0.5 mi and 33.5 mm.
  const ground = roundDown((geometry.mpp * wanted) / unit) * unit;
  // Left unrounded: whole pixels for each quarter would add up to a bar of the wrong length.
  const quarter = ground / geometry.mpp / 4;
  const height = Math.max(2, pt(sheet, 5));
  write(sheet, `SCALE  1:${formatNumber(geometry.D)}`, x, y - pt(sheet, 4), { size: 7, isBold: true });
  Object.assign(pen, { strokeStyle: ink, lineWidth: Math.max(1, pt(sheet, 0.6)) });
  for (const index of [0, 1, 2, 3]) {
    pen.fillStyle = index % 2 ? '#fff' : ink;
    pen.fillRect(x + index * quarter, y, quarter, height);
    pen.strokeRect(x + index * quarter, y, quarter, height);
  }
  // A metric bar shorter than a kilometre counts in metres: 500 m is labelled 0, 125, 250, 375 and
  // 500.
  const [shownUnit, word] = !isMetric ? [unit, 'mi'] : ground >= 1000 ? [1000, 'km'] : [1, 'm'];
  const below = y + height + pt(sheet, 8);
  for (const index of [0, 1, 2, 3, 4]) {
    const value = formatNumber((ground * index) / 4 / shownUnit, { maximumFractionDigits: 2, useGrouping: false });
    write(sheet, value, x + index * quarter, below, { size: 6.5, isMono: true, align: 'center' });
    if (index < 4) continue;
    // The last number is centred on the bar's end, so half its width is added before the unit.
    // Measuring relies on the font that `write` has just set on the pen.
    const end = x + 4 * quarter + pen.measureText(value).width / 2 + pt(sheet, 4);
    write(sheet, word, end, below, { size: 6.5, isMono: true });
  }
}

/** The angle from true to grid north, in degrees. */
function gridConvergence({ center: { lat, lng } }: Pick<SheetGeometry, 'center'>): number {
  // The difference is wrapped, so a middle and a meridian on either side of the date line still
  // give a small angle.
  const offMiddle = wrapLongitude(lng - centralMeridian(getUtmZone(lat, lng)));
  // An approximation for small angles: 2° east of the central meridian at 30° N gives 2 × 0.5 =
  // 1°. South of the equator the sign turns around.
  return offMiddle * Math.sin((lat * Math.PI) / 180);
}

/** True north with its tip at the given place; grid and magnetic north turned by their angles, which stand below. */
function drawNorthArrow(sheet: Sheet, x: number, y: number, size: number, hasDeclination: boolean): void {
  const { pen, geometry } = sheet;
  const { lat, lng } = geometry.center;
  const convergence = gridConvergence(geometry);
  // Null leaves out both the magnetic line and its text below.
  const declination = hasDeclination ? getMagneticDeclination(lat, wrapLongitude(lng)) : null;
  pen.save();
  // From here to the restore, the origin is `size` below the tip, and the outline, lines and texts
  // are all placed from it.
  pen.translate(x, y + size);
  const outline = [
    [0, -1],
    [0.32, 0.55],
    [0, 0.2],
    [-0.32, 0.55],
  ] as const;
  trace(
    pen,
    outline.map(([across, down]) => [across * size, down * size]),
    true,
  );
  pen.fillStyle = ink;
  pen.fill();
  write(sheet, 'N', 0, -size - pt(sheet, 2), { size: 7, isBold: true, align: 'center' });
  drawNorthLine(sheet, size, convergence, { color: '#555', label: 'GN', row: 1, dash: [pt(sheet, 2), pt(sheet, 1.5)] });
  if (declination !== null) drawNorthLine(sheet, size, declination, { color: '#b00', label: 'MN', row: 0, dash: [] });
  const angles = [`G-N ${convergence >= 0 ? '+' : ''}${convergence.toFixed(1)}°`];
  // Put first, so the angles stand in the same order as the labels: magnetic above grid. West is
  // told by the letter, so the number loses its sign.
  if (declination !== null) angles.unshift(`Decl ${declination >= 0 ? 'E' : 'W'} ${Math.abs(declination).toFixed(1)}°`);
  for (const [index, angle] of angles.entries()) {
    const down = 0.55 * size + pt(sheet, 8 + index * 7);
    write(sheet, angle, 0, down, { size: 6, isMono: true, color: '#333', align: 'center' });
  }
  pen.restore();
}

/** These angles are small: the labels stand beside the lines, one below the other, and not on the arrow. */
function drawNorthLine(
  sheet: Sheet,
  size: number,
  angle: number,
  { color, label, row, dash }: { color: string; label: string; row: number; dash: number[] },
): void {
  const { pen } = sheet;
  // Sideways shift for each unit of height. Positive angles lean right, to the east: at 10° the
  // top end lies 0.18 × `size` to the right.
  const slope = Math.tan((angle * Math.PI) / 180);
  pen.save();
  Object.assign(pen, { strokeStyle: color, lineWidth: Math.max(1, pt(sheet, 0.8)) });
  pen.setLineDash(dash);
  trace(pen, [
    [-0.2 * size * slope, 0.2 * size],
    [size * slope, -size],
  ]);
  pen.stroke();
  // Ends the dashes and line width here, so they don't carry over to the next line.
  pen.restore();
  // The label goes on the side to which the line leans, away from the arrow; an angle of zero
  // counts as right.
  const side = angle < 0 ? -1 : 1;
  const height = size - pt(sheet, 2 + row * 6);
  write(sheet, label, height * slope + side * pt(sheet, 3 + row * 2), -height + pt(sheet, 2), {
    size: 5.5,
    color,
    align: side < 0 ? 'right' : 'left',
  });
}
