import { defineConfig } from '@playwright/test';
import { chromiumPath } from './scripts/chromium.mjs';

const port = 4812;

export default defineConfig({
  testDir: 'tests/journeys',
  outputDir: 'node_modules/.test/journeys',
  fullyParallel: true,
  workers: 4,
  use: { baseURL: `http://localhost:${port}`, launchOptions: { executablePath: chromiumPath() } },
  webServer: { command: `node scripts/start.mjs --port ${port}`, url: `http://localhost:${port}` },
});
