/*
 * Takes a map to paper: the print panel opens from the menu, an outline on the map shows what the
 * sheet covers, and the export gives a PDF. The outline lives in map layers that exist while the
 * panel is open. Further journeys repeat this on other screens, where the outline must stay clear
 * of the panel.
 */
import { readFile } from 'node:fs/promises';
import { expect, test } from '@playwright/test';
import { addMarker, chooseTool, openApp } from './steps';

test.use({ viewport: { width: 390, height: 844 }, hasTouch: true });

test('a sheet of paper is framed on the map and becomes a PDF of its size', async ({ page }) => {
  await openApp(page);
  await addMarker(page, 'Camp');
  const panel = page.locator('#printPanel');
  const open = async (title: string) => {
    await page.locator('#btnMenu').click();
    await page.locator('#mapTitle').fill(title);
    await page.locator('#drawer').getByRole('button', { name: 'Print to PDF' }).click();
    await expect(panel.getByLabel('Map title')).toHaveValue(title);
  };
  await chooseTool(page, 'Line');
  await open('Day 1');
  await expect(page.locator('#drawingStatus')).toBeHidden(); // a tap beside the panel would go on with the line
  await panel.getByRole('button', { name: 'Close' }).click();
  // A second title shows that the panel takes it from the menu each time it opens.
  await open('Day 2');
  await expect(panel.locator('#pr_readout')).toContainText('1:24,000');
  await expect
    .poll(() => page.evaluate(`globalThis._quarlMap.queryRenderedFeatures({ layers: ['print-cover-line'] }).length`))
    .toBeGreaterThan(0);

  await panel.getByRole('heading', { name: 'Print / Export' }).click();
  await panel.getByLabel('Paper size').selectOption({ label: 'A4 210×297mm' });
  await panel.getByRole('button', { name: 'Landscape' }).click();
  await panel.getByLabel('Map scale').selectOption('custom');
  // At this scale the 297 mm of the sheet would span 594,000 km, far more than the way round the
  // Earth. At 1:15,000 they span 4,455 m.
  await panel.getByLabel('Custom 1:').fill('2000000000');
  await panel.getByRole('button', { name: 'Export PDF' }).click();
  await expect(page.getByRole('alert')).toHaveText(/Scale is out of range for this area/);

  await panel.getByLabel('Custom 1:').fill('15000');
  await panel.getByLabel('Map title').fill('North side / day 2');
  const download = page.waitForEvent('download');
  await panel.getByRole('button', { name: 'Export PDF' }).click();
  const file = await download;
  // The slash and its spaces become a single underscore, and the colon of the scale a hyphen.
  expect(file.suggestedFilename()).toMatch(/^North_side_day_2_1-15000_\d{4}-\d\d-\d\d\.pdf$/);
  // latin1 turns each byte into one character, so the binary file can be searched as text.
  const pdf = await readFile(await file.path(), 'latin1');
  // In points of 1/72 inch: 11.69 × 72 = 841.68 and 8.27 × 72 = 595.44, the wide side first for
  // landscape.
  expect(pdf).toContain('/MediaBox [0 0 841.68 595.44]');
  await panel.getByRole('button', { name: 'Close' }).click();
  expect(await page.evaluate(`globalThis._quarlMap.getLayer('print-cover-line') === undefined`)).toBe(true);
});

for (const [device, viewport] of [
  ['a phone below the bars of its browser', { width: 390, height: 664 }],
  ['an upright tablet', { width: 768, height: 1024 }],
] as const) {
  test.describe(`on ${device}`, () => {
    test.use({ viewport });

    test('the folded panel hides nothing of the outline, and exports it', async ({ page }) => {
      await openApp(page);
      await page.locator('#btnMenu').click();
      await page.locator('#drawer').getByRole('button', { name: 'Print to PDF' }).click();
      // Its width in pixels, once the map rests
      const width = `(async () => {
        const bounds = await _quarlMap.getSource('print-cover')?.getBounds();
        if (!bounds || _quarlMap.isMoving()) return 0;
        const corners = [bounds.getSouthWest(), bounds.getNorthEast()].map((corner) => _quarlMap.project(corner));
        const isFree = corners.every(({ x, y }) => document.elementFromPoint(x, y)?.matches('canvas'));
        return isFree ? corners[1].x - corners[0].x : 0;
      })()`;
      // The width counts as 0 while the outline is missing, the map moves, or something other than
      // the canvas lies over the south-west or north-east corner.
      await expect.poll(() => page.evaluate(width)).toBeGreaterThan(180);
      const download = page.waitForEvent('download');
      await page.locator('#printPanel').getByRole('button', { name: 'Export PDF' }).click();
      expect((await download).suggestedFilename()).toMatch(/\.pdf$/);
    });
  });
}

test.describe('at the desk', () => {
  // Overrides the touch setting at the top of the file.
  test.use({ viewport: { width: 1440, height: 900 }, hasTouch: false });

  test('the map shows a sheet as large as it can without the menu that was beside it', async ({ page }) => {
    await openApp(page);
    await page.evaluate('_quarlMap.jumpTo({ zoom: 14 })');
    // Gives 0 during a movement, so that a zoom merely passed on the way is not accepted.
    const restingZoom = () => page.evaluate('_quarlMap.isMoving() ? 0 : _quarlMap.getZoom()');
    // From the second time on, the panel opens while the menu closes.
    for (const _ of ['first', 'second']) {
      await page.locator('#dskRail').getByText('Menu').click();
      await page.locator('#drawer').getByRole('button', { name: 'Print to PDF' }).click();
      // With 0 digits the difference must be below 0.5, so 12.2 passes and the starting zoom of 14
      // does not.
      await expect.poll(restingZoom).toBeCloseTo(12.6, 0);
      await page.locator('#printPanel').getByRole('button', { name: 'Close' }).click();
    }
  });
});
