import { dirname } from 'node:path';

/** The database was written by a version that knows more than this one. */
export class NewerDatabase extends Error {}

/** Error codes of the file system and the database, by how they begin. */
const CAUSES: [codes: RegExp, explain: (file: string) => string][] = [
  [/^(ENOSPC|EDQUOT|SQLITE_FULL|SQLITE_IOERR_(WRITE|SHMSIZE))/, () => 'The disk is full: free some space, and Lumeto can save again.'],
  [/^SQLITE_(BUSY|LOCKED)/, (file) => `Another program is using ${file}: close it, and Lumeto can go on.`],
  [
    /^SQLITE_(CORRUPT|NOTADB)/,
    (file) => `${file} is damaged: put a backup of its folder in the folder’s place, or move the folder away to start with empty books.`,
  ],
  [
    /^(EACCES|EPERM|EROFS|SQLITE_(READONLY|CANTOPEN|PERM))/,
    (file) => `Lumeto may not write to ${dirname(file)}: allow your user to, and Lumeto can go on.`,
  ],
];

/** One sentence that says what is wrong with the server's data and what to do; null for every other error. */
export function explainTrouble(error: unknown, databaseFile: string): string | null {
  if (error instanceof NewerDatabase) return 'Your data was saved by a newer version of Lumeto: install that version again to open it.';
  const code = String((error as { code?: unknown } | null)?.code ?? '');
  return CAUSES.find(([codes]) => codes.test(code))?.[1](databaseFile) ?? null;
}

export function isDamage(error: unknown): boolean {
  return /^SQLITE_(CORRUPT|NOTADB)/.test(String((error as { code?: unknown } | null)?.code ?? ''));
}
