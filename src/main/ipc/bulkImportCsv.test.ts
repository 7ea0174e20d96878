import { appendFileSync, mkdirSync, mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { FileChoice } from '../platform/types.ts';
import { configureTrustedRenderer, setTrustedRendererWindow } from '../security/trustedRenderer.ts';
import { FakePlatform, FakeWindow } from '../testing/fakePlatform.ts';
import { memoryStore } from '../testing/memoryStore.ts';
import { BULK_IMPORT_MAX_CSV_BYTES, registerBulkImportCsvDialog } from './bulkImportCsv.ts';

const race = vi.hoisted(() => ({ afterMeasuring: () => {} }));
vi.mock('node:fs/promises', async (load) => {
  const files = await load<typeof import('node:fs/promises')>();
  const stat = async (path: string) => {
    const details = await files.stat(path);
    race.afterMeasuring();
    return details;
  };
  return { ...files, stat };
});

let platform: FakePlatform;
let window: FakeWindow;
let folder: string;
let choices: FileChoice[];
let answer: () => Promise<string | null>;

const open = () => platform.bridge.invoke(window, 'bulk-import:open-csv');

function write(name: string, content: string | Buffer): string {
  writeFileSync(join(folder, name), content);
  return join(folder, name);
}

function register(store = memoryStore()): ReturnType<typeof memoryStore> {
  registerBulkImportCsvDialog(platform, store);
  return store;
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'lumeto-csv-'));
  platform = new FakePlatform();
  window = new FakeWindow();
  configureTrustedRenderer({ isPackaged: true });
  setTrustedRendererWindow(window);
  choices = [];
  race.afterMeasuring = () => {};
  answer = async () => null;
  platform.userFolder = async (name) => join(folder, name);
  platform.chooseFile = async (_window, choice) => {
    choices.push(choice);
    return answer();
  };
});
afterEach(() => rmSync(folder, { recursive: true }));

test('hands over the text of the picked file, without its byte-order mark', async () => {
  register();
  const path = write('Export März.CSV', '\uFEFFDate,Amount\n01/12/2026,£4.50\n');
  answer = async () => path;
  expect(await open()).toEqual({ file: { name: 'Export März.CSV', size: 33, text: 'Date,Amount\n01/12/2026,£4.50\n' } });

  const wide = Buffer.from('\uFEFFDate,Zoë\n', 'utf16le');
  for (const content of [wide, Buffer.from(wide).swap16()]) {
    const spreadsheet = write('spreadsheet.csv', content);
    answer = async () => spreadsheet;
    expect(await open()).toMatchObject({ file: { text: 'Date,Zoë\n' } });
  }
});

test('refuses in words what is no CSV file, too large or unreadable', async () => {
  const store = register();
  const large = write('large.csv', '');
  truncateSync(large, BULK_IMPORT_MAX_CSV_BYTES);
  answer = async () => large;
  expect(await open()).toMatchObject({ file: { size: BULK_IMPORT_MAX_CSV_BYTES } });
  expect(store.values.lastCsvDirectory).toBe(folder);

  appendFileSync(large, ',');
  mkdirSync(join(folder, 'folder.csv'));
  const refusals: [path: string, error: string][] = [
    [large, 'Choose a CSV file smaller than 10 MB.'],
    [write('report.txt', 'a,b'), 'Choose a CSV file.'],
    [join(folder, 'folder.csv'), 'Choose a CSV file.'],
    [join(folder, 'gone.csv'), 'Unable to open this CSV file.'],
  ];
  for (const [path, error] of refusals) {
    answer = async () => path;
    expect(await open()).toEqual({ error });
  }
  answer = () => Promise.reject(new Error('No dialog'));
  expect(await open()).toEqual({ error: 'Unable to open this CSV file.' });
});

test('finds out when the file changes after it was measured', async () => {
  register();
  const path = write('bank.csv', 'a,b');
  answer = async () => path;
  race.afterMeasuring = () => truncateSync(path, BULK_IMPORT_MAX_CSV_BYTES + 1);
  expect(await open()).toEqual({ error: 'Choose a CSV file smaller than 10 MB.' });
  truncateSync(path, 3);
  race.afterMeasuring = () => rmSync(path);
  expect(await open()).toEqual({ error: 'Unable to open this CSV file.' });
});

test('opens where the last file was, else in the downloads, else in the documents', async () => {
  const exports = join(folder, 'exports');
  mkdirSync(exports);
  const store = register(memoryStore({ lastCsvDirectory: exports }));
  await open();
  rmSync(exports, { recursive: true });
  mkdirSync(join(folder, 'downloads'));
  await open();
  rmSync(join(folder, 'downloads'), { recursive: true });
  await open();
  expect(choices.map((choice) => choice.folder)).toEqual([exports, join(folder, 'downloads'), join(folder, 'documents')]);

  store.set = () => {
    throw new Error('No space left');
  };
  const path = write('bank.csv', 'a');
  answer = async () => path;
  expect(await open()).toMatchObject({ file: { text: 'a' } });
  await open();
  expect(choices.at(-1)?.folder).toBe(folder);
});

test('opens one dialog at a time', async () => {
  register();
  let close = (): void => {};
  answer = () => new Promise((resolve) => (close = () => resolve(null)));
  const first = open();
  await expect.poll(() => choices.length).toBe(1);
  expect(await open()).toEqual({ cancelled: true });
  close();
  expect(await first).toEqual({ cancelled: true });
  void open();
  await expect.poll(() => choices.length).toBe(2);
});
