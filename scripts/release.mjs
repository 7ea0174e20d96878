import { createPrivateKey, createPublicKey } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, relative, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { build } from './build.mjs';
import { assembleBuild } from './package.mjs';
import { FEED_FOLDERS, publishRelease } from './publishRelease.mjs';
import { setUpPackages } from './setup.mjs';

const projectFolder = resolve(dirname(fileURLToPath(import.meta.url)), '..');

const assembledFolder = mkdtempSync(join(tmpdir(), 'lumeto-release-'));
try {
  const { key, output = join(projectFolder, 'out/release'), ...terms } = readOptions();
  if (!FEED_FOLDERS[process.platform]) throw new Error('Releases are made on the systems that have a feed: macOS and Windows.');
  await setUpPackages();
  await checkRelease(key);
  assembleBuild(await build(), assembledFolder);
  const outputFolder = resolve(output);
  const { file } = publishRelease({ ...terms, assembledFolder, outputFolder, privateKey: key, system: process.platform });
  console.log(`${file} and its feed are in ${relative('.', outputFolder)}: put them at the root of the API host.`);
} catch (error) {
  console.error(error.message);
  process.exitCode = 1;
} finally {
  rmSync(assembledFolder, { recursive: true, force: true });
}

function readOptions() {
  const text = { type: 'string' };
  const { values } = parseArgs({ options: { key: text, output: text, rollout: text, 'minimum-system': text } });
  const { key, output, rollout = '100', 'minimum-system': minimumSystemVersion } = values;
  if (!key)
    throw new Error(
      '--key names the file with your private key. "openssl genpkey -algorithm ed25519 -out FILE" makes one; keep it out of the project.',
    );
  if (!/^(\d{1,2}|100)$/.test(rollout)) throw new Error('--rollout takes how many of 100 installations may have the release by now.');
  if (minimumSystemVersion && !/^\d+(\.\d+)*$/.test(minimumSystemVersion))
    throw new Error('--minimum-system takes a version as the system itself counts, such as 10.0.19041.');
  return { key: createPrivateKey(readFileSync(key)), output, rolloutPercentage: Number(rollout), minimumSystemVersion };
}

/** A key that doesn't fit, or a tag that says something else, would be found out by every installation at once. */
async function checkRelease(privateKey) {
  const { runnerImport } = await import('vite');
  const load = async (file) => (await runnerImport(join(projectFolder, file))).module;
  const { settings } = await load('src/settings.ts');
  const publicKey = createPublicKey(privateKey).export({ type: 'spki', format: 'der' }).toString('base64');
  if (settings.updateKey !== publicKey)
    throw new Error(`Installed builds trust "updateKey" in src/settings.ts. For this key it has to be:\n${publicKey}`);
  const { readOfferedRelease } = await load('src/main/autoUpdater/hotpatch.ts');
  readOfferedRelease(JSON.parse(readFileSync(join(projectFolder, 'package.json'), 'utf8')));
}
