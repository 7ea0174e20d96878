import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findBrowser } from './scripts/setup/browser.mjs';
import { journeysAtOnce } from './scripts/setup/testDisplays.mjs';

const pageTests = ['ui/**/*.test.ts', 'component/**/*.test.ts'];
const journeys = ['test/**/*.test.ts'];

/** For computers that are busy otherwise: they may take half a minute just to start the application. */
const patience = {
  setupFiles: 'test/patience.ts',
  expect: { poll: { timeout: 20_000 } },
  testTimeout: 300_000,
  hookTimeout: 300_000,
};

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          ...patience,
          name: 'node',
          include: ['src/**/*.test.ts', 'domain/**/*.test.ts', 'server/**/*.test.ts', 'scripts/**/*.test.ts'],
          environment: 'node',
        },
      },
      {
        publicDir: 'ui/public',
        test: {
          ...patience,
          name: 'page',
          include: pageTests,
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
          ...patience,
          name: 'journeys',
          // After all others: journeys are full of waits, which a busy computer makes longer.
          sequence: { groupOrder: 1 },
          include: journeys,
          globalSetup: 'test/oneBuild.ts',
          environment: 'node',
          maxWorkers: journeysAtOnce,
        },
      },
    ],
  },
});
