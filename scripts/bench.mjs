import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { measureBankReview } from './bench/bankReview.mjs';
import { measureLedger } from './bench/ledger.mjs';
import { measureStartUp } from './bench/startUp.mjs';
import { build } from './build.mjs';
import { setUpBrowser, setUpPackages } from './setup/setup.mjs';
import { openTestDisplays } from './setup/testDisplays.mjs';

await setUpPackages();
setUpBrowser();
process.env.LUMETO_BUILD = await build();
const { names, close } = await openTestDisplays(1);
process.env.LUMETO_TEST_DISPLAY = names[0] ?? '';
const folder = mkdtempSync(join(tmpdir(), 'lumeto-bench-'));
try {
  await measureStartUp(folder);
  await measureLedger(folder);
  await measureBankReview(folder);
} finally {
  close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
