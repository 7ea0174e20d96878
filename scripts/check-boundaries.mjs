import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

const projectFolder = resolve(dirname(fileURLToPath(import.meta.url)), '..');

/** What each folder may import besides itself; the longest folder that holds a file counts. */
const RIGHTS = {
  'src/settings.ts': [],
  domain: [],
  'src/bridge': ['domain', 'src/settings.ts'],
  'src/main': [
    'domain/diskTrouble.ts',
    'domain/fileText.ts',
    'src/bridge',
    'src/settings.ts',
    'src/main/platform/index.ts',
    'src/main/platform/types.ts',
    'src/main/platform/emitter.ts',
  ],
  'src/main/platform': ['src/settings.ts', 'src/bridge/channels.ts'],
  'ui/core': ['domain', 'src/bridge', 'src/settings.ts', 'package.json'],
  'component/containers': ['ui/core', 'domain'],
  /** The page's entry puts everything together. */
  ui: ['ui/core', 'component/containers', 'domain', 'src/settings.ts'],
  server: ['domain', 'src/settings.ts', 'server/bankPayments'],
  /** Below the banks and their review, which both bring it payments. */
  'server/bankPayments': [
    'domain',
    'server/activity',
    'server/brokerage',
    'server/config',
    'server/core',
    'server/ledger',
    'server/merchants',
    'server/planning',
  ],
  'server/bankPayments/testing': ['domain', 'server'],
};
const HOMES = Object.keys(RIGHTS).sort((a, b) => b.length - a.length);
const IMPORT = /\b(?:from|import)\s*\(?\s*(['"])([^'"]+)\1/g;

const aliases = Object.entries(JSON.parse(readFileSync(join(projectFolder, 'package.json'), 'utf8')).imports);

const isInside = (path, folder) => path === folder || path.startsWith(`${folder}/`);
const homeOf = (path) => HOMES.find((home) => isInside(path, home));

function resolveImport(file, name) {
  if (name.startsWith('.'))
    return relative(projectFolder, resolve(projectFolder, dirname(file), name))
      .split(sep)
      .join('/');
  for (const [alias, target] of aliases) {
    const start = alias.replace('*', '');
    if (name === alias || (alias.endsWith('*') && name.startsWith(start))) return target.slice(2).replace('*', name.slice(start.length));
  }
  return null;
}

const mistakes = [];
const sources = ['src', 'domain', 'ui', 'component', 'server'].flatMap((folder) =>
  readdirSync(join(projectFolder, folder), { recursive: true }).map((name) => `${folder}/${name.split(sep).join('/')}`),
);
for (const file of sources.filter((name) => name.endsWith('.ts') && !name.endsWith('.test.ts'))) {
  const home = homeOf(file);
  if (!home) continue;
  for (const [, , name] of readFileSync(join(projectFolder, file), 'utf8').matchAll(IMPORT)) {
    const target = resolveImport(file, name);
    const isAllowed = target === null || homeOf(target) === home || RIGHTS[home].some((right) => isInside(target, right));
    if (!isAllowed) mistakes.push(`${file} may not import ${name}`);
  }
}

if (mistakes.length > 0) {
  console.error(
    `${mistakes.join('\n')}\n\n${mistakes.length} imports reach where their folder has no business: see the table in ${relative(projectFolder, fileURLToPath(import.meta.url))}.`,
  );
  process.exit(1);
}
