import { randomUUID } from 'node:crypto';
import { writeFile } from 'node:fs/promises';
import { expect, type Page, test } from '@playwright/test';
import { testBrowserPath } from '../../scripts/chromium.mjs';

const filmSide = 720;

async function openSavedMaps(page: Page) {
  await page.goto('/');
  await page.locator('#btnMenu').click();
  await page.locator('#drawer').getByRole('button', { name: 'Saved Maps' }).click();
  return page.getByRole('dialog', { name: 'Saved Maps' });
}

/** The brightness of each code that the dialog shows, as a camera would see it. */
const photographCodes = (page: Page) =>
  page.evaluate(async (side) => {
    const progress = document.getElementById('mapQrProgress');
    const total = Number(progress?.textContent?.split(' of ')[1]);
    const photos = new Map<string, string>();
    const brush = new OffscreenCanvas(side, side).getContext('2d', { willReadFrequently: true });
    while (brush && photos.size < total) {
      brush.fillStyle = 'white';
      brush.fillRect(0, 0, side, side);
      brush.drawImage(document.getElementById('mapQrCanvas') as HTMLCanvasElement, 40, 40, side - 80, side - 80);
      const { data } = brush.getImageData(0, 0, side, side);
      let bits = '';
      for (let pixel = 0; pixel < data.length; pixel += 4) bits += data[pixel] > 127 ? '1' : '0';
      photos.set(progress?.textContent ?? '', bits);
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
    return [...photos.values()];
  }, filmSide);

/** A film in the form that Chromium takes for its camera. */
function makeFilm(photos: string[]): Buffer {
  const colors = Buffer.alloc(filmSide ** 2 / 2, 128);
  const frames = photos.flatMap((bits) => [
    Buffer.from('FRAME\n'),
    Buffer.from(Array.from(bits, (bit) => (bit === '1' ? 235 : 16))),
    colors,
  ]);
  return Buffer.concat([Buffer.from(`YUV4MPEG2 W${filmSide} H${filmSide} F5:1 Ip A1:1 C420jpeg\n`), ...frames]);
}

test('a saved map goes from one phone to another through the camera alone', async ({
  page,
  playwright,
  baseURL,
}, info) => {
  const objects = Array.from({ length: 150 }, () => ({
    type: 'marker',
    name: randomUUID(),
    latlng: { lat: 46.5, lng: 7.9 },
  }));
  const file = { name: 'Night search', data: { objects, center: { lat: 46.5, lng: 7.9 }, zoom: 12 } };
  const maps = await openSavedMaps(page);
  const choosing = page.waitForEvent('filechooser');
  await maps.getByRole('button', { name: 'Import .quarl' }).click();
  const buffer = Buffer.from(JSON.stringify(file));
  await (await choosing).setFiles({ name: 'night.quarl', mimeType: 'application/json', buffer });
  await maps.getByRole('button', { name: 'Share' }).click();
  await expect(page.locator('#mapQrProgress')).toContainText('part 1 of');
  const film = info.outputPath('codes.y4m');
  await writeFile(film, makeFilm(await photographCodes(page)));
  await page.getByRole('button', { name: 'Done' }).click();
  await expect(page.getByRole('dialog', { name: 'Night search' })).toBeHidden();

  const browser = await playwright.chromium.launch({
    executablePath: testBrowserPath(),
    args: [
      '--use-fake-ui-for-media-stream',
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-video-capture=${film}`,
    ],
  });
  try {
    const other = await browser.newPage({ baseURL, viewport: { width: 390, height: 844 } });
    const received = await openSavedMaps(other);
    await received.getByRole('button', { name: 'Scan' }).click();
    await expect(other.getByRole('dialog', { name: 'Shared map received' })).toContainText('150 objects.');
    await other.getByRole('button', { name: 'Import', exact: true }).click();
    await expect(received.getByRole('listitem')).toContainText('Night search');
  } finally {
    await browser.close();
  }
});
