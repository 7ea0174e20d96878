import { appendFileSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';

export interface Log {
  info(text: string): void;
  error(text: string, reason: unknown): void;
}

const LARGEST_BYTES = 256 * 1024;

/** An installed application has no terminal to talk to, so what matters is also kept in a file. */
export function openLogFile(folder: string): Log {
  const file = join(folder, 'lumeto.log');
  const keep = (text: string): void => {
    try {
      if ((statSync(file, { throwIfNoEntry: false })?.size ?? 0) > LARGEST_BYTES) rmSync(file);
      appendFileSync(file, `${new Date().toISOString()} ${text}\n`, { mode: 0o600 });
    } catch {
      // A full disk, or a file that can't be written, must not keep anybody from starting.
    }
  };
  return {
    info(text) {
      console.info(text);
      keep(text);
    },
    error(text, reason) {
      console.error(text, reason);
      keep(`${text} ${reason instanceof Error ? reason.message : String(reason)}`);
    },
  };
}
