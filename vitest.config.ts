import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findBrowser } from './scripts/setup/browser.mjs';

const pageTests = ['ui/**/*.test.ts', 'component/**/*.test.ts'];
const journeys = ['test/**/*.test.ts'];

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'node',
          include: ['src/**/*.test.ts', 'domain/**/*.test.ts', 'server/**/*.test.ts', 'scripts/**/*.test.ts'],
          environment: 'node',
          // Some start servers or fill whole ledgers, on computers that are busy otherwise.
          testTimeout: 30_000,
        },
      },
      {
        publicDir: 'ui/public',
        test: {
          name: 'page',
          // One kind after the other: pages and journeys are full of waits that a busy computer would break.
          sequence: { groupOrder: 1 },
          include: pageTests,
          testTimeout: 30_000,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findBrowser() } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        test: {
          name: 'journeys',
          sequence: { groupOrder: 2 },
          include: journeys,
          globalSetup: 'test/oneBuild.ts',
          environment: 'node',
          // Each starts the whole application, some several times, and a busy computer takes half a minute for that.
          testTimeout: 120_000,
          hookTimeout: 120_000,
          fileParallelism: false,
        },
      },
    ],
  },
});
