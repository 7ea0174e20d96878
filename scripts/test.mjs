import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join, resolve, dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { setUpBrowser, setUpPackages } from './setup/setup.mjs';
import { journeysAtOnce, openTestDisplays } from './setup/testDisplays.mjs';

const projectFolder = resolve(dirname(fileURLToPath(import.meta.url)), '..');

/** Runs a program of the installed packages. */
async function run(program, values, stdio = 'pipe') {
  const child = spawn(process.execPath, [join(projectFolder, 'node_modules', program), ...values], { cwd: projectFolder, stdio });
  const said = [];
  for (const stream of [child.stdout, child.stderr]) stream?.on('data', (text) => said.push(text));
  const [code, signal] = await once(child, 'close');
  return { passed: code === 0, signal, said: Buffer.concat(said).toString() };
}

const checks = [
  ...['node', 'page', 'test'].map((part) => ['typescript/bin/tsc', '-p', `tsconfig.${part}.json`]),
  ['oxfmt/bin/oxfmt', '--check'],
  ['oxlint/bin/oxlint', '--deny-warnings', '--quiet'],
  ['../scripts/check-boundaries.mjs'],
  ['../scripts/check-patterns.mjs'],
];

try {
  setUpBrowser();
  await setUpPackages();
  const { names, close } = await openTestDisplays(journeysAtOnce);
  process.env.LUMETO_TEST_DISPLAYS = names.join(' ');
  const [tests, ...checked] = await Promise.all([
    run('vitest/vitest.mjs', ['run', ...process.argv.slice(2)], 'inherit'),
    ...checks.map(([program, ...values]) => run(program, values)),
  ]);
  close();
  if (tests.signal) console.error(`Something ended the tests before they were through (${tests.signal}): run them again.`);
  const complaints = checked.filter(({ passed }) => !passed);
  // Last, where nobody overlooks it.
  if (complaints.length > 0) console.error('Types or style need mending:', ...complaints.map(({ said }) => `\n\n${said.trim()}`));
  else if (tests.passed) console.log('Types and style are fine.');
  process.exit(tests.passed && complaints.length === 0 ? 0 : 1);
} catch (error) {
  console.error(error.message);
  process.exit(1);
}
