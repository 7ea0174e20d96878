import { createHash, createPrivateKey, createPublicKey, sign } from 'node:crypto';
import { mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { parseArgs } from 'node:util';
import { packArchive } from './archive.mjs';
import { build } from './build.mjs';
import { assembleBuild } from './package.mjs';
import { setUpPackages } from './setup.mjs';

const projectFolder = resolve(dirname(fileURLToPath(import.meta.url)), '..');
const FEED_FOLDERS = { darwin: 'updates/mac', win32: 'updates/win' };

/** Packs an assembled build and describes it under the publisher's signature, as installed ones look for it. */
export function publishRelease({ assembledFolder, outputFolder, privateKey, system, rolloutPercentage = 100, minimumSystemVersion }) {
  const { name, version, hotpatchRevision, releaseTag } = JSON.parse(readFileSync(join(assembledFolder, 'package.json'), 'utf8'));
  const archive = packArchive(readFiles(assembledFolder));
  const release = {
    version,
    hotpatchRevision,
    releaseTag,
    system,
    architecture: process.arch,
    minimumSystemVersion,
    nodeModules: process.versions.modules,
    file: `${name}-${version}.${hotpatchRevision ?? 0}-${process.arch}.tgz`,
    size: archive.length,
    sha512: createHash('sha512').update(archive).digest('base64'),
    rolloutPercentage,
  };
  const text = JSON.stringify(release);
  const signature = sign(null, Buffer.from(text), privateKey).toString('base64');
  const folder = join(outputFolder, FEED_FOLDERS[system]);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, release.file), archive);
  writeFileSync(join(folder, `${process.arch}.json`), JSON.stringify({ release: text, signature }, null, 2));
  return release;
}

function readFiles(folder) {
  return readdirSync(folder, { recursive: true })
    .sort()
    .map((name) => ({ name: name.split(sep).join('/'), path: join(folder, name) }))
    .filter(({ path }) => statSync(path).isFile())
    .map(({ name, path }) => ({ name, body: readFileSync(path), mode: statSync(path).mode & 0o111 ? 0o755 : 0o644 }));
}

/** A key that doesn't fit, or a tag that says something else, would be found out by every installation at once. */
async function checkRelease(privateKey) {
  const { runnerImport } = await import('vite');
  const load = async (file) => (await runnerImport(join(projectFolder, file))).module;
  const { settings } = await load('src/settings.ts');
  const publicKey = createPublicKey(privateKey).export({ type: 'spki', format: 'der' }).toString('base64');
  if (settings.updateKey !== publicKey) throw new Error(`Installed builds trust "updateKey" in src/settings.ts, which this key needs to be:\n${publicKey}`);
  const { readOfferedRelease } = await load('src/main/autoUpdater/hotpatch.ts');
  readOfferedRelease(JSON.parse(readFileSync(join(projectFolder, 'package.json'), 'utf8')));
}

function readKey(file) {
  if (!file) throw new Error('--key names the file with your private key. "openssl genpkey -algorithm ed25519 -out FILE" makes one; keep it out of the project.');
  return createPrivateKey(readFileSync(file));
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const text = { type: 'string' };
  const assembledFolder = mkdtempSync(join(tmpdir(), 'lumeto-release-'));
  try {
    const { values } = parseArgs({ options: { key: text, output: text, rollout: text, 'minimum-system': text } });
    const system = process.platform;
    if (!FEED_FOLDERS[system]) throw new Error('Releases are made on the systems that have a feed: macOS and Windows.');
    const privateKey = readKey(values.key);
    await setUpPackages();
    await checkRelease(privateKey);
    assembleBuild(await build(), assembledFolder);
    const outputFolder = resolve(values.output ?? join(projectFolder, 'out/release'));
    const { file } = publishRelease({
      assembledFolder,
      outputFolder,
      privateKey,
      system,
      rolloutPercentage: Number(values.rollout ?? 100),
      minimumSystemVersion: values['minimum-system'],
    });
    console.log(`${file} and its feed are in ${relative('.', outputFolder)}: put them at the root of the API host.`);
  } catch (error) {
    console.error(error.message);
    process.exitCode = 1;
  } finally {
    rmSync(assembledFolder, { recursive: true, force: true });
  }
}
