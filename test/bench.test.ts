/*
 * Runs the bench script in its trial mode as a process of its own and asks that it end with code
 * 0.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';

test('the bench can still measure everything', async () => {
  const bench = spawn(process.execPath, [join(import.meta.dirname, '../scripts/bench.mjs'), '--trial']);
  // Both streams are read while the process runs, as a full pipe would hold it up. Its output
  // becomes the message should the code differ.
  const [output, complaints, [code]] = await Promise.all([text(bench.stdout), text(bench.stderr), once(bench, 'exit')]);
  expect(code, output + complaints).toBe(0);
});
