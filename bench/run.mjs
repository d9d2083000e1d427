// `npm run bench`: what the app adds to the bare renderer, how it bears a map full of items, and how fast its archives
// are. Everything is measured in one run, in turns with what it is compared to, so that the machine counts for both.
import { spawn } from 'node:child_process';
import { chromium } from '@playwright/test';
import { build } from 'vite';
import { chromiumPath } from '../scripts/chromium.mjs';
import { measureArchives } from './archives.mjs';
import { measureFollowing } from './follow.mjs';
import { measureItems } from './items.mjs';
import { measureMap, measureWorkspace } from './map.mjs';
import { measurePaper } from './paper.mjs';
import { measurePeople } from './people.mjs';
import { measurePoints } from './points.mjs';
import { measureShadedMap, measureShading } from './terrain.mjs';
import { writeTiles } from './write-tiles.mjs';

const port = Number(process.env.TEST_PORT ?? 4822);
const address = `http://localhost:${port}`;

/** Gives the measurements a way to the app's own functions. */
const openApp = {
  name: 'open-app-for-bench',
  transform: (code, id) =>
    id.endsWith('/src/app/main.ts')
      ? `${code}\nimport '/bench/items-page.ts';\nimport '/bench/terrain-page.ts';\nimport '/bench/points-page.ts';\nimport '/bench/paper-page.ts';\nimport '/bench/people-page.ts';\nimport '/bench/camera-path.ts';`
      : undefined,
};

process.env.VITE_SERVICES = JSON.stringify({ shortbreadTiles: `${address}/tiles/{z}/{x}/{y}` });
await build({ logLevel: 'warn', plugins: [openApp] });
await build({
  root: 'bench',
  base: '/bench/',
  configFile: false,
  logLevel: 'error',
  worker: { format: 'es' },
  build: {
    target: 'es2022',
    outDir: '../dist/bench',
    rolldownOptions: { input: ['bench/bare.html', 'bench/archives.html'] },
  },
});
await writeTiles('dist/tiles');
const server = spawn(process.execPath, ['scripts/start.mjs', '--no-build', '--port', String(port)]);
await new Promise((resolve) => server.stdout.once('data', resolve));
const browser = await chromium.launch({ executablePath: chromiumPath() });

try {
  await measureMap(browser, address);
  await measureWorkspace(browser, address);
  await measureFollowing(browser, address);
  await measurePeople(browser, address);
  await measureShading(browser, address);
  await measureShadedMap(browser, address);
  await measureItems(browser, address);
  await measurePoints(browser, address);
  await measurePaper(browser, address);
  await measureArchives(address);
} finally {
  await browser.close();
  server.kill();
}
