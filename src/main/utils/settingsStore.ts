import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isPlainRecord, type PlainRecord } from '#bridge/checks/plainRecord';
import { replaceFile } from './replaceFile.ts';

/** A small persistent store; a dotted key names a member of a nested record. */
export interface SettingsStore {
  get(key: string): unknown;
  /** Throws, and changes nothing, when the file cannot be written. */
  set(key: string, value: unknown): void;
}

/** One store for each file, so that no handle writes back what another one has changed since. */
const openStores = new Map<string, SettingsStore>();

export function openSettingsStore(folder: string, name: string): SettingsStore {
  const file = join(folder, `${name}.json`);
  const store = openStores.get(file) ?? createStore(file);
  openStores.set(file, store);
  return store;
}

function createStore(file: string): SettingsStore {
  let settings = readSettings(file);
  return {
    get: (key) => key.split('.').reduce<unknown>(readMember, settings),
    set(key, value) {
      const changed = withMember(settings, key.split('.'), value);
      replaceFile(file, `${JSON.stringify(changed, null, 2)}\n`);
      settings = changed;
    },
  };
}

function readMember(record: unknown, part: string): unknown {
  return isPlainRecord(record) && Object.hasOwn(record, part) ? record[part] : undefined;
}

function withMember(record: PlainRecord, [part = '', ...rest]: string[], value: unknown): PlainRecord {
  const member = record[part];
  return { ...record, [part]: rest.length === 0 ? value : withMember(isPlainRecord(member) ? member : {}, rest, value) };
}

function readSettings(file: string): PlainRecord {
  try {
    const settings: unknown = JSON.parse(readFileSync(file, 'utf8'));
    return isPlainRecord(settings) ? settings : {};
  } catch (error) {
    const isNew = (error as NodeJS.ErrnoException).code === 'ENOENT';
    if (!isNew) console.warn(`Settings in ${file} are unreadable, starting with the defaults:`, error);
    return {};
  }
}
