import { existsSync, mkdirSync, readFileSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { describeContent, describeDate, signSources } from './build/sources.mjs';
import { isAlive, withLock } from './setup/lock.mjs';

const projectFolder = resolve(dirname(fileURLToPath(import.meta.url)), '..');
const outFolder = join(projectFolder, 'out');
const INPUTS = [
  'build',
  'component',
  'domain',
  'scripts/build',
  'server',
  'src',
  'ui',
  'index.html',
  'package-lock.json',
  'package.json',
  'vite.config.ts',
];
const KEPT_BUILDS = 3;
const RUNNING = 'running-';

/**
 * Answers the folder that holds the application as its sources are now. Every build has a
 * folder of its own, and keeps it for as long as a process runs from it.
 */
export async function build() {
  // A run of the tests stays with the build it began with.
  const folder = process.env.LUMETO_BUILD ?? (await buildIfChanged());
  const mark = join(folder, `${RUNNING}${process.pid}`);
  writeFileSync(mark, '');
  process.once('exit', () => rmSync(mark, { force: true }));
  return folder;
}

async function buildIfChanged() {
  const known = readState();
  const signature = signSources(projectFolder, INPUTS, describeDate);
  const isCurrent = known?.signature === signature && existsSync(join(outFolder, known.name));
  return isCurrent ? join(outFolder, known.name) : withLock(join(outFolder, 'build.lock'), () => buildSources(signature));
}

async function buildSources(signature) {
  const name = signSources(projectFolder, INPUTS, describeContent).slice(0, 12);
  const folder = join(outFolder, name);
  if (!existsSync(folder)) {
    console.log('Building Lumeto …');
    const unfinished = join(outFolder, 'unfinished');
    rmSync(unfinished, { recursive: true, force: true });
    try {
      const { buildParts } = await import('./build/parts.mjs');
      await buildParts(projectFolder, unfinished);
      renameSync(unfinished, folder);
    } finally {
      rmSync(unfinished, { recursive: true, force: true });
    }
  }
  writeFileSync(join(outFolder, 'state.json'), JSON.stringify({ signature, name }));
  removeOldBuilds(name);
  return folder;
}

function readState() {
  try {
    return JSON.parse(readFileSync(join(outFolder, 'state.json'), 'utf8'));
  } catch {
    return null;
  }
}

function removeOldBuilds(current) {
  const builds = readdirSync(outFolder, { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && /^[0-9a-f]{12}$/.test(entry.name) && entry.name !== current)
    .map(({ name }) => join(outFolder, name))
    .filter((folder) => !isRunning(folder))
    .sort((a, b) => statSync(b).mtimeMs - statSync(a).mtimeMs);
  for (const folder of builds.slice(KEPT_BUILDS)) rmSync(folder, { recursive: true, force: true });
}

function isRunning(folder) {
  return readdirSync(folder).some((name) => name.startsWith(RUNNING) && isAlive(Number(name.slice(RUNNING.length))));
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  mkdirSync(outFolder, { recursive: true });
  console.log(await build());
}
