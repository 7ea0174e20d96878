import { spawn } from 'node:child_process';
import { join, resolve, dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { setUpBrowser, setUpPackages } from './setup/setup.mjs';
import { openTestDisplay } from './setup/testDisplay.mjs';

const projectFolder = resolve(dirname(fileURLToPath(import.meta.url)), '..');

/** Runs a program of the installed packages. */
function run(program, ...values) {
  const child = spawn(process.execPath, [join(projectFolder, 'node_modules', program), ...values], {
    cwd: projectFolder,
    stdio: 'inherit',
  });
  return new Promise((settle) => child.once('exit', (code) => settle(code === 0)));
}

try {
  await setUpPackages();
  setUpBrowser();
  console.log('Types and style …');
  const checks = await Promise.all([
    ...['node', 'page', 'test'].map((part) => run('typescript/bin/tsc', '-p', `tsconfig.${part}.json`)),
    run('oxfmt/bin/oxfmt', '--check'),
    run('oxlint/bin/oxlint', '--deny-warnings', '--quiet'),
    run('../scripts/check-boundaries.mjs'),
  ]);
  const isTidy = !checks.includes(false);
  if (!isTidy) console.error('Types or style need mending, see above. The tests run all the same.');
  const closeDisplay = await openTestDisplay();
  const passed = await run('vitest/vitest.mjs', 'run', ...process.argv.slice(2));
  closeDisplay();
  process.exit(passed && isTidy ? 0 : 1);
} catch (error) {
  console.error(error.message);
  process.exit(1);
}
