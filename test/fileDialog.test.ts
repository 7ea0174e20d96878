import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { Application } from './application.ts';
import { display } from './display.ts';

test.runIf(display)("a bank's export reaches the workspace through the system's file dialog", async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lumeto-export-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, 'bank.csv'), 'Date,Amount\n');
  // Stands in for the dialog and for the person before it.
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho "$@" > "${folder}/told"\necho "${folder}/bank.csv"\n`);
  chmodSync(join(folder, 'zenity'), 0o755);

  const env = { PATH: `${folder}:${process.env.PATH}`, DBUS_SESSION_BUS_ADDRESS: '' };
  const application = await Application.start({ display, env });
  onTestFinished(() => application.stop());
  const open = () => application.page.evaluate(() => window.bulkImportCsv?.open(null));
  expect(await open()).toEqual({ file: { name: 'bank.csv', size: 12, text: 'Date,Amount\n' } });
  await open();
  expect(readFileSync(join(folder, 'told'), 'utf8')).toContain(`--filename=${folder}/`);
});
