/** Writes who made the map on a sheet: paper carries this with it. */
import { pt, type Sheet, sheetFont, write } from './sheet-drawing';
import { wrapCell } from './sheet-table';

const style = { size: 5, color: '#444', align: 'right' } as const;
const lineHeight = 6; // points

/** At the right end of what is below the map, in a place of this size. */
export function drawCredits(
  sheet: Sheet,
  credits: string,
  place: { top: number; width: number; height: number },
): void {
  const { pen, area, geometry } = sheet;
  const { top, width, height } = place;
  pen.font = sheetFont(style.size, geometry.dpi);
  const lines = wrapCell(pen, credits, credits.length, width);
  const last = Math.floor(height / pt(sheet, lineHeight)) - 1;
  // What is too much for the place is cut off at the end of the last line.
  const shown = [...lines.slice(0, last), lines.slice(last).join(' ')];
  for (const [index, line] of shown.entries()) {
    write(sheet, line, area.x + area.w, top + pt(sheet, (index + 1) * lineHeight), { ...style, room: width });
  }
}
