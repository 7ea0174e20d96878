import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { isTrial } from './bench/pace.mjs';
import { build } from './build.mjs';
import { setUpBrowser, setUpPackages } from './setup/setup.mjs';
import { openTestDisplays } from './setup/testDisplays.mjs';

await setUpPackages();
setUpBrowser();
// They need the packages themselves.
const { measureStartUp } = await import('./bench/startUp.mjs');
const { measureLedger } = await import('./bench/ledger.mjs');
const { measureBankReview } = await import('./bench/bankReview.mjs');
const measures = [measureStartUp, measureLedger, measureBankReview];
process.env.LUMETO_BUILD = await build();
const { names, close } = await openTestDisplays(1);
process.env.LUMETO_TEST_DISPLAY = names[0] ?? '';
const folder = mkdtempSync(join(tmpdir(), 'lumeto-bench-'));
try {
  if (isTrial) {
    // Nothing is slowed down that matters, and each closes its windows before this process ends.
    const outcomes = await Promise.allSettled(measures.map((measure) => measure(folder)));
    for (const { reason } of outcomes) if (reason) throw reason;
  } else for (const measure of measures) await measure(folder);
} finally {
  close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
