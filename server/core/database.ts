import { closeSync, copyFileSync, existsSync, linkSync, openSync, renameSync, rmSync } from 'node:fs';
import Database from 'better-sqlite3';
import { stepOrder } from './stepOrder';
import { NewerDatabase } from './trouble';

export type Store = Database.Database;

type StepName = (typeof stepOrder)[number];

/** One step of a field's tables. A step that has shipped is never edited: add another. */
export interface Migration<Name extends string = StepName> {
  name: Name;
  sql: string;
  /** What the step needs beside SQL's own. */
  functions?: Record<string, (text: string) => string>;
}

/** A new database goes the way that those of earlier versions have gone, through whichever fields it leads. */
export function inOrder(migrations: readonly Migration[]): Migration[] {
  return migrations.toSorted((one, other) => stepOrder.indexOf(one.name) - stepOrder.indexOf(other.name));
}

/** Opens the server's one file and brings its tables up to date; `:memory:` for tests. */
export function openStore(file: string, migrations: readonly Migration<string>[], { isSuspect = false, hasGoneBack = false } = {}): Store {
  try {
    return openFile(file, migrations, isSuspect);
  } catch (error) {
    if (!hasGoneBack || !(error instanceof NewerDatabase) || !takeCopyBack(file, migrations)) throw error;
    return openFile(file, migrations, isSuspect);
  }
}

function openFile(file: string, migrations: readonly Migration<string>[], isSuspect: boolean): Store {
  if (file !== ':memory:') closeSync(openSync(file, 'a', 0o600));
  const store = new Database(file);
  try {
    store.pragma('journal_mode = WAL');
    store.pragma('foreign_keys = ON');
    // What was accepted survives a power cut.
    store.pragma('synchronous = FULL');
    store.pragma('busy_timeout = 2000');
    if (isSuspect) requireSoundness(store);
    migrate(store, file, migrations);
    return store;
  } catch (error) {
    store.close();
    throw error;
  }
}

/** Reads all of it, which takes too long for every start. */
function requireSoundness(store: Store): void {
  const findings = store.pragma('integrity_check(1)', { simple: true });
  if (findings !== 'ok') throw new Database.SqliteError(String(findings), 'SQLITE_CORRUPT');
}

/** All steps or none: half of an update would fit neither version. */
function migrate(store: Store, file: string, migrations: readonly Migration<string>[]): void {
  store.exec('CREATE TABLE IF NOT EXISTS migrations (name TEXT PRIMARY KEY, applied_at TEXT NOT NULL) STRICT');
  const applied = new Set(store.prepare('SELECT name FROM migrations').pluck().all());
  const missing = migrations.filter(({ name }) => !applied.has(name));
  if (applied.size > migrations.length - missing.length) throw new NewerDatabase();
  if (missing.length === 0) return;
  if (applied.size > 0 && file !== ':memory:') keepCopy(store, file);
  const remember = store.prepare('INSERT INTO migrations (name, applied_at) VALUES (?, ?)');
  store.transaction(() => {
    for (const step of missing) {
      takeStep(store, step);
      remember.run(step.name, new Date().toISOString());
    }
  })();
}

export function takeStep(store: Store, { sql, functions = {} }: Omit<Migration, 'name'>): void {
  for (const [name, run] of Object.entries(functions)) store.function(name, run);
  store.exec(sql);
}

/** The latest first. An update may follow one that never got up, and then only the copy from before both fits the last version that did. */
const copiesOf = (file: string) => [`${file}.before-update`, `${file}.before-update.older`] as const;
const unfinishedCopyOf = (file: string) => `${file}.before-update.new`;
const newerOf = (file: string) => `${file}.newer`;

/** For whoever wants to go back to the version before. */
function keepCopy(store: Store, file: string): void {
  const [copy, older] = copiesOf(file);
  const fresh = unfinishedCopyOf(file);
  try {
    closeSync(openSync(fresh, 'w', 0o600));
    // Unlike a copy of the file it holds also what waits in the log, and is on the disk before the update is.
    store.prepare('VACUUM INTO ?').run(fresh);
  } catch (error) {
    // Half a copy would only keep a full disk full.
    rmSync(fresh, { force: true });
    throw error;
  }
  if (existsSync(copy)) renameSync(copy, older);
  renameSync(fresh, copy);
}

/** The newer version never answered anybody, so nothing was entered since. What it has made of the data stays beside it. */
function takeCopyBack(file: string, migrations: readonly Migration<string>[]): boolean {
  const known = new Set(migrations.map(({ name }) => name));
  const copy = copiesOf(file).find((one) => existsSync(one) && namesIn(one).every((name) => known.has(name)));
  if (!copy) return false;
  keepBeside(file, newerOf(file));
  // What belongs to the one file would damage the other.
  for (const one of [file, copy]) for (const ending of ['-wal', '-shm']) rmSync(one + ending, { force: true });
  renameSync(copy, file);
  return true;
}

function namesIn(file: string): string[] {
  const store = new Database(file, { readonly: true });
  try {
    return store.prepare<[], string>('SELECT name FROM migrations').pluck().all();
  } finally {
    store.close();
  }
}

/** A second name takes no room: a full disk may be what the update failed of. Not every disk knows such names. */
function keepBeside(file: string, name: string): void {
  rmSync(name, { force: true });
  try {
    linkSync(file, name);
  } catch {
    copyFileSync(file, name);
  }
}

/** Deleted rows stay in the file until something else needs their place, and in its copies for good. */
export function eraseDeleted(store: Store): void {
  store.exec('VACUUM');
  store.pragma('wal_checkpoint(TRUNCATE)');
  if (store.memory) return;
  const copies = [...copiesOf(store.name), unfinishedCopyOf(store.name), newerOf(store.name)];
  for (const copy of copies) rmSync(copy, { force: true });
}

const statements = new WeakMap<Store, Map<string, Database.Statement<unknown[]>>>();

/** A statement that is asked for again and again is prepared once. Its text has to be one of a few. */
export function statementOf(store: Store, sql: string): Database.Statement<unknown[]> {
  const known = statements.get(store) ?? new Map<string, Database.Statement<unknown[]>>();
  statements.set(store, known);
  let statement = known.get(sql);
  if (!statement) known.set(sql, (statement = store.prepare(sql)));
  return statement;
}
