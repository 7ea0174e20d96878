import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';

const BLOCK = 512;
const REGULAR_FILE = '0';
/** No empty, "." or ".." parts, no drives, no backslashes, nothing that a system reads in its own way. */
const SAFE_NAME = /^(?!.*(^|\/)\.{0,2}(\/|$))[\w@+. /-]+$/;

/** Writes the files of a packed folder into a new one. Knows plain files alone, and refuses everything else. */
export async function unpack(archive: Buffer, folder: string): Promise<void> {
  const content = await promisify<Buffer, Buffer>(gunzip)(archive);
  await Promise.all(
    [...readEntries(content)].map(async ({ name, mode, body }) => {
      const file = join(folder, name);
      await mkdir(dirname(file), { recursive: true });
      await writeFile(file, body, { flag: 'wx', flush: true, mode: mode & 0o111 ? 0o755 : 0o644 });
    }),
  );
}

function* readEntries(content: Buffer): Generator<{ name: string; mode: number; body: Buffer }> {
  for (let start = 0; start + BLOCK <= content.length; ) {
    const header = content.subarray(start, start + BLOCK);
    if (header.every((byte) => byte === 0)) return;
    const text = (from: number, length: number): string => header.toString('utf8', from, from + length).split('\0', 1)[0] ?? '';
    const [prefix, ending] = [text(345, 155), text(0, 100)];
    const name = prefix ? `${prefix}/${ending}` : ending;
    const size = parseInt(text(124, 12), 8);
    const body = content.subarray(start + BLOCK, start + BLOCK + size);
    if (text(156, 1) !== REGULAR_FILE || !SAFE_NAME.test(name) || body.length !== size)
      throw new Error(`The package holds something that is no plain file of its own: "${name}"`);
    yield { name, mode: parseInt(text(100, 8), 8), body };
    start += BLOCK + Math.ceil(size / BLOCK) * BLOCK;
  }
  throw new Error('The package ends too early');
}
