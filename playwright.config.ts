import { defineConfig } from '@playwright/test';
import { chromiumPath } from './scripts/chromium.mjs';

const port = Number(process.env.TEST_PORT ?? 4812);

export default defineConfig({
  testDir: 'tests/journeys',
  outputDir: 'node_modules/.test/journeys',
  fullyParallel: true,
  workers: 4,
  // Without a graphics card the map draws slowly.
  timeout: 180_000,
  expect: { timeout: 60_000 },
  use: {
    viewport: { width: 800, height: 500 },
    baseURL: `http://localhost:${port}`,
    launchOptions: {
      executablePath: chromiumPath(),
      // The map's services can't be reached, wherever the tests run.
      args: ['--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost'],
    },
  },
  webServer: { command: `node scripts/start.mjs --port ${port}`, url: `http://localhost:${port}` },
});
