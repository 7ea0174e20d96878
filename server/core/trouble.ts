import { explainCode } from '#domain/diskTrouble';

/** The database was written by a version that knows more than this one. */
export class NewerDatabase extends Error {}

/** One sentence that says what is wrong with the server's data and what to do; null for every other error. */
export function explainTrouble(error: unknown, databaseFile: string): string | null {
  if (error instanceof NewerDatabase) return 'Your data was saved by a newer version of Lumeto: install that version again to open it.';
  return explainCode(error, databaseFile);
}

export function isDamage(error: unknown): boolean {
  return /^SQLITE_(CORRUPT|NOTADB)/.test(String((error as { code?: unknown } | null)?.code ?? ''));
}
