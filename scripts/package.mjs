/*
 * Builds the application and lays it out as a folder that can be moved and started from there. The
 * main block sets up the packages, builds, clears the output folder and calls createInstallation,
 * which puts the assembled build under builds/first and the launcher's files beside it. The
 * release script shares assembleBuild, so a first installation and a later update get the same
 * contents.
 */
import { cpSync, rmSync, writeFileSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { build } from './build.mjs';
import { setUpPackages } from './setup/setup.mjs';

const projectFolder = resolve(dirname(fileURLToPath(import.meta.url)), '..');

/** What the built application still finds by its package's name, without what only its making needs. */
const PACKAGES = {
  'better-sqlite3': ['package.json', 'LICENSE', 'lib', 'build/Release/better_sqlite3.node'],
  bindings: ['package.json', 'LICENSE.md', 'bindings.js'],
  'file-uri-to-path': ['package.json', 'LICENSE', 'index.js'],
  x11: ['package.json', 'LICENSE', 'lib'],
};
/**
 * Matches what stays behind when the built folder is copied: a path ending in running- and digits,
 * such as running-12, or an .mjs file directly in a folder named build.
 */
const WORKSHOP_FILE = /[/\\](running-\d+|build[/\\][\w-]+\.mjs)$/;

/** Everything one build needs to run, in one folder. */
export function assembleBuild(builtFolder, folder) {
  cpSync(builtFolder, folder, { recursive: true, filter: (source) => !WORKSHOP_FILE.test(source) });
  for (const file of ['setup/browser.mjs', 'package/start.mjs']) cpSync(join(projectFolder, 'scripts', file), join(folder, basename(file)));
  for (const [name, parts] of Object.entries(PACKAGES))
    for (const part of parts)
      cpSync(join(projectFolder, 'node_modules', name, part), join(folder, 'node_modules', name, part), { recursive: true });
  // Its compiled parts fit no other.
  const { version, versions, platform, arch } = process;
  // versions.modules is the ABI number that native modules such as better_sqlite3.node are
  // compiled against.
  writeFileSync(join(folder, 'made-for.json'), JSON.stringify({ version, modules: versions.modules, platform, arch }));
}

/** An application that runs from its own folder, and can be updated there. */
export function createInstallation(builtFolder, folder) {
  assembleBuild(builtFolder, join(folder, 'builds/first'));
  const command = process.platform === 'win32' ? 'lumeto.cmd' : 'lumeto';
  for (const file of [`package/${command}`, 'package/launch.mjs', 'package/startBuild.mjs', 'setup/requireNode.mjs'])
    cpSync(join(projectFolder, 'scripts', file), join(folder, basename(file)));
  // The launcher reads current to find its folder under builds. Without startsLeft this first
  // build is not on trial.
  writeFileSync(join(folder, 'installation.json'), JSON.stringify({ current: 'first' }));
}

// Holds only when this module is the program being run, so importing assembleBuild elsewhere
// packages nothing.
if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  try {
    const folder = join(projectFolder, 'out/Lumeto');
    await setUpPackages();
    const builtFolder = await build();
    // Comes after the build, so a failed build leaves the earlier installation folder as it was.
    rmSync(folder, { recursive: true, force: true });
    createInstallation(builtFolder, folder);
    console.log(`Lumeto can be moved to its place: ${folder}`);
  } catch (error) {
    console.error(error.message);
    process.exit(1);
  }
}
