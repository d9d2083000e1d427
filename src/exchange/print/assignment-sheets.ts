/** Sheets for the teams of a search: each assignment with its map, and all that is said of it. */

import { wrapLongitude } from '../../core/geo/utm';
import { formatDate, formatNumber } from '../../core/i18n/locale-formatting';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { mapCredits } from '../../map/readouts/map-credits';
import { assignmentSummaryRows } from '../../objects/store/assignments';
import type { AssignmentPrintContext } from '../../objects/store/item-hooks';
import type { MapObject } from '../../objects/store/map-object';
import { choosePrintScale, objectBounds, type PrintBounds } from '../../objects/store/print-support';
import { showToast, showToastWhile } from '../../ui/toasts';
import { renderMapImage } from './map-image';
import { drawInsideMap, type MapGaps, placeMapImage } from './map-on-page';
import { buildImagesPdf, type PdfPage } from './pdf';
import { runPrintJob, saveSheet, sheetFileName, tellOfGaps } from './print-job';
import { printSettings } from './print-settings';
import { createPage, encodePage } from './raster';
import { drawCredits } from './sheet-credits';
import { ink, loadSheetFont, mm, place, pt, type Sheet, sheetFont, trace, write } from './sheet-drawing';
import { drawScaleBar } from './sheet-furniture';
import { measureSheet, pointsToPixels, type SheetGeometry } from './sheet-geometry';
import { drawEdgeTicks, drawGrid } from './sheet-grid';
import { colorOf, drawSheetItems, shownNames } from './sheet-items';
import { paginate, rowHeight, type TableLayout, type TableRow, wrapCell } from './sheet-table';

const dpi = 200;
/** In pixels, as all that follows. */
const inches = (length: number): number => Math.round(length * dpi);
const points = (length: number): number => pointsToPixels(length, dpi);

const paper = { width: 8.5, height: 11 }; // inches
const mapSize = { width: 7.5, height: 5.4 }; // inches
/**
 * In pixels x 100, y 180, width 1500 and height 1080. The half inch left of the map remains on the
 * right as well: 0.5 + 7.5 + 0.5 = 8.5.
 */
const area = { x: inches(0.5), y: inches(0.9), w: inches(mapSize.width), h: inches(mapSize.height) };
const scaleBarLength = inches(2.5);
const valueColumn = inches(1.9);
/**
 * Baselines of the first row. Below the map there must be room for the scale bar and the credits;
 * later pages have just the heading above.
 */
const firstRow = { belowMap: area.y + area.h + points(46), onNextPage: inches(1.1) };
const bottom = inches(paper.height - 0.5);

/** In characters: the second fills the paper, where that saves a page. */
const lineLengths = [70, 90] as const;
/** Rows are placed by the baseline of their first line, and after the last one there is no gap. */
const tableEnd = bottom + points(9 + 4);
/**
 * Heights run from the first baseline to the end of the table, so they must follow `firstRow` when
 * that changes. The first page has less room, as the map takes its upper half.
 */
const table: TableLayout = {
  lineHeight: points(12),
  gap: points(4),
  heights: { first: tableEnd - firstRow.belowMap, next: tableEnd - firstRow.onNextPage },
  nameCell: 0,
};
const labelStyle = { size: 8.5, isBold: true, color: '#555' };
const valueStyle = { size: 9.5 };

const jpegQuality = 0.9;

/** True when the user has got the sheets. */
export async function printAssignments(items: MapObject[], context: AssignmentPrintContext): Promise<boolean> {
  // Without bounds there is no center or scale for a sheet. Such items are left out here, and
  // named to the user once the others are saved.
  const drawn = items.filter((item) => objectBounds(item));
  if (drawn.length === 0) {
    showToast(translateText('No assignment with a drawn line or area to print.'), { type: 'warn', duration: 3500 });
    return false;
  }
  const message = translatePlural('Printing assignment…', 'Printing {n} assignments…', drawn.length);
  const undrawn = items.filter((item) => !drawn.includes(item));
  // The job can end without a result, which counts as not saved.
  const isSaved = await runPrintJob(() => showToastWhile(message, () => exportAssignments(drawn, undrawn, context)));
  return isSaved ?? false;
}

