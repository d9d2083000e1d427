/*
 * Checks the layout and the input of a wide window, where a rail and a toolbar stand beside the
 * map. The tests measure the map's edges as panels dock, draw with keys and mouse, search for a
 * coordinate, and shrink the window to the phone's layout and back. Each begins with
 * openWorkspace, which waits for the map and the toolbar, because keys and clicks sent earlier
 * could be lost. The pixel values hold for the window of 1440 by 900 set below.
 */
import { expect, type Page, test } from '@playwright/test';
import { saveItem, waitForMap } from './steps';

test.use({ viewport: { width: 1440, height: 900 } });

async function openWorkspace(page: Page): Promise<void> {
  await page.goto('/');
  await waitForMap(page);
  await expect(page.locator('[data-tb=marker]')).toBeVisible();
}
const mapEdges = (page: Page) =>
  page.locator('#map3d').evaluate((map) => {
    const { left, right } = map.getBoundingClientRect();
    return [left, right];
  });

test('a wide window opens as a workspace, and its panels dock beside the map, one at a time', async ({ page }) => {
  // Runs before the page's own scripts and notes in each frame whether the phone's bottom bar is
  // displayed. A bar that flashes up while loading is caught in this way, though it would be gone
  // by the time of a normal check.
  await page.addInitScript(() => {
    const seen: string[] = [];
    Object.assign(globalThis, { layoutsSeen: seen });
    const look = () => {
      const bar = document.getElementById('bottomNav');
      if (bar) seen.push(getComputedStyle(bar).display);
      requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });
  await openWorkspace(page);
  // Exactly one value is expected: a bar that was ever visible adds a second, and a bar that was
  // never found leaves the list empty.
  expect(await page.evaluate('[...new Set(layoutsSeen)]')).toEqual(['none']);
  // 96 pixels stay free on either side, as 1440 − 1344 = 96. An open panel takes 380 more on the
  // left, so the map then starts at 476.
  expect(await mapEdges(page)).toEqual([96, 1344]);

  await page.locator('[data-rail=items]').click();
  await expect(page.locator('#objPanel')).toBeVisible();
  expect(await mapEdges(page)).toEqual([476, 1344]);
  await page.keyboard.press('Control+l');
  await expect(page.locator('#layersPanel')).toBeVisible();
  await expect(page.locator('#objPanel')).toBeHidden();
  await expect(page.locator('#dskRail [aria-pressed=true]')).toHaveAttribute('data-rail', 'layers');
  // The rail button of the open panel closes it, and the map gets its width back.
  await page.locator('[data-rail=layers]').click();
  await expect(page.locator('#layersPanel')).toBeHidden();
  await expect.poll(() => mapEdges(page)).toEqual([96, 1344]);
});

test('a line is drawn by mouse and keys, and unsaved strokes are kept until the user has answered', async ({
  page,
}) => {
  await openWorkspace(page);
  // The tool in use is the toolbar button with the class "on". No match means that no tool is
  // armed, as after pressing the same key twice.
  const armed = page.locator('#dskToolbar .on');
  await page.keyboard.press('3');
  await expect(armed).toHaveAttribute('data-tb', 'line');
  await page.keyboard.press('3');
  await expect(armed).toHaveCount(0);

  await page.keyboard.press('3');
  await expect(armed).toHaveCount(1);
  await page.mouse.click(500, 400);
  // The double-click sets the last point and ends the line, so that it can be named and saved.
  await page.mouse.dblclick(700, 500);
  await saveItem(page, 'Search line 3'); // a digit in a name is no tool
  await expect(page.locator('#editDialog')).toBeHidden();

  await page.locator('[data-tb=shapes]').click();
  await page.getByRole('menuitem', { name: 'Free Draw' }).click();
  await expect(armed).toHaveAttribute('data-tb', 'shapes');
  await page.mouse.move(500, 600);
  await page.mouse.down();
  await page.mouse.move(700, 650, { steps: 5 });
  await page.mouse.up();
  // Asks for another tool while the stroke is unsaved. After "Keep drawing" the old tool must
  // still be armed, and no edit dialog may have opened for the stroke.
  await page.keyboard.press('2');
  await page.getByRole('button', { name: 'Keep drawing' }).click();
  await expect(armed).toHaveAttribute('data-tb', 'shapes');
  await expect(page.locator('#editDialog')).toBeHidden();
});

test('a slash goes to the search, and a typed coordinate to its place beside an open panel', async ({ page }) => {
  await openWorkspace(page);
  // Opened first so that the end of the test can show that the search leaves it open.
  await page.locator('[data-rail=items]').click();
  await page.keyboard.press('/');
  await page.keyboard.type('46.5, 7.9');
  await page.locator('#dskSearchDrop').getByRole('button', { name: 'Go to' }).click();
  // The map gives longitude before latitude, so the typed "46.5, 7.9" comes back as 7.90, 46.50.
  const readCentre = () => page.evaluate('_quarlMap.getCenter().toArray().map((n) => n.toFixed(2))');
  await expect.poll(readCentre).toEqual(['7.90', '46.50']);
  await expect(page.locator('#dskSearchDrop')).toBeHidden();
  await expect(page.locator('#objPanel')).toBeVisible();
});

test('a right-click starts a line at its point', async ({ page }) => {
  await openWorkspace(page);
  await page.mouse.click(600, 400, { button: 'right' });
  await page.getByRole('menuitem', { name: 'Line' }).click();
  // The click that opened the menu has to count as the first point, with no further click on the
  // map.
  await expect(page.locator('#drawingStatus')).toContainText('1 point');
});

test('a narrower window has the phone’s layout with every control in its place, and back', async ({ page }) => {
  await openWorkspace(page);
  // Describes where each control sits by its parent and the element after it, so a control put
  // back in the right box but the wrong order is noticed. The last value is undefined if nothing
  // follows, and empty if what follows has no id.
  const places = () =>
    page.evaluate(() =>
      ['mapRotateBtn', 'locateBtn', 'gpsActionsWrap', 'weatherBox', 'coordBox', 'searchInput', 'searchResults'].map(
        (id) => {
          const element = document.getElementById(id);
          return [id, element?.parentElement?.id || element?.parentElement?.className, element?.nextElementSibling?.id];
        },
      ),
    );
  const wide = await places();
  await page.setViewportSize({ width: 800, height: 900 });
  await expect(page.locator('#bottomNav')).toBeVisible();
  await expect(page.locator('#dskRail')).toBeHidden();
  expect(await places()).toEqual([
    ['mapRotateBtn', 'brControls', 'btn3dToggle'],
    ['locateBtn', 'brControls', 'gpsActionsWrap'],
    ['gpsActionsWrap', 'brControls', undefined],
    ['weatherBox', 'map-readouts', undefined],
    ['coordBox', 'map-readouts', 'weatherBox'],
    ['searchInput', 'search-row', ''],
    ['searchResults', 'searchOverlay', undefined],
  ]);
  await page.setViewportSize({ width: 1440, height: 900 });
  await expect(page.locator('[data-tb=marker]')).toBeVisible();
  // Compared with the places noted before shrinking, so the wide layout can be rearranged without
  // a change here.
  expect(await places()).toEqual(wide);
});
