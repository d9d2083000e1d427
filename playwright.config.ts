import { defineConfig } from '@playwright/test';
import { localhostOnly, testBrowserPath } from './scripts/chromium.mjs';

const port = Number(process.env.TEST_PORT ?? 4812);

/** The user has been here before: a new one is first asked where to begin. */
const knownMap = {
  name: 'quarlith_settings_mirror',
  value: '{"mapCenter":{"lat":39.8283,"lng":-98.5795},"mapZoom":4}',
};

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
    serviceWorkers: 'block', // a start costs almost a third less without it; journeys that need it allow it
    baseURL: `http://localhost:${port}`,
    storageState: { cookies: [], origins: [{ origin: `http://localhost:${port}`, localStorage: [knownMap] }] },
    launchOptions: {
      executablePath: testBrowserPath(),
      args: [localhostOnly],
    },
  },
  webServer: { command: `node scripts/start.mjs --port ${port}`, url: `http://localhost:${port}` },
});
