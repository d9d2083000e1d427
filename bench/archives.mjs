// How fast offline map archives are written and read, beside the storage and the reader package by themselves.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from '@playwright/test';
import { testBrowserPath } from '../scripts/chromium.mjs';
import { median, printRatio, rounds } from './figures.mjs';

const tileCount = 100_000;

async function measureWriting(page) {
  const times = { app: [], storage: [] };
  let size = 0;
  for (const _ of rounds(20)) {
    const packed = await page.evaluate((count) => globalThis.archiveBench.pack(count), tileCount);
    size = packed.size;
    times.app.push(packed.time);
    times.storage.push(await page.evaluate((size) => globalThis.archiveBench.stream(size), size));
  }
  const stream = `the same ${(size / 1e6).toFixed(0)} MB in one stream`;
  printRatio(`Writing ${tileCount} tiles`, [median(times.app), median(times.storage)], stream, 1.2);
}

/** What the page holds when all tiles are written: the directory, but no tiles. */
async function measureMemory(page) {
  const devtools = await page.context().newCDPSession(page);
  const sizes = [];
  await page.exposeFunction('noteMemory', async () => {
    await page.requestGC();
    const { usedSize, backingStorageSize } = await devtools.send('Runtime.getHeapUsage');
    sizes.push((usedSize + backingStorageSize) / 1e6);
  });
  for (const count of [0, tileCount]) {
    await page.evaluate((count) => globalThis.archiveBench.pack(count, () => globalThis.noteMemory()), count);
  }
  const perTile = ((sizes[1] - sizes[0]) * 1e6) / tileCount;
  console.log(
    `Memory while writing them: ${sizes[1].toFixed(0)} MB, without tiles ${sizes[0].toFixed(0)} MB; the directory takes ${perTile.toFixed(0)} bytes a tile`,
  );
}

async function measureReading(page) {
  const times = await page.evaluate((count) => globalThis.archiveBench.read(count, 8), tileCount);
  const medians = ['app', 'reader'].map((name) => median(times.map((time) => time[name])));
  printRatio('Reading 500 tiles for the renderer', medians, 'the reader package alone', 1.5);
}

/** In a browser with a profile of its own: private windows write their files many times slower. */
export async function measureArchives(address) {
  const profile = mkdtempSync(join(tmpdir(), 'bench-profile-'));
  const browser = await chromium.launchPersistentContext(profile, { executablePath: testBrowserPath() });
  try {
    const page = await browser.newPage();
    await page.goto(`${address}/archives.html`);
    await page.waitForFunction(() => globalThis.archiveBench);
    await measureWriting(page);
    await measureMemory(page);
    await measureReading(page);
  } finally {
    await browser.close();
    rmSync(profile, { recursive: true, force: true });
  }
}
