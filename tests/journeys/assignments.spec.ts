/*
 * Loads a saved search from a file and prints one of its periods in two forms, then reads the
 * names and page counts of the downloaded PDFs. The search is built so that each assignment shows
 * another case: a short one, one with long instructions, and one without an area.
 */
import { readFile } from 'node:fs/promises';
import { expect, type Page, test } from '@playwright/test';
import { openApp } from './steps';

const corners = [
  { lat: 39, lng: -98 },
  { lat: 39.01, lng: -98 },
  { lat: 39.01, lng: -98.01 },
];
/**
 * All belong to period p1, which ties them to the period that is printed.
 */
const assignment = (id: string, latlngs: unknown[], desc = '') => ({
  ...{ id, name: id, desc, latlngs, type: 'assignment-area', createdAt: 1, updatedAt: 1 },
  sar: { OpPeriod: 'p1', Status: 'Draft' },
});
const search = {
  name: 'Search',
  savedAt: 1,
  data: {
    objects: [
      assignment('Alpha', corners),
      assignment('Bravo', corners, 'Search both banks of the creek.\n'.repeat(30)),
      { ...assignment('Undrawn', []), latlng: corners[0] },
    ],
    folders: [],
    opperiods: [{ id: 'p1', name: 'Day 1 / North', visible: true }],
  },
};

async function printPeriod(page: Page, choice: string): Promise<{ name: string; pages: number }> {
  await page.getByTitle('Print every assignment in this period').click();
  // Waiting starts before the click, so a quick download isn't missed.
  const download = page.waitForEvent('download');
  await page.getByRole('button', { name: choice }).click();
  const file = await download;
  // Latin-1 turns each byte into one character, so binary parts of the PDF can't upset the search
  // for its page count.
  const pdf = await readFile(await file.path(), 'latin1');
  return { name: file.suggestedFilename(), pages: Number(pdf.match(/\/Count (\d+)/)?.[1]) };
}

test('a search period is printed without a network: a sheet for each team, and a list of them all', async ({
  page,
}) => {
  await openApp(page);
  const file = { name: 'search.quarl', mimeType: 'application/json', buffer: Buffer.from(JSON.stringify(search)) };
  // Importing only adds the search to the saved maps; the steps after it load it.
  await page.locator('#importFile').setInputFiles(file);
  await page.locator('#btnMenu').click();
  await page.locator('#drawer').getByRole('button', { name: 'Saved Maps' }).click();
  await page.getByRole('button', { name: 'Load: Search' }).click();
  await page.locator('.q-dlg').getByRole('button', { name: 'Load' }).click();
  await expect(page.locator('#savedMapsPanel')).toBeHidden();
  await page.locator('#btnObjects').click();

  // Long instructions take a page more. On a busy machine, the sheet doesn't wait for its tiles to fail.
  const note = page
    .locator('#qStatusBanner', { hasText: /Undrawn\..*(the basemap printed blank|may be missing or coarse)/s })
    .waitFor();
  const sheets = await printPeriod(page, 'Assignment packet');
  // One page for Alpha and two for Bravo; Undrawn gets none and is named in the banner. The space,
  // slash and space in "Day 1 / North" become a single underscore in the file name.
  expect(sheets).toMatchObject({ name: expect.stringMatching(/^period_Day_1_North_[\d-]+\.pdf$/), pages: 3 });
  // The wait began before the printing, so it also catches a banner that shows while the sheets
  // are made.
  await note;
  const list = await printPeriod(page, 'ICS 204');
  expect(list).toMatchObject({ name: expect.stringMatching(/^ICS204_Day_1_North_[\d-]+\.pdf$/), pages: 1 });
});
