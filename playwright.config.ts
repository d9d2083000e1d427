import { defineConfig } from '@playwright/test';
import { localhostOnly, testBrowserPath } from './scripts/chromium.mjs';
import { knownMap, port } from './tests/journeys/known-map.ts';

export default defineConfig({
  testDir: 'tests/journeys',
  outputDir: 'node_modules/.test/journeys',
  fullyParallel: true,
  workers: '75%', // of the processor's cores
  // Without a graphics card the map draws slowly.
  timeout: 180_000,
  expect: { timeout: 60_000 },
  use: {
    viewport: { width: 800, height: 500 },
    serviceWorkers: 'block', // it doubles what a start costs; journeys that need it allow it
    baseURL: `http://localhost:${port}`,
    // From near, the map without a network is a few lines. Drawing a whole country costs half of a start.
    storageState: knownMap(12),
    launchOptions: {
      executablePath: testBrowserPath(),
      args: [localhostOnly],
    },
  },
  webServer: { command: `node scripts/start.mjs --port ${port}`, url: `http://localhost:${port}` },
});
