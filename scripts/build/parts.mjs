import { cpSync, existsSync, writeFileSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'vite';
import { keptDictionary } from './dictionary/keptDictionary.mjs';
import { listLicences } from './licences.mjs';

const KEPT_PACKAGES = ['better-sqlite3', 'x11'];
const UPDATE_PAGE = 'src/main/autoUpdater/page';

/** The page, the host, the API server, and the scripts that run in the page before it. */
export async function buildParts(projectFolder, folder) {
  const shared = { root: projectFolder, logLevel: 'warn' };
  await build({ ...shared, configFile: join(projectFolder, 'vite.config.ts'), build: { outDir: join(folder, 'dist') } });
  await buildForNode(projectFolder, folder, { main: 'src/main/main.ts', server: 'server/main.ts' });
  await build(forPage(shared, folder, 'bridge', 'src/bridge/script.ts'));
  await build(forPage(shared, folder, 'desktop', 'src/main/platform/page/desktopPage.ts'));
  const updateWindow = join(folder, 'autoUpdater');
  await build({ configFile: join(projectFolder, UPDATE_PAGE, 'vite.config.ts'), build: { outDir: updateWindow } });
  await build(forPage(shared, updateWindow, 'bridge', `${UPDATE_PAGE}/bridge.ts`));
  cpSync(keptDictionary(projectFolder), join(folder, 'dictionaries'), { recursive: true });
  writeFileSync(join(folder, 'licences.txt'), listLicences(projectFolder));
  const { name, version, hotpatchRevision, releaseTag } = JSON.parse(readFileSync(join(projectFolder, 'package.json'), 'utf8'));
  writeFileSync(join(folder, 'package.json'), JSON.stringify({ name, version, hotpatchRevision, releaseTag, type: 'module' }));
  if (existsSync(join(projectFolder, 'build'))) cpSync(join(projectFolder, 'build'), join(folder, 'build'), { recursive: true });
}

/** `input`: the programs by name, each with the file it begins with. */
export async function buildForNode(projectFolder, folder, input) {
  await build({
    root: projectFolder,
    logLevel: 'warn',
    configFile: false,
    publicDir: false,
    // Rises from build to build: pages keep the guides of the highest one.
    define: { BUILD_NUMBER: String(Math.floor(Date.now() / 1000)) },
    ssr: { noExternal: true, external: KEPT_PACKAGES, target: 'node' },
    build: {
      ssr: true,
      target: 'node20',
      outDir: folder,
      emptyOutDir: false,
      minify: false,
      rollupOptions: { input, output: { format: 'es', entryFileNames: '[name].js', chunkFileNames: 'parts/[name]-[hash].js' } },
    },
  });
}

function forPage(shared, folder, name, input) {
  return {
    ...shared,
    configFile: false,
    publicDir: false,
    build: {
      target: 'chrome120',
      outDir: folder,
      emptyOutDir: false,
      rollupOptions: { input: { [name]: input }, output: { format: 'iife', entryFileNames: '[name].js' } },
    },
  };
}
