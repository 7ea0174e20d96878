import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';

/** No part begins with a dot, and none means a drive. */
const SAFE_NAME = /^[\w@][\w@+.-]*(\/[\w@][\w@+.-]*)*$/;

/** A package lists names and sizes in its first line; the files themselves follow one after the other. */
export async function unpack(archive: Buffer, folder: string): Promise<void> {
  const content = await promisify<Buffer, Buffer>(gunzip)(archive);
  let start = content.indexOf('\n') + 1;
  const files = JSON.parse(content.toString('utf8', 0, start)) as { name: string; size: number }[];
  for (const { name, size } of files) {
    if (!SAFE_NAME.test(name)) throw new Error(`The package holds a file for elsewhere: "${name}"`);
    const file = join(folder, name);
    await mkdir(dirname(file), { recursive: true, mode: 0o755 });
    await writeFile(file, content.subarray(start, (start += size)), { flag: 'wx', flush: true, mode: 0o644 });
  }
}
