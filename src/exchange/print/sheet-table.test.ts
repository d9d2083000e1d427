/*
 * Checks how cell texts are wrapped, how rows are spread over pages and what one ICS 204 row says.
 * The fake pen gives every character a width of one, so pixel limits can be counted by hand and no
 * real canvas is needed. The pagination test feeds plain numbered lines through and compares first
 * the layout, then the text.
 */
import { expect, test } from 'vitest';
import { ics204Row } from './ics-204';
import { paginate, type TableLayout, wrapCell } from './sheet-table';

/** Each character is one pixel wide. */
const pen = { measureText: (text: string) => ({ width: text.length }) } as CanvasRenderingContext2D;

test.each([
  ['one two three', 7, 99, ['one two', 'three']],
  ['1. one\n2. two', 99, 99, ['1. one', '2. two']],
  ['one two three', 99, 9, ['one two', 'three']],
  ['incomprehensible', 5, 9, ['incompreh', 'ensible']],
])('"%s" is wrapped at %i characters and %i pixels', (text, length, room, lines) => {
  expect(wrapCell(pen, text, length, room)).toEqual(lines);
});

test('rows go on on further pages, whole where a page can hold them, and lose no line', () => {
  // The first page has 40: A takes 1 × 10 + 5 = 15, and B's 55 no longer fits. Later pages hold
  // floor((65 − 5) / 10) = 6 lines, so the 14 lines of C become 6, 6 and 2.
  const layout: TableLayout = { lineHeight: 10, gap: 5, heights: { first: 40, next: 65 }, nameCell: 0 };
  const lines = (count: number) => Array.from({ length: count }, (_, index) => `line ${index}`);
  const pages = paginate(
    [
      [['A'], lines(1)],
      [['B'], lines(5)],
      [['C'], lines(14)],
      [['D'], lines(1)],
    ],
    layout,
  );
  expect(pages.map((rows) => rows.map(([[name], text]) => `${name} ${text.length}`))).toEqual([
    ['A 1'],
    ['B 5'],
    ['C 6'],
    ['C 6'],
    ['C 2', 'D 1'],
  ]);
  // C's single name line is used up by its first part, so the next part repeats it with the mark.
  expect(pages[3][0][0]).toEqual(['C', '(continued)']);
  expect(pages.slice(2).flatMap(([[, text]]) => text)).toEqual(lines(14));
});

const assignment = { id: 1, type: 'assignment-area', name: 'North', createdAt: 1, updatedAt: 1, visible: true };

test('a row of the ICS 204 has what the team needs, and dashes for what is missing', () => {
  const sar = { Status: 'Assigned', AssignedTo: 'K9', Freq2: '155.16' };
  const clues = [
    { ...assignment, name: 'Glove' },
    { ...assignment, name: '' },
  ];
  const row = ics204Row({ ...assignment, desc: 'Sweep the creek', sar }, 2, clues);
  expect(row.join('|')).toBe(
    '2|North|K9|—|—|—|Assigned to K9, not acknowledged yet|155.16|—|Sweep the creek. Clues: Glove, Clue',
  );
  expect(ics204Row({ ...assignment, sar: { Status: 'Draft' } }, 1, []).slice(6)).toEqual(['Draft', '—', '—', '—']);
});
