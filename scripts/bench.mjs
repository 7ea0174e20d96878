import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { measureLedger } from './bench/ledger.mjs';
import { measureStartUp } from './bench/startUp.mjs';
import { build } from './build.mjs';
import { setUpBrowser, setUpPackages } from './setup/setup.mjs';
import { openTestDisplay } from './setup/testDisplay.mjs';

await setUpPackages();
setUpBrowser();
process.env.LUMETO_BUILD = await build();
const closeDisplay = await openTestDisplay();
const folder = mkdtempSync(join(tmpdir(), 'lumeto-bench-'));
try {
  await measureStartUp(folder);
  await measureLedger(folder);
} finally {
  closeDisplay();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
