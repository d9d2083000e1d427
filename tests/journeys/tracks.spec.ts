/*
 * Records tracks by moving the browser's position north and watching the distance in the track
 * bar. The tests cover a recording that goes on through drawing and a basemap change, one that
 * loses its permission for a while, and one whose tab is closed. Each starts with the app open,
 * then the recording, then steps, because a step is known to have arrived only by the change in
 * the shown distance.
 */
import { type BrowserContext, expect, type Page, test } from '@playwright/test';
import { chooseBasemap, chooseTool, openApp, saveItem } from './steps';

test.use({ permissions: ['geolocation'], geolocation: { latitude: 46.5, longitude: 8, accuracy: 8 } });

test.beforeEach(async ({ context }) => {
  // The user has seen why the app asks for the position.
  await context.addInitScript(`localStorage.setItem('quarlith_perms_v1', '1')`);
});

/**
 * Shared by the tests that run in one process and not set back between them, while each new
 * context starts at 46.5. The first step of a later test can so be longer than the others, which
 * is why distances are compared for change and not for a value.
 */
let latitude = 46.5;

/** Half a kilometre to the north. */
function goOn(context: BrowserContext): Promise<void> {
  // A degree of latitude is about 111 km, so 0.005 is about 555 m.
  latitude += 0.005;
  return context.setGeolocation({ latitude, longitude: 8, accuracy: 8 });
}

/** The track gets a point at the start, and one more each time. */
async function walk(page: Page, steps: number): Promise<void> {
  for (let step = 0; step < steps; step++) {
    // The distance is the part before the first dot. Waiting until it has changed keeps the next
    // position from being set before the app has counted this one, which would cost the track a
    // point.
    const before = await page.locator('#trackInfo').textContent();
    await goOn(page.context());
    const distance = before?.split(' · ')[0] ?? '';
    await expect(page.locator('#trackInfo')).not.toContainText(distance);
  }
}

async function startRecording(page: Page): Promise<void> {
  await page.evaluate(`setTrackDetail('highest')`);
  await page.locator('#btnGpsActions').click();
  await page.getByRole('button', { name: 'Record Track' }).click();
  await expect(page.locator('#trackBar')).toBeVisible();
}

const savedTracks = (page: Page) => page.getByRole('listitem').filter({ hasText: /Track · \d+ pts/ });

test('a hike is recorded while the user draws and changes the basemap, and is there after a reload', async ({
  page,
}) => {
  await openApp(page);
  await startRecording(page);
  await walk(page, 1);
  await chooseTool(page, 'Marker');
  await saveItem(page, 'Hut');
  await chooseTool(page, 'Track'); // a second start changes nothing
  await chooseBasemap(page, 'OpenTopoMap', 'topo');
  await page.keyboard.press('Escape');
  await walk(page, 1);
  await page.locator('#trackBar').getByRole('button', { name: 'Stop' }).click();
  await expect(page.locator('#trackBar')).toBeHidden();
  await page.reload();
  await page.locator('#btnObjects').click();
  await expect(savedTracks(page)).toHaveCount(1);
  // One point from the start and one from each of the two walks. A second recording begun by the
  // tool above would show as another track or another number.
  await expect(savedTracks(page)).toContainText('3 pts');
});

test('a recording goes on when location is allowed again', async ({ page, context }) => {
  await openApp(page);
  await startRecording(page);
  await walk(page, 1);
  await context.clearPermissions();
  const sheet = page.getByRole('dialog', { name: 'Location blocked' });
  await sheet.getByRole('button', { name: 'Close' }).last().click();
  await context.grantPermissions(['geolocation']);
  const readDistance = async () => (await page.locator('#trackInfo').textContent())?.split(' · ')[0];
  const before = await readDistance();
  // Each try takes another step before it reads, as a single one could come before the app listens
  // to the position again.
  const walkOn = async () => {
    await goOn(context);
    return readDistance();
  };
  await expect.poll(walkOn).not.toBe(before);
});

test('the recording of a tab that is closed becomes a track in the next', async ({ page, context }) => {
  // Both pages belong to one context and so share their storage, which is how the second can learn
  // of the recording at all.
  const recorder = await context.newPage();
  await openApp(recorder);
  await startRecording(recorder);
  await walk(recorder, 1);
  await openApp(page); // the recording still runs: it isn't this page's
  await page.locator('#btnObjects').click();
  await walk(recorder, 1);
  // The recorder has just walked on, so its track must not yet be listed as finished here. After
  // it closes, the track must appear in this page without a reload.
  await expect(savedTracks(page)).toHaveCount(0);
  await recorder.close();
  await expect(savedTracks(page)).toHaveCount(1);
});
