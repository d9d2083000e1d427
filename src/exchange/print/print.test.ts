/*
 * Checks the arithmetic behind a printed sheet, from its resolution and ground coverage to the
 * spacing and labels of its grid, and then the bytes of the PDF. The expected values are worked
 * out by hand or measured back by a second route. No map or canvas is needed.
 */
import { expect, test } from 'vitest';
import { tileCentre } from './mercator';
import { buildImagesPdf } from './pdf';
import { scaleDenominator } from './print-settings';
import { effectiveDpi, measureSheet, sheetBounds } from './sheet-geometry';
import { formatAngle, formatKilometres, pickGridSpacing } from './sheet-grid';

// At 152 DPI A0 has about 5033 × 7115 pixels, and at 204 Arch D has 4896 × 7344: both just under
// 36 million. Letter stays below that at 300 and keeps it.
test.each([
  ['A0', 33.11, 46.81, 300, false, 278],
  ['A0 on a phone', 33.11, 46.81, 200, true, 152],
  ['Arch D on a phone', 24, 36, 300, true, 204],
  ['Letter', 8.5, 11, 300, true, 300],
])('%s is drawn as finely as the device can', (_, width, height, chosen, isCoarse, dpi) => {
  expect(effectiveDpi(width, height, chosen, isCoarse)).toBe(dpi);
});

test('a letter sheet covers the ground that its scale says', () => {
  const layout = { paper: [8.5, 11], map: [7.9, 9.45], dpi: 200, center: { lat: 46, lng: 8 } } as const;
  // 7.9 inches at 200 DPI are 1580 pixels; at 1:24,000 they cover 7.9 × 0.0254 × 24,000 ≈ 4816 m.
  const sheet = measureSheet(layout, 24_000);
  expect(sheet).toMatchObject({ mapW_px: 1580, mapH_px: 1890, land: false });
  expect([sheet.groundW_m, sheet.groundH_m].map(Math.round)).toEqual([4816, 5761]);
  const { west, east, north } = sheetBounds(sheet);
  expect(((east - west) / 360) * 40_075_017 * Math.cos((46 * Math.PI) / 180)).toBeCloseTo(4816, 0);
  // Pixel 790, 0 is the middle of the top edge.
  expect(tileCentre(sheet.center, sheet.zoom, 1580, 1890, 790, 0).lat).toBeCloseTo(north, 9);
  // One zoom level further out doubles the ground under a pixel, and so the denominator.
  const [near, far] = [14, 13].map((viewZoom) => measureSheet(layout, { viewZoom }).D);
  expect(far / near).toBeCloseTo(2, 3);
});

// Without digits the usual scale is taken; 20 is raised to the limit of 500.
test.each([
  ["1:10'000", 110_000],
  ['', 24_000],
  ['abc', 24_000],
  ['20', 500],
])('a scale typed as "%s" is 1:%i', (custom, scale) => {
  expect(scaleDenominator({ scale: 'custom', custom })).toBe(scale);
});

// 4000 / 500 makes 8 intervals, where 250 would make 16. For 90,000 even the widest spacing is too
// close, and it is used.
test('grid lines are as close as the sheet has room for', () => {
  expect(pickGridSpacing([100, 250, 500, 1000], 4000, 8)).toBe(500);
  expect(pickGridSpacing([100, 250, 500, 1000], 90_000, 8)).toBe(1000);
});

test.each([
  [4_234_500, 500, '4234.5', '34.5'],
  [4_234_250, 250, '4234.25', '34.25'],
  [4_200_000, 1000, '4200', '00'],
  [503_000, 1000, '503', '03'],
])('%i m is labelled as exactly as lines %i m apart need', (metres, spacing, utm, mgrs) => {
  expect([formatKilometres(metres, spacing, false), formatKilometres(metres, spacing, true)]).toEqual([utm, mgrs]);
});

// 7.999999° has to carry over to 8°0', not end as 7°60'.
test.each([
  [45.5, 1800, "45°30'N"],
  [-7.125, 450, "7°7.5'S"],
  [7.999999, 60, "8°0'N"],
  [45 + 30.25 / 60, 15, `45°30'15"N`],
  [0, 60, "0°0'N"],
])('%f° is written with minutes or seconds', (angle, seconds, text) => {
  expect(formatAngle(angle, 'NS', seconds / 3600)).toBe(text);
});

test('a PDF has its pages in the size of the paper, and its table finds every part', async () => {
  const jpeg = new Uint8Array([0xff, 0xd8, 0x0a, 0xff, 0xd9]);
  const page = { jpeg, wPt: 612, hPt: 792, pxW: 1700, pxH: 2200 };
  const bytes = await buildImagesPdf([page, { ...page, wPt: 595.44 }]).arrayBuffer();
  // This decoding gives one character for each byte, so positions in the text are the byte offsets
  // of the table.
  const text = new TextDecoder('latin1').decode(bytes);
  expect(text.match(/MediaBox \[.*?\]/g)).toEqual(['MediaBox [0 0 612 792]', 'MediaBox [0 0 595.44 792]']);
  const offsets = [...text.matchAll(/^(\d{10}) 00000 n/gm)].map(([, offset]) => Number(offset));
  expect(offsets.map((offset) => text.slice(offset).match(/^(\d+) 0 obj/)?.[1])).toEqual(
    offsets.map((_, index) => String(index + 1)),
  );
  expect(text.slice(Number(text.match(/startxref\n(\d+)/)?.[1])).startsWith('xref')).toBe(true);
});
