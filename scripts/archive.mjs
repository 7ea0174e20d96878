import { gzipSync } from 'node:zlib';

const BLOCK = 512;
const REGULAR_FILE = '0';

/** Packs files the way `tar -z` does, without a trace of who packed them and when. */
export function packArchive(files) {
  const blocks = files.flatMap(({ name, body, mode = 0o644, type = REGULAR_FILE }) => [
    header(name, body.length, mode, type),
    body,
    Buffer.alloc((BLOCK - (body.length % BLOCK)) % BLOCK),
  ]);
  return gzipSync(Buffer.concat([...blocks, Buffer.alloc(2 * BLOCK)]), { level: 9 });
}

function header(name, size, mode, type) {
  const block = Buffer.alloc(BLOCK);
  const octal = (value, length) => value.toString(8).padStart(length - 1, '0');
  const [folder, ending] = splitName(name);
  block.write(ending, 0);
  block.write(octal(mode, 8), 100);
  block.write(octal(0, 8), 108);
  block.write(octal(0, 8), 116);
  block.write(octal(size, 12), 124);
  block.write(octal(0, 12), 136);
  block.fill(' ', 148, 156);
  block.write(type, 156);
  block.write('ustar\x0000', 257);
  block.write(folder, 345);
  block.write(octal(block.reduce((sum, byte) => sum + byte, 0), 7), 148);
  return block;
}

/** The format has 155 bytes for the folder and 100 for what follows. */
function splitName(name) {
  if (Buffer.byteLength(name) <= 100) return ['', name];
  for (let slash = name.indexOf('/'); slash >= 0; slash = name.indexOf('/', slash + 1)) {
    const parts = [name.slice(0, slash), name.slice(slash + 1)];
    if (Buffer.byteLength(parts[0]) <= 155 && Buffer.byteLength(parts[1]) <= 100) return parts;
  }
  throw new Error(`The name of ${name} is too long for an archive`);
}
