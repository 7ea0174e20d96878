const folderOf = (file: string) => file.replace(/[/\\][^/\\]*$/, '');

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
    (file) => `Lumeto may not write to ${folderOf(file)}: allow your user to, and Lumeto can go on.`,
  ],
];

/** One sentence on why this file can't be used, and what to do; null for errors of another kind. */
export function explainCode(error: unknown, file: string): string | null {
  const code = String((error as { code?: unknown } | null)?.code ?? '');
  return CAUSES.find(([codes]) => codes.test(code))?.[1](file) ?? null;
}