async function exportAssignments(
  items: MapObject[],
  undrawn: MapObject[],
  context: AssignmentPrintContext,
): Promise<boolean> {
  const pages: PdfPage[] = [];
  const gaps: MapGaps[] = [];
  // One after the other: the pages keep the order of the items, and those of one assignment are
  // encoded before the next map is rendered.
  for (const item of items) {
    const sheet = await renderAssignmentSheet(item, context.periodName(item), context.cluesFor(item));
    pages.push(...sheet.pages);
    gaps.push(sheet.gaps);
  }
  const title = context.title || (items.length === 1 ? `assignment_${items[0].name}` : 'assignments');
  const pdf = buildImagesPdf(pages);
  // When the file wasn't saved, nothing is said of success or of gaps.
  if (!(await saveSheet(pdf, sheetFileName(title), translateText('Save or share assignments')))) return false;
  // Counts assignments and not pages of paper: one whose text runs on to a second page is still
  // one sheet.
  const message = translatePlural(
    '{pages} assignment sheet exported',
    '{pages} assignment sheets exported',
    items.length,
    { pages: items.length },
  );
  showToast(message, 3500);
  const names = undrawn.map(({ name }) => name).join(', ');
  // With no names the second argument is an empty string, not a sentence without names.
  tellOfGaps(gaps, names && translateText('Not printed, as no line or area is drawn: {names}.', { names }));
  return true;
}

function assignmentGeometry(item: MapObject): SheetGeometry {
  // The cast holds because `printAssignments` passes on only items that have bounds.
  const bounds = objectBounds(item) as PrintBounds;
  // The middle can lie beyond 180 degrees where bounds cross the date line: 178 to 186 gives 182,
  // which is the longitude -178.
  const center = { lat: (bounds.south + bounds.north) / 2, lng: wrapLongitude((bounds.west + bounds.east) / 2) };
  const layout = {
    paper: [paper.width, paper.height],
    map: [mapSize.width, mapSize.height],
    dpi,
    center,
  } as const;
  return measureSheet(layout, choosePrintScale(bounds, mapSize.width, mapSize.height));
}

/** One page, and more of them for long texts. */
async function renderAssignmentSheet(
  item: MapObject,
  periodName: string,
  clues: MapObject[],
): Promise<{ pages: PdfPage[]; gaps: MapGaps }> {
  const geometry = assignmentGeometry(item);
  const details = assignmentSummaryRows(item, periodName, clues);
  const credits = mapCredits().names.join(' · ');
  // Must come before anything is measured or written: with another font the lines would be wrapped
  // to the wrong widths. It gets the texts so that their characters are there.
  await loadSheetFont([...details.flat(), credits, ...shownNames()]);
  const image = await renderMapImage(geometry, area.w, area.h, { isWrittenOn: true });
  const pen = createPage(inches(paper.width), inches(paper.height));
  const sheet = placeMapImage(pen, image, geometry, area);
  drawMap(sheet, item);
  // What is left to the right of the scale bar, less a gap of 30 points.
  const besideScaleBar = { top: area.y + area.h, width: area.w - scaleBarLength - points(30), height: points(33) };
  drawCredits(sheet, credits, besideScaleBar);

  // Wraps and paginates the same details twice, with up to 70 and up to 90 characters a line. The
  // shorter lines win unless the longer ones need fewer pages: at 2 pages against 2 it stays with
  // 70.
  const [usual, dense] = lineLengths.map((length) => paginate(wrapDetails(pen, details, length), table));
  const pagesOfRows = dense.length < usual.length ? dense : usual;
  const printedAt = formatDate(new Date(), { dateStyle: 'medium', timeStyle: 'short' });
  const subtitle = [periodName, `1:${formatNumber(geometry.D)}`, printedAt].filter(Boolean).join('  ·  ');
  const pages: PdfPage[] = [];
  for (const [index, rows] of pagesOfRows.entries()) {
    // The first page goes on with the canvas that has the map. Later ones get a canvas of their
    // own, but share the rest of the sheet, such as its measures.
    const page = index === 0 ? sheet : { ...sheet, pen: createPage(inches(paper.width), inches(paper.height)) };
    const pageNumber = pagesOfRows.length > 1 ? `Page ${index + 1} of ${pagesOfRows.length}` : '';
    drawHeading(page, `Assignment ${item.name}`.trim(), subtitle, pageNumber);
    drawDetails(page, rows, index === 0 ? firstRow.belowMap : firstRow.onNextPage);
    pages.push(await encodePage(page.pen.canvas, paper, jpegQuality));
  }
  return { pages, gaps: image };
}

