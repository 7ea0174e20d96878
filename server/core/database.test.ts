import { existsSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { eraseDeleted, openStore, type Migration } from './database';
import { explainTrouble, isDamage } from './trouble';

type Step = Migration<string>;

const first: Step = { name: 'books-1', sql: "CREATE TABLE books (title TEXT); INSERT INTO books VALUES ('Emma');" };
const second: Step = { name: 'books-2', sql: 'ALTER TABLE books ADD COLUMN year INTEGER;' };
const third: Step = { name: 'books-4', sql: 'ALTER TABLE books ADD COLUMN pages INTEGER;' };
const broken: Step = { name: 'books-3', sql: 'ALTER TABLE shelves ADD COLUMN width INTEGER;' };

function newFile(): string {
  const folder = mkdtempSync(join(tmpdir(), 'lumeto-database-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return join(folder, 'lumeto.db');
}

const columns = (file: string, migrations: Step[]) => {
  const store = openStore(file, migrations);
  const names = store.prepare('SELECT name FROM pragma_table_info(?)').pluck().all('books');
  store.close();
  return names;
};

test('an update happens whole or not at all, leaves a copy of what was, and cannot be opened by the version before', () => {
  const file = newFile();
  columns(file, [first]);
  expect(existsSync(`${file}.before-update`)).toBe(false);
  expect(() => openStore(file, [first, second, broken])).toThrow('shelves');
  expect(columns(file, [first])).toEqual(['title']);
  expect(columns(file, [first, second])).toEqual(['title', 'year']);
  expect(columns(`${file}.before-update`, [first])).toEqual(['title']);
  const refusal = refusalOf(() => openStore(file, [first]));
  expect(explainTrouble(refusal, file)).toContain('newer version');
});

test('after an update that failed the version before opens its own data again, and only then', () => {
  const file = newFile();
  columns(file, [first]);
  columns(file, [first, second]);
  const open = () => openStore(file, [first], { hasGoneBack: true });
  open().close();
  expect([columns(file, [first]), columns(`${file}.newer`, [first, second])]).toEqual([['title'], ['title', 'year']]);
  const again = openStore(file, [first]);
  again.exec("INSERT INTO books VALUES ('Persuasion')");
  again.close();
  // The second update comes before the first has ever got up.
  columns(file, [first, second]);
  columns(file, [first, second, third]);
  const store = open();
  expect(store.prepare('SELECT * FROM books').pluck().all()).toEqual(['Emma', 'Persuasion']);
  eraseDeleted(store);
  store.close();
  expect(readdirSync(dirname(file)), 'nothing deleted stays in a copy').toEqual(['lumeto.db']);
  columns(file, [first, second]);
  expect(
    explainTrouble(
      refusalOf(() => openStore(file, [first])),
      file,
    ),
  ).toContain('newer version');
});

test('damage is named, also where only a whole look finds it', () => {
  const file = newFile();
  columns(file, [first, second]);
  const PAGE_BYTES = 4096;
  const pages = readFileSync(file);
  writeFileSync(file, pages.fill(7, PAGE_BYTES, 3 * PAGE_BYTES));
  const refusals = [() => openStore(file, [first, second], { isSuspect: true })];
  writeFileSync(`${file}.2`, 'no database at all'.repeat(99));
  refusals.push(() => openStore(`${file}.2`, [first]));
  for (const refusal of refusals.map(refusalOf))
    expect([isDamage(refusal), explainTrouble(refusal, file)]).toEqual([true, expect.stringContaining(`${file} is damaged`)]);
});

function refusalOf(open: () => unknown): unknown {
  try {
    return open();
  } catch (error) {
    return error;
  }
}
