// How much the app adds to the bare renderer: `npm run bench`. Both pages are measured in turns, in one run.
import { spawn } from 'node:child_process';
import { chromium } from '@playwright/test';
import { build } from 'vite';
import { chromiumPath } from '../scripts/chromium.mjs';
import { writeTiles } from './write-tiles.mjs';

const rounds = 10;
const port = 4822;
/** Larger maps keep a machine without a graphics card busy all the time, whatever the page does. */
const viewport = { width: 640, height: 400 };

process.env.VITE_SERVICES = JSON.stringify({ shortbreadTiles: `http://localhost:${port}/tiles/{z}/{x}/{y}` });
await build({ logLevel: 'warn' });
await build({
  root: 'bench',
  base: '/bench/',
  configFile: false,
  logLevel: 'error',
  worker: { format: 'es' },
  build: { target: 'es2022', outDir: '../dist/bench', rolldownOptions: { input: 'bench/bare.html' } },
});
await writeTiles('dist/tiles');
const server = spawn(process.execPath, ['scripts/start.mjs', '--no-build', '--port', String(port)]);
await new Promise((resolve) => server.stdout.once('data', resolve));
const browser = await chromium.launch({ executablePath: chromiumPath() });

/** Notes when the page's map has first drawn everything. */
function watchFirstMap() {
  let map;
  Object.defineProperty(globalThis, '_quarlMap', {
    get: () => map,
    set: (created) => {
      map = created;
      map.once('idle', () => {
        globalThis.firstMapAt = performance.now();
      });
    },
  });
}

/** Ten seconds of panning and zooming, the same on both pages. */
async function moveAround() {
  const map = globalThis._quarlMap;
  const stops = [
    [12, 50, 4.6],
    [2, 44, 3.4],
    [25, 40, 5],
    [-3, 54, 4],
    [8, 46, 4],
  ];
  for (const [lng, lat, zoom] of stops) {
    // The renderer's own operation, which the app's map replaces with one that takes a latitude first.
    map.easeTo({ center: [lng, lat], zoom, duration: 2000, easing: (t) => t });
    await new Promise((resolve) => map.once('moveend', resolve));
  }
}

async function openPage(address) {
  const context = await browser.newContext({ viewport });
  const page = await context.newPage();
  await page.addInitScript(watchFirstMap);
  await page.goto(address);
  const waitForMap = () => page.waitForFunction(() => globalThis.firstMapAt);
  await waitForMap();
  await page.evaluate(() => globalThis._quarlMap.jumpTo({ center: [8, 46], zoom: 4 }));
  await page.waitForTimeout(4000); // lets the app store this place and install its service worker
  const devtools = await context.newCDPSession(page);
  await devtools.send('Performance.enable');
  const mainThreadTime = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration').value * 1000;
  };
  return {
    async measure() {
      await page.reload();
      await waitForMap();
      const start = await page.evaluate(() => globalThis.firstMapAt);
      await page.waitForTimeout(1500);
      const before = await mainThreadTime();
      await page.evaluate(moveAround);
      return { start, work: (await mainThreadTime()) - before };
    },
    close: () => context.close(),
  };
}

const median = (values) => {
  const sorted = [...values].sort((a, b) => a - b);
  return (sorted[Math.floor((sorted.length - 1) / 2)] + sorted[Math.ceil((sorted.length - 1) / 2)]) / 2;
};

const pages = {
  app: await openPage(`http://localhost:${port}/`),
  bare: await openPage(`http://localhost:${port}/bench/bare.html`),
};
const results = { app: [], bare: [] };
for (let round = 0; round < rounds; round++) {
  for (const name of round % 2 ? ['bare', 'app'] : ['app', 'bare']) results[name].push(await pages[name].measure());
}

const labels = {
  start: 'First complete map, from navigation',
  work: 'Main thread, ten seconds of panning and zooming',
};
const limits = { start: 1.25, work: 1.15 };
for (const [key, label] of Object.entries(labels)) {
  const [app, bare] = [results.app, results.bare].map((list) => median(list.map((result) => result[key])));
  console.log(
    `${label}: app ${app.toFixed(0)} ms, bare renderer ${bare.toFixed(0)} ms, ratio ${(app / bare).toFixed(2)} (aim: ${limits[key]})`,
  );
}

await browser.close();
server.kill();
