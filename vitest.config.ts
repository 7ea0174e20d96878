import { availableParallelism, loadavg } from 'node:os';
import { playwright } from '@vitest/browser-playwright';
import { normalizePath, type Plugin } from 'vite';
import { defineConfig } from 'vitest/config';
import { findBrowser } from './scripts/setup/browser.mjs';
import { journeysAtOnce } from './scripts/setup/testDisplays.mjs';
import { LongTests } from './test/longTests.ts';

const pageTests = ['ui/**/*.test.ts', 'component/**/*.test.ts'];
const journeys = ['test/**/*.test.ts'];

// A computer on which eight programs want each processor takes eight times as long, and it may become busy only later.
const patienceMs = 15_000 * Math.max(2, loadavg()[0]! / availableParallelism());
const patience = {
  setupFiles: 'test/patience.ts',
  provide: { patienceMs },
  expect: { poll: { timeout: patienceMs } },
  // Only a test that hangs should run out of time.
  testTimeout: 10 * patienceMs,
  hookTimeout: 10 * patienceMs,
};

/** Of a test that mocks a module Vitest knows only the address, and in a folder with a space or an "ö" finds no file by that. */
const mocksInAnyFolder: Plugin = {
  name: 'mocks-in-any-folder',
  enforce: 'pre',
  resolveId(source, importer = '') {
    const start = importer.indexOf(encodeURI(normalizePath(import.meta.dirname)), 1);
    return start > 0 ? this.resolve(source, decodeURI(importer.slice(start))) : null;
  },
};

export default defineConfig({
  test: {
    reporters: ['default', new LongTests()],
    // Many tests bring about what the application complains of.
    silent: 'passed-only',
    // Read here alone, not in the project.
    browser: { connectTimeout: 10 * patienceMs },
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
        plugins: [mocksInAnyFolder],
        test: {
          ...patience,
          name: 'page',
          setupFiles: ['test/patience.ts', 'ui/core/testing/atNoon.ts', 'ui/core/testing/emptyStorage.ts', 'ui/core/testing/oneWindow.ts'],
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
          setupFiles: ['test/patience.ts', 'test/wholeDay.ts'],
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
