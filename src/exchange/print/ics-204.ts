/** The ICS 204 form: all assignments of a search period in one table. */

import { formatDate } from '../../core/i18n/locale-formatting';
import { translateText } from '../../core/i18n/translation';
import { assignmentStatusLine } from '../../objects/store/assignments';
import type { AssignmentPrintContext } from '../../objects/store/item-hooks';
import type { MapObject } from '../../objects/store/map-object';
import { showToast } from '../../ui/toasts';
import { buildImagesPdf, type PdfPage } from './pdf';
import { runPrintJob, saveSheet, sheetFileName } from './print-job';
import { createPage, encodePage } from './raster';
import { ink, trace } from './sheet-drawing';
import { paginate, rowHeight, type TableLayout, type TableRow, wrapCell } from './sheet-table';

/**
 * The same shape as `page` below: 1650 / 11 and 1275 / 8.5 both give 150 pixels to the inch.
 * Change the two together.
 */
const paper = { width: 11, height: 8.5 }; // inches
/** In pixels, as all that follows. */
const page = { width: 1650, height: 1275, margin: 60 };
const tableWidth = page.width - 2 * page.margin;
const textSize = 19;
const padding = 6;
const headerHeight = 37;
const tableTop = page.margin + 90;
const footer = page.height - page.margin - 25;
/**
 * The table ends at 150 + 37 + 978 = 1165 at the latest, which leaves 25 pixels above the footer
 * at 1190.
 */
const bodyHeight = 978;
/**
 * First and later pages hold equally much, since the heading is drawn again on each. The gap is
 * the padding above and below the text of a row, and `nameCell` is the index of the Assignment
 * column.
 */
const table: TableLayout = {
  lineHeight: 25,
  gap: 2 * padding,
  heights: { first: bodyHeight, next: bodyHeight },
  nameCell: 1,
};

const jpegQuality = 0.92;

/** With their share of the table's width. */
const columns = [
  ['#', 0.03],
  ['Assignment', 0.13],
  ['Assigned to', 0.1],
  ['Resource', 0.08],
  ['Size', 0.04],
  ['Priority', 0.07],
  ['Status', 0.13],
  ['Radio', 0.1],
  ['Transport', 0.08],
  ['Work assignment and instructions', 0.24],
] as const;

const font = (size: number, weight = 400): string => `${weight} ${size}px system-ui, sans-serif`;

/** True when the user has got the list. */
export async function printIcs204(
  items: MapObject[],
  period: string,
  cluesFor: AssignmentPrintContext['cluesFor'],
): Promise<boolean> {
  // Without items no print job begins, and the user learns why nothing happens.
  if (items.length === 0) {
    showToast(translateText('No assignments in this search period yet.'), { type: 'warn', duration: 3000 });
    return false;
  }
  const rows = items.map((item, index) => ics204Row(item, index + 1, cluesFor(item)));
  // A job that ends without a result counts as a list that the user hasn't got.
  return (await runPrintJob(() => exportList(rows, period))) ?? false;
}

async function exportList(rows: string[][], period: string): Promise<boolean> {
  // All rows are shared out before the first page is drawn, since each footer names the total
  // number of pages.
  const pagesOfRows = paginate(wrapRows(rows), table);
  const pages: PdfPage[] = [];
  for (const [index, shown] of pagesOfRows.entries()) {
    const pen = createPage(page.width, page.height);
    // Every y below is thus the top of a line of text, not its baseline.
    pen.textBaseline = 'top';
    drawHeading(pen, period, rows.length);
    drawTable(pen, shown);
    drawFooter(pen, `Page ${index + 1} of ${pagesOfRows.length}`);
    pages.push(await encodePage(pen.canvas, paper, jpegQuality));
  }
  const fileName = sheetFileName(`ICS204_${period || 'period'}`);
  // No success is announced when the sheet was not saved.
  if (!(await saveSheet(buildImagesPdf(pages), fileName, translateText('Save or share the ICS 204')))) return false;
  showToast(translateText('ICS 204 exported'), 3000);
  return true;
}

