import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

type Surroundings = Pick<NodeJS.Process, 'version' | 'versions' | 'platform' | 'arch'>;

/** A packaged build holds compiled parts, and its server would end again and again under a Node that they don't fit. */
export function requireFittingNode(appPath: string, { version, versions, platform, arch }: Surroundings = process): void {
  const file = join(appPath, 'made-for.json');
  if (!existsSync(file)) return;
  const made = JSON.parse(readFileSync(file, 'utf8')) as { version: string; modules: string; platform: string; arch: string };
  if (made.platform !== platform || made.arch !== arch)
    throw new Error(`this copy was made for ${made.platform} on ${made.arch}, and this is ${platform} on ${arch}. Get one made for it.`);
  if (made.modules === versions.modules) return;
  const [wanted, present] = [made.version, version].map((text) => `Node ${parseInt(text.slice(1), 10)}`);
  throw new Error(`this copy was made for ${wanted}, and ${present} is installed. Install ${wanted}, or a copy made for ${present}.`);
}
