/*
 * Checks the app's colours twice over: by computing contrasts from its style variables, and by
 * reading pixels from screenshots of the map. The first test switches the root element's data
 * attributes through every listed theme, night mode and accent inside one page call, and reports
 * the failing pairs together. The second serves white map tiles, so that what red night mode does
 * to the map can be measured against a known start.
 */
import { expect, type Page, test } from '@playwright/test';
import { addMarker, answerWithTile, chooseBasemap, openApp } from './steps';

/**
 * Text colour first, the surface behind it second. The fifteen pairs are tried in 2 x 3 x 6 = 36
 * looks, which makes 540 checks.
 */
const pairs = [
  ['--ui-text', '--ui-panel'],
  ['--ui-text', '--ui-raised'],
  ['--ui-text', '--ui-pressed'],
  ['--ui-text', '--ui-accent-soft'],
  ['--ui-muted', '--ui-panel'],
  ['--ui-muted', '--ui-raised'],
  ['--ui-accent-text', '--ui-panel'],
  ['--ui-accent-text', '--ui-raised'],
  ['--ui-accent-text', '--ui-accent-soft'],
  ['--ui-on-accent', '--ui-accent'],
  ['--ui-on-accent', '--ui-accent-hover'],
  ['--ui-danger', '--ui-panel'],
  ['--ui-on-danger', '--ui-danger-fill'],
  ['--ui-warn', '--ui-panel'],
  ['--ui-ok', '--ui-panel'],
];

test('text has a contrast of 4.5:1 or more in every theme, night mode and accent', async ({ page }) => {
  await page.goto('/');
  const poor = await page.evaluate((colorPairs) => {
    const canvas = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
    const probe = document.body.appendChild(document.createElement('i'));
    // The hidden work is done by the browser: the probe resolves the variable to a computed
    // colour, and the one-pixel canvas turns any colour notation into plain bytes. The fourth
    // byte, alpha, is mapped too but not used.
    const luminance = (variable: string) => {
      probe.style.color = `var(${variable})`;
      if (!canvas) throw new Error('no canvas');
      canvas.fillStyle = getComputedStyle(probe).color;
      canvas.fillRect(0, 0, 1, 1);
      const [red, green, blue] = [...canvas.getImageData(0, 0, 1, 1).data].map((value) => {
        const part = value / 255;
        // Undoes the sRGB curve, since luminance is a sum of linear light. A byte of 128 is 0.502
        // as a part, but only about 0.216 as light.
        return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
      });
      return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
    };
    const found: string[] = [];
    const root = document.documentElement.dataset;
    for (const theme of ['dark', 'light'])
      for (const night of ['off', 'on', 'red'])
        for (const accent of ['orange', 'amber', 'green', 'teal', 'blue', 'violet']) {
          Object.assign(root, { theme, nightmode: night, accent });
          for (const [front, back] of colorPairs) {
            // Sorted by luminance, so the ratio is 1 or more whichever of the two is the text.
            const [dark, light] = [luminance(front), luminance(back)].sort((a, b) => a - b);
            // White on black gives 1.05 / 0.05 = 21. A grey of 128 on white gives 1.05 / 0.266,
            // about 3.95, and would be listed.
            const contrast = (light + 0.05) / (dark + 0.05);
            if (contrast < 4.5) found.push(`${theme} ${night} ${accent}: ${front} on ${back} ${contrast.toFixed(2)}`);
          }
        }
    return found;
  }, pairs);
  // Comparing with an empty list makes a failure print each poor pair with its look and ratio.
  expect(poor).toEqual([]);
});

const whiteTile = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGP4DwABAQEAsTj2FAAAAABJRU5ErkJggg==',
  'base64',
);

/** What the screen shows at the middle of the map, where the new marker is, and beside it: red, green, blue. */
async function readMiddle(page: Page): Promise<{ marker: number[]; map: number[] }> {
  const picture = (await page.screenshot({ clip: { x: 380, y: 230, width: 60, height: 40 } })).toString('base64');
  return page.evaluate(async (data) => {
    const image = await createImageBitmap(await (await fetch(`data:image/png;base64,${data}`)).blob());
    const canvas = new OffscreenCanvas(60, 40).getContext('2d');
    canvas?.drawImage(image, 0, 0);
    const read = (x: number, y: number) => [...(canvas?.getImageData(x, y, 1, 1).data ?? [])].slice(0, 3);
    // Both pixels come from one screenshot, so they show the same moment.
    return { marker: read(20, 20), map: read(55, 5) };
  }, picture);
}

test('red night mode turns a white map dark red, and leaves its items light', async ({ page, context }) => {
  await context.route(/tile\.openstreetmap\.org/, (route) => answerWithTile(route, whiteTile));
  await openApp(page);
  await chooseBasemap(page, 'OpenStreetMap', 'osm');
  await page.keyboard.press('Escape');
  // Must be read before the marker is added, as the jump below returns to it.
  const place = await page.evaluate('_quarlMap.getCenter().toArray()');
  await addMarker(page, 'Camp');
  await page.evaluate(`setShowCrosshair(false); _quarlMap.jumpTo({ center: ${JSON.stringify(place)} })`); // the sheet has moved it
  // Pure white shows that the tiles are drawn; without this wait, a map that is still empty could
  // pass as dark.
  await expect.poll(async () => (await readMiddle(page)).map).toEqual([255, 255, 255]);

  await page.evaluate('setNightMode("red")');
  // The whole block is tried again with a fresh screenshot until all its checks hold together.
  await expect(async () => {
    const { marker, map } = await readMiddle(page);
    for (const [red, green, blue] of [marker, map]) expect(red).toBeGreaterThan(3 * Math.max(green, blue));
    expect(map[0]).toBeLessThan(120);
    // Relative to the map: if the map's red is 60, the marker's must be above 108.
    expect(marker[0]).toBeGreaterThan(1.8 * map[0]);
  }).toPass({ timeout: 60_000 });
  await expect(page.locator('meta[name="theme-color"]')).toHaveAttribute('content', '#080000');
});
