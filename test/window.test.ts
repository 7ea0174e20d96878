import { expect, test } from 'vitest';
import { Application } from './application.ts';

test('The window opens', async () => {
  const application = await Application.start();
  expect(await application.page.evaluate(() => window.systemInfo?.getAppVersion())).toBe('1.2.3');
  expect(application.serverPid).toBeGreaterThan(0);
  await application.stop();
  expect(application.hasEnded).toBe(true);
});
