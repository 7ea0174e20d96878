/*
 * Turns an assembled build into the two files of an update feed: a compressed archive, and a JSON
 * description with its hash and a signature. The archive is packed first because the description
 * carries its size and hash. An installation can thus check the description by its signature, and
 * the archive by the description.
 */
import { createHash, sign } from 'node:crypto';
import { mkdirSync, readFileSync, readdirSync, statSync, writeFileSync } from 'node:fs';
import { join, sep } from 'node:path';
import { gzipSync } from 'node:zlib';

export const FEED_FOLDERS = { darwin: 'updates/mac', win32: 'updates/win' };

/** Packs an assembled build and describes it under the publisher's signature, as installed ones look for it. */
export function publishRelease({ assembledFolder, outputFolder, privateKey, system, rolloutPercentage = 100 }) {
  const { name, version, hotpatchRevision, releaseTag } = JSON.parse(readFileSync(join(assembledFolder, 'package.json'), 'utf8'));
  const archive = pack(readFiles(assembledFolder));
  const release = {
    version,
    hotpatchRevision,
    releaseTag,
    system,
    architecture: process.arch,
    nodeModules: process.versions.modules,
    file: `${name}-${version}.${hotpatchRevision ?? 0}-${process.arch}.package`,
    size: archive.length,
    sha512: createHash('sha512').update(archive).digest('base64'),
    rolloutPercentage,
  };
  const text = JSON.stringify(release);
  // The null leaves the hashing to the key's own algorithm, as Ed25519 demands.
  const signature = sign(null, Buffer.from(text), privateKey).toString('base64');
  const folder = join(outputFolder, FEED_FOLDERS[system]);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, release.file), archive);
  // The signed text is stored as a string inside the JSON: parsed and written anew, it might
  // differ in a byte and no longer fit its signature.
  writeFileSync(join(folder, `${process.arch}.json`), JSON.stringify({ release: text, signature }, null, 2));
  return release;
}

function readFiles(folder) {
  return readdirSync(folder, { recursive: true })
    .sort()
    .filter((name) => statSync(join(folder, name)).isFile())
    .map((name) => ({ name: name.split(sep).join('/'), body: readFileSync(join(folder, name)) }));
}

/** The installed application takes it apart, see `src/main/autoUpdater/archive.ts`. */
export function pack(files) {
  // The first line lists names and sizes, and the bodies follow without separators. With sizes 2
  // and 3, the first body is bytes 0 to 1 after the line break and the second bytes 2 to 4.
  const list = files.map(({ name, body }) => ({ name, size: body.length }));
  return gzipSync(Buffer.concat([Buffer.from(`${JSON.stringify(list)}\n`), ...files.map(({ body }) => body)]), { level: 9 });
}