/**
 * The page number is placed at the right first, and the subtitle gets the width that is left, less
 * three spaces, so the two don't run into each other. On a single page the number is empty.
 */
function drawHeading(sheet: Sheet, title: string, subtitle: string, pageNumber: string): void {
  const right = area.x + area.w;
  write(sheet, title, area.x, inches(0.55), { size: 16, isBold: true, room: area.w });
  write(sheet, pageNumber, right, inches(0.75), { size: 9, color: '#444', align: 'right' });
  const room = area.w - sheet.pen.measureText(`${pageNumber}   `).width;
  write(sheet, subtitle, area.x, inches(0.75), { size: 9, color: '#444', room });
}

function drawMap(sheet: Sheet, item: MapObject): void {
  const { pen } = sheet;
  const { grid, gridColor, ticks } = printSettings();
  drawInsideMap(sheet, () => {
    drawGrid(sheet, grid, gridColor);
    drawOutline(sheet, item); // below the names
    drawSheetItems(sheet);
  });
  // The frame comes after the map, so that lines running to the edge don't cover it. At 200 dpi it
  // is 2 pixels wide.
  Object.assign(pen, { strokeStyle: ink, lineWidth: dpi / 100 });
  pen.strokeRect(area.x, area.y, area.w, area.h);
  if (ticks) drawEdgeTicks(sheet, grid, 0);
  drawScaleBar(sheet, area.x, area.y + area.h + points(16), scaleBarLength);
}

function drawOutline(sheet: Sheet, item: MapObject): void {
  const { pen } = sheet;
  // A corner without finite coordinates would have no place on the page, so it is passed over and
  // its neighbors are joined.
  const corners = (item.latlngs ?? []).filter(({ lat, lng }) => Number.isFinite(lat) && Number.isFinite(lng));
  trace(
    pen,
    corners.map((corner) => place(sheet, corner)),
    item.type === 'assignment-area',
  );
  pen.lineJoin = 'round';
  // The same path is stroked twice. The color, 0.7 mm wide, leaves 0.25 mm of the black below it
  // on either side, which sets the line off from any map.
  for (const [strokeStyle, width] of [
    ['#000', 1.2],
    [colorOf(item), 0.7],
  ] as const) {
    Object.assign(pen, { strokeStyle, lineWidth: mm(sheet, width) });
    pen.stroke();
  }
}

/**
 * Text is measured with the font the pen has at the time, so each cell needs its own font set
 * before it is wrapped. Labels end 6 points before the values begin.
 */
function wrapDetails(
  pen: CanvasRenderingContext2D,
  details: [label: string, value: string][],
  length: number,
): TableRow[] {
  return details.map(([label, value]) => {
    pen.font = sheetFont(labelStyle.size, dpi, labelStyle);
    const labelLines = wrapCell(pen, label, length, valueColumn - points(6));
    pen.font = sheetFont(valueStyle.size, dpi);
    return [labelLines, wrapCell(pen, value, length, area.w - valueColumn)];
  });
}

function drawDetails(sheet: Sheet, rows: TableRow[], top: number): void {
  const { pen } = sheet;
  let y = top;
  for (const row of rows) {
    const [label, value] = row;
    for (const [index, line] of label.entries()) write(sheet, line, area.x, y + index * table.lineHeight, labelStyle);
    for (const [index, line] of value.entries()) {
      write(sheet, line, area.x + valueColumn, y + index * table.lineHeight, valueStyle);
    }
    // `y` is now the baseline of the next row. The rule goes 9 points above it, between the two
    // rows.
    y += rowHeight(row, table);
    pen.fillStyle = '#ddd';
    pen.fillRect(area.x, Math.round(y - pt(sheet, 9)), area.w, 1);
  }
}
