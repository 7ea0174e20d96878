import { createHash } from 'node:crypto';
import { readFileSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';

export const describeContent = (file) => createHash('sha256').update(readFileSync(file)).digest('hex');
export const describeDate = (_file, { mtimeMs, size }) => `${mtimeMs} ${size}`;

/** Another text whenever one of these files and folders is another one. Tests don't count. */
export function signSources(projectFolder, sources, describe) {
  const hash = createHash('sha256');
  const visit = (path) => {
    const stats = statSync(path, { throwIfNoEntry: false });
    if (stats?.isDirectory()) for (const name of readdirSync(path).sort()) visit(join(path, name));
    else if (stats && !path.endsWith('.test.ts')) hash.update(`${path} ${describe(path, stats)}\n`);
  };
  for (const source of sources) visit(join(projectFolder, source));
  return hash.digest('hex');
}
