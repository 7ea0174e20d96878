import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findBrowser } from './scripts/setup/browser.mjs';
import { journeysAtOnce } from './scripts/setup/testDisplays.mjs';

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
          // After all others: journeys are full of waits, which a busy computer makes longer.
          sequence: { groupOrder: 1 },
          include: journeys,
          globalSetup: 'test/oneBuild.ts',
          environment: 'node',
          // Each starts the whole application, some several times, and a busy computer takes half a minute for that.
          testTimeout: 120_000,
          hookTimeout: 120_000,
          maxWorkers: journeysAtOnce,
        },
      },
    ],
  },
});
