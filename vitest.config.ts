import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { vendorFiles } from './build/vendor-files.ts';
import { localhostOnly, testBrowserPath } from './scripts/chromium.mjs';

// Limits for what never comes: a slow machine must not fail a test.
const patience = { testTimeout: 60_000, hookTimeout: 60_000, expect: { poll: { timeout: 20_000 } } };

const pluginTests = 'src/plugins/**/*.test.ts';

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          ...patience,
          name: 'node',
          include: ['src/**/*.test.ts', 'build/**/*.test.ts', 'scripts/**/*.test.mjs'],
          exclude: ['src/**/*.browser.test.ts', pluginTests],
          setupFiles: ['src/testing/reset-state.ts', 'src/testing/fresh-modules.ts'],
          isolate: false, // a process for each file costs more than its tests
        },
      },
      {
        test: {
          ...patience,
          name: 'plugins', // each file in a process of its own: an engine that a plugin has broken stays broken
          include: [pluginTests],
          exclude: ['src/**/*.browser.test.ts'],
          setupFiles: ['src/testing/reset-state.ts'],
        },
      },
      {
        plugins: [vendorFiles()],
        test: {
          ...patience,
          name: 'browser',
          include: ['src/**/*.browser.test.ts'],
          setupFiles: ['src/testing/reset-state.ts', 'src/testing/empty-storage.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            connectTimeout: 300_000,
            provider: playwright({ launchOptions: { executablePath: testBrowserPath(), args: [localhostOnly] } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
    ],
  },
});