/** What the columns say of an assignment. */
export function ics204Row(item: MapObject, position: number, clues: readonly MapObject[]): string[] {
  const sar = item.sar ?? {};
  const clueNames = clues.map(({ name }) => name || 'Clue').join(', ');
  const notes = (item.desc ?? '').trim();
  // Notes without a closing mark get a full stop before the clues: "Search the creek" and a clue
  // "Boot" give "Search the creek. Clues: Boot", but after "Search the creek!" only a space
  // follows. If one part is empty, the other stands alone.
  const instructions = [notes, clueNames && `Clues: ${clueNames}`].filter(Boolean);
  return [
    position,
    item.name,
    sar.AssignedTo,
    sar.Resource,
    sar.TeamSize,
    sar.Priority,
    assignmentStatusLine(sar) || sar.Status,
    [sar.Freq1, sar.Freq2].filter(Boolean).join(' / '),
    sar.Transport,
    instructions.join(/[.!?…]$/.test(notes) ? ' ' : '. '),
  ].map((value) => String(value ?? '').trim() || '—');
}

/**
 * The one-pixel page serves only to measure text. Its font must be the one in which `drawTable`
 * writes the rows, or the line breaks won't fit the cells.
 */
function wrapRows(rows: string[][]): TableRow[] {
  const pen = createPage(1, 1);
  pen.font = font(textSize);
  return rows.map((row) =>
    row.map((value, index) => {
      // A character is reckoned at 0.52 of the text size, 9.88 pixels. The last column has 0.24 *
      // 1530 - 12 = 355.2 pixels of room, so 35 characters; "#" has 33.9, which would give 3 and
      // is raised to 4.
      const room = columns[index][1] * tableWidth - 2 * padding;
      return wrapCell(pen, value, Math.max(4, Math.floor(room / (textSize * 0.52))), room);
    }),
  );
}

function drawHeading(pen: CanvasRenderingContext2D, period: string, count: number): void {
  pen.fillStyle = ink;
  pen.font = font(34, 700);
  pen.fillText('ICS 204 · Assignment List', page.margin, page.margin);
  pen.font = font(20);
  const printedAt = formatDate(new Date(), { dateStyle: 'medium', timeStyle: 'short' });
  const facts = [`Search period: ${period || '—'}`, `Assignments: ${count}`, `Printed: ${printedAt}`];
  // The last argument squeezes a long line into the table's width instead of letting it run off
  // the page.
  pen.fillText(facts.join(' '.repeat(5)), page.margin, page.margin + 46, tableWidth);
}

function drawTable(pen: CanvasRenderingContext2D, rows: TableRow[]): void {
  // Left edges, each the margin plus the shares of the columns before it: 60 for the first, 60 +
  // 0.03 * 1530 = 105.9 for the second.
  const starts = columns.map((_, index) =>
    columns.slice(0, index).reduce((x, [, share]) => x + share * tableWidth, page.margin),
  );
  pen.fillStyle = '#e8e8e8';
  pen.fillRect(page.margin, tableTop, tableWidth, headerHeight);
  pen.fillStyle = ink;
  pen.font = font(textSize, 700);
  for (const [index, [title, share]] of columns.entries()) {
    pen.fillText(title, starts[index] + padding, tableTop + padding, share * tableWidth - 2 * padding);
  }
  pen.font = font(textSize);
  pen.strokeStyle = '#999';
  let y = tableTop + headerHeight;
  for (const row of rows) {
    for (const [index, lines] of row.entries()) {
      for (const [line, text] of lines.entries()) {
        pen.fillText(text, starts[index] + padding, y + padding + line * table.lineHeight);
      }
    }
    y += rowHeight(row, table);
    drawRule(pen, [page.margin, y], [page.margin + tableWidth, y]);
  }
  // Frame and column rules come after the rows, because only now is `y` the bottom of the last
  // one.
  pen.strokeRect(page.margin, tableTop, tableWidth, y - tableTop);
  for (const x of starts.slice(1)) drawRule(pen, [x, tableTop], [x, y]);
}

function drawRule(pen: CanvasRenderingContext2D, ...ends: [x: number, y: number][]): void {
  trace(pen, ends);
  pen.stroke();
}

function drawFooter(pen: CanvasRenderingContext2D, pageNumber: string): void {
  const blank = '_'.repeat(22);
  pen.font = font(textSize);
  pen.fillText([`Prepared by: ${blank}`, `Approved by: ${blank}`].join(' '.repeat(5)), page.margin, footer);
  // This alignment stays set on the pen, so the footer has to be the last text of a page.
  pen.textAlign = 'right';
  pen.fillText(pageNumber, page.margin + tableWidth, footer);
}
