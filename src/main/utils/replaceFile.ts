import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

/** Written beside and renamed, so that a reader, or a crash, never meets half a file. */
export function replaceFile(file: string, text: string): void {
  const written = `${file}.new`;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(written, text, { mode: 0o600, flush: true });
  renameSync(written, file);
}
