/** Tables on printed pages. Whatever a cell says is printed: long texts get more lines, and long tables more pages. */
import { wrapWords } from '../../objects/store/print-support';

/** The lines of each cell. */
export type TableRow = string[][];

export type TableLayout = {
  lineHeight: number;
  /** Between two rows. */
  gap: number;
  /** What the first page and the ones after it have for rows. */
  heights: { first: number; next: number };
  /** The cell that tells of a row which goes on from the page before. */
  nameCell: number;
};

/** Lines of at most `length` characters that are no wider than `room` in the pen's font. */
export const wrapCell = (pen: CanvasRenderingContext2D, text: string, length: number, room: number): string[] =>
  text.split(/\r?\n/).flatMap((paragraph) => wrapWords(paragraph, length).flatMap((line) => fitLine(pen, line, room)));

function fitLine(pen: CanvasRenderingContext2D, line: string, room: number): string[] {
  if (pen.measureText(line).width <= room) return [line];
  const letters = [...line];
  let end = letters.length;
  while (end > 1 && pen.measureText(letters.slice(0, end).join('')).width > room) end--;
  const space = letters.lastIndexOf(' ', end);
  if (space > 0) end = space;
  if (end === letters.length) return [line];
  return [letters.slice(0, end).join(''), ...fitLine(pen, letters.slice(end).join('').trimStart(), room)];
}

export const rowHeight = (row: TableRow, { lineHeight, gap }: TableLayout): number =>
  Math.max(...row.map((lines) => lines.length)) * lineHeight + gap;

/** The rows of each page. A row stays whole if a page can hold it. */
export function paginate(rows: readonly TableRow[], layout: TableLayout): TableRow[][] {
  const pages: TableRow[][] = [[]];
  let left = layout.heights.first;
  for (const row of rows.flatMap((whole) => splitRow(whole, layout))) {
    const height = rowHeight(row, layout);
    if (height > left) {
      pages.push([]);
      left = layout.heights.next;
    }
    pages[pages.length - 1].push(row);
    left -= height;
  }
  return pages;
}

function splitRow(row: TableRow, { lineHeight, gap, heights, nameCell }: TableLayout): TableRow[] {
  const most = Math.floor((heights.next - gap) / lineHeight);
  const parts = Math.ceil(Math.max(...row.map((lines) => lines.length)) / most);
  return Array.from({ length: parts }, (_, part) =>
    row.map((lines, cell) => {
      const shown = lines.slice(part * most, (part + 1) * most);
      const isNameless = part > 0 && cell === nameCell && shown.length === 0;
      return isNameless ? [...lines.slice(0, most - 1), '(continued)'] : shown;
    }),
  );
}
