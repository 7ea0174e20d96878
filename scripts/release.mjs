/*
 * Makes a signed release from the command line. It reads the options and the key, checks that
 * installed builds would accept them, then builds, assembles and publishes into the output folder.
 * The checks come before the build, so a wrong key or version costs no building time. Errors from
 * these steps end in one place, which prints the message and exits with 1.
 */
import { createPrivateKey, createPublicKey } from 'node:crypto';
import { readFileSync, rmSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { build } from './build.mjs';
import { assembleBuild } from './package.mjs';
import { FEED_FOLDERS, publishRelease } from './release/publishRelease.mjs';
import { setUpPackages } from './setup/setup.mjs';

const USAGE = `npm run release -- --key FILE [--rollout PERCENT] [--output FOLDER]
  --key      your private key; "openssl genpkey -algorithm ed25519 -out FILE" makes one. Keep it out of the project
  --rollout  how many of 100 installations may have the release by now; without it all
  --output   where the feed is written; without it out/release`;

/**
 * This and the constants around it must stay above the try block, which runs at once and uses
 * them; the functions further down are hoisted.
 */
const projectFolder = resolve(dirname(fileURLToPath(import.meta.url)), '..');
const assembledFolder = join(projectFolder, 'out/assembled');

try {
  const { privateKey, outputFolder, rolloutPercentage } = readOptions();
  // FEED_FOLDERS has an entry for each system with a feed, so on Linux the lookup gives undefined
  // and the release stops here.
  if (!FEED_FOLDERS[process.platform]) throw new Error('Releases are made on the systems that have a feed: macOS and Windows.');
  await setUpPackages();
  await checkRelease(privateKey);
  // Leftovers of a run that failed halfway would otherwise be packed into this release, since
  // publishing takes whatever files the folder holds.
  rmSync(assembledFolder, { recursive: true, force: true });
  assembleBuild(await build(), assembledFolder);
  const { file } = publishRelease({ assembledFolder, outputFolder, privateKey, rolloutPercentage, system: process.platform });
  rmSync(assembledFolder, { recursive: true });
  console.log(`${file} and its feed are in ${outputFolder}: put what is there at the root of "updateHost" in src/settings.ts.`);
} catch (error) {
  console.error(error.message);
  process.exit(1);
}

function readOptions() {
  const { key, output = join(projectFolder, 'out/release'), rollout = '100' } = readArguments();
  // Takes whole numbers from 0 to 100: "5" and "100" pass, "101", "-1" and "12.5" show the usage.
  if (!key || !/^(\d{1,2}|100)$/.test(rollout)) throw new Error(USAGE);
  return { privateKey: readKey(key), outputFolder: resolve(output), rolloutPercentage: Number(rollout) };
}

function readKey(file) {
  try {
    return createPrivateKey(readFileSync(file));
  } catch (error) {
    throw new Error(`${file} holds no private key: ${error.message}`);
  }
}

function readArguments() {
  const text = { type: 'string' };
  try {
    return parseArgs({ options: { key: text, output: text, rollout: text } }).values;
  } catch (error) {
    throw new Error(`${error.message}\n\n${USAGE}`);
  }
}

/** A key that doesn't fit, or a tag that says something else, would be found out by every installation at once. */
async function checkRelease(privateKey) {
  // The settings and the update code are TypeScript with the application's own imports, so Vite
  // loads them.
  const { runnerImport } = await import('vite');
  const load = async (file) => (await runnerImport(join(projectFolder, file))).module;
  const { settings } = await load('src/settings.ts');
  // Derives the public half from the private key, in the same base64 DER form that
  // settings.updateKey holds, so that plain text comparison will do.
  const publicKey = createPublicKey(privateKey).export({ type: 'spki', format: 'der' }).toString('base64');
  if (settings.updateKey !== publicKey)
    throw new Error(`Installed builds trust "updateKey" in src/settings.ts. For this key it has to be:\n${publicKey}`);
  const { readOfferedRelease } = await load('src/main/autoUpdater/hotpatch.ts');
  // The result is not used: the call matters for what it throws when the package description
  // doesn't make a valid release.
  readOfferedRelease(JSON.parse(readFileSync(join(projectFolder, 'package.json'), 'utf8')));
}
