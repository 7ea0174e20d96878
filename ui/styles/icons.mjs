/**
 * Writes icons.css with the icons that the page uses. Run `node ui/styles/icons.mjs` after using a
 * new one: any `icon-<name>` in markup, code or styles, where the name is Lucide's or one of those below.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const ownNames = {
  'bar-graph': 'chart-column',
  bin: 'trash-2',
  clear: 'x',
  contract: 'minimize-2',
  docs: 'book',
  down: 'chevron-down',
  edit: 'pencil',
  up: 'chevron-up',
  warning: 'triangle-alert',
};

const root = join(dirname(fileURLToPath(import.meta.url)), '..', '..');
const library = dirname(createRequire(import.meta.url).resolve('lucide-static/package.json'));
const available = new Set(readdirSync(join(library, 'icons')).map((file) => file.replace(/\.svg$/, '')));

function usedNames() {
  const names = new Set(['check']);
  for (const folder of ['ui', 'component']) {
    for (const file of readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })) {
      if (!/\.(ts|html|css)$/.test(file) || file.endsWith('icons.css')) continue;
      const text = readFileSync(join(root, folder, file), 'utf8');
      for (const [, name] of text.matchAll(/(?<![\w-])(?:--)?icon-([a-z][a-z0-9-]*)/g)) {
        if (available.has(ownNames[name] ?? name)) names.add(name);
      }
    }
  }
  return [...names].sort();
}

function dataAddress(name) {
  const drawing = readFileSync(join(library, 'icons', `${ownNames[name] ?? name}.svg`), 'utf8')
    .replace(/<!--.*?-->/gs, '')
    .replace(/\s+class="[^"]*"/, '')
    .replace('stroke-width="2"', 'stroke-width="1.8"')
    .replace('currentColor', 'black')
    .replace(/\s+/g, ' ')
    .replace(/ ?(\/?>) ?/g, '$1')
    .trim()
    .replaceAll('"', "'");
  return `url("data:image/svg+xml,${drawing.replace(/[%#<>]/g, encodeURIComponent)}")`;
}

const names = usedNames();
const classes = names.map((name) => `.icon-${name}`).join(', ');
const css = `/* Written by icons.mjs from Lucide's drawings (ISC licence). */
:root {
${names.map((name) => `  --icon-${name}: ${dataAddress(name)};`).join('\n')}
}

:where(${classes}) {
  display: inline-block;
  flex: none;
  width: 16px;
  height: 16px;
  background: currentColor;
  mask: var(--icon) center / contain no-repeat;
}

${names.map((name) => `.icon-${name} { --icon: var(--icon-${name}); }`).join('\n')}
`;
writeFileSync(join(root, 'ui/styles/icons.css'), css);
