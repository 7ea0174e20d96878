import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

/** Written beside and renamed, so that a reader, or a crash, never meets half a file. */
export function replaceFile(file: string, text: string, mode = 0o600): void {
  const written = `${file}.new`;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(written, text, { mode, flush: true });
  renameSync(written, file);
}
