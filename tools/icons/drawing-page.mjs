/** An empty page of a headless Chromium that can import the modules of this checkout and has the interface font. */
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { chromium } from '@playwright/test';
import { chromiumPath } from '../../scripts/chromium.mjs';

/**
 * The trailing slash goes because users append paths that begin with one.
 */
export const root = fileURLToPath(new URL('../..', import.meta.url)).replace(/\/$/, '');
const font = '/node_modules/@fontsource-variable/inter/files/inter-latin-wght-normal.woff2';
const types = { mjs: 'text/javascript', woff2: 'font/woff2' };

/**
 * The caller closes the browser through the page's context; until then its process keeps running.
 */
export async function openDrawingPage() {
  const browser = await chromium.launch({ executablePath: chromiumPath() });
  const page = await browser.newPage();
  // Every request is answered here, so no server has to listen. Files are served by their ending,
  // and endings that `types` lacks are aborted.
  await page.route('**/*', (route) => {
    const { pathname } = new URL(route.request().url());
    if (pathname === '/') return route.fulfill({ contentType: 'text/html', body: '<!doctype html>' });
    const contentType = types[pathname.split('.').at(-1)];
    return contentType ? route.fulfill({ contentType, body: readFileSync(root + pathname) }) : route.abort();
  });
  // The address gives the page an origin, against which imports such as `/tools/...` resolve.
  await page.goto('http://localhost/');
  await page.evaluate(async (address) => {
    // The font is loaded before the page is handed out, since canvas text does not wait for a font
    // and would be drawn in a fallback.
    document.fonts.add(await new FontFace('Inter', `url(${address})`, { weight: '100 900' }).load());
  }, font);
  return page;
}
