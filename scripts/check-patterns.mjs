import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseSync } from 'vite';
import { isExponential } from './check-patterns/ambiguity.mjs';

const projectFolder = resolve(dirname(fileURLToPath(import.meta.url)), '..');
/** Without a loop around a group no pattern takes for ever, and few files have one. */
const HAS_LOOP = /\)(?:[*+]|\{\d+,\})/;

/** The text of a string, with those of its file that it is put together from; null for anything else. */
function textOf(node, constants) {
  if (node?.type === 'Literal' && typeof node.value === 'string') return node.value;
  if (node?.type === 'Identifier') return textOf(constants.get(node.name), constants);
  if (node?.type !== 'TemplateLiteral') return null;
  return node.quasis.map(({ value }, index) => value.cooked + (textOf(node.expressions[index], constants) ?? '')).join('');
}

function findPatterns(file, text) {
  const found = [];
  const constants = new Map();
  const walk = (node) => {
    if (!node || typeof node !== 'object') return;
    if (node.type === 'VariableDeclarator' && node.init) constants.set(node.id.name, node.init);
    if (node.regex) found.push({ ...node.regex, start: node.start });
    if (node.type === 'NewExpression' && node.callee.name === 'RegExp') {
      const [pattern, flags] = node.arguments.map((each) => textOf(each, constants));
      if (pattern) found.push({ pattern, flags: flags ?? '', start: node.start });
    }
    for (const value of Object.values(node)) walk(value);
  };
  walk(parseSync(file, text).program);
  return found;
}

const mistakes = [];
const sources = ['src', 'domain', 'ui', 'component', 'server', 'scripts'].flatMap((folder) =>
  readdirSync(join(projectFolder, folder), { recursive: true }).map((name) => `${folder}/${name.split(sep).join('/')}`),
);
for (const file of sources.filter((name) => /(?<!\.test)\.(?:ts|mjs)$/.test(name))) {
  const text = readFileSync(join(projectFolder, file), 'utf8');
  if (!HAS_LOOP.test(text)) continue;
  for (const { pattern, flags, start } of findPatterns(file, text))
    if (HAS_LOOP.test(pattern) && isExponential(pattern, flags))
      mistakes.push(`${file}:${text.slice(0, start).split('\n').length} /${pattern}/${flags}`);
}

if (mistakes.length > 0) {
  console.error(
    `${mistakes.join('\n')}\n\nWith each further letter such a pattern takes twice as long: let every letter fit in one way only.`,
  );
  process.exit(1);
}
