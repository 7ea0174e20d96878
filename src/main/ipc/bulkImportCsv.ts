/*
 * Answers the bridge's request for a CSV file: it opens a dialog, checks what was picked and
 * returns the decoded text. Refusals and failures come back as values with an error text, and a
 * closed dialog as cancelled, so the page needn't catch anything from here. The folder of the last
 * accepted file is shared by all calls and kept in the settings, to start the next dialog there.
 */
import { createReadStream } from 'node:fs';
import { access, stat } from 'node:fs/promises';
import { basename, dirname, extname } from 'node:path';
import { buffer } from 'node:stream/consumers';
import type { BulkImportCsvResult } from '#bridge/records';
import { decodeFileText } from '#domain/fileText';
import type { Platform } from '../platform/types.ts';
import { getTrustedRendererWindow, registerPrivilegedIpcHandler } from '../security/trustedRenderer.ts';
import type { SettingsStore } from '../utils/settingsStore.ts';

export const BULK_IMPORT_MAX_CSV_BYTES = 10 * 1024 * 1024;

const FOLDER_KEY = 'lastCsvDirectory';
const NO_CSV_FILE = { error: 'Choose a CSV file.' };
const TOO_LARGE = { error: 'Choose a CSV file smaller than 10 MB.' };
const UNREADABLE = { error: 'Unable to open this CSV file.' };

type Desktop = Pick<Platform, 'bridge' | 'chooseFile' | 'userFolder'>;

/** Lets the user pick a bank's export, and hands its text to the workspace. */
export function registerBulkImportCsvDialog(platform: Desktop, store: SettingsStore): void {
  const lastFolder = new LastFolder(store);
  let isOpen = false;

  const open = async (_event: unknown, region: unknown): Promise<BulkImportCsvResult> => {
    const window = getTrustedRendererWindow();
    // The dialog that is open already answers the call it was opened for.
    if (isOpen || !window) return { cancelled: true };
    // Set before the first await, so that a second call made while the folders are still being
    // looked up already finds it.
    isOpen = true;
    try {
      const path = await platform.chooseFile(window, {
        title: 'Choose CSV file',
        folder: await getBulkImportDefaultCsvDirectory(platform, lastFolder.path),
        kind: { name: 'CSV files', extension: 'csv' },
      });
      // The await matters: without it a failed read would slip past the catch, and isOpen would be
      // cleared while the file is still being read.
      return path ? await readCsvFile(path, lastFolder, typeof region === 'string' ? region : null) : { cancelled: true };
    } catch {
      return UNREADABLE;
    } finally {
      isOpen = false;
    }
  };

  registerPrivilegedIpcHandler(platform.bridge, 'bulk-import:open-csv', open);
}

class LastFolder {
  path: string;

  constructor(private readonly store: SettingsStore) {
    const path = store.get(FOLDER_KEY);
    this.path = typeof path === 'string' ? path : '';
  }

  /**
   * Memory comes first, so that the next dialog starts in this folder even when the settings can't
   * be written.
   */
  note(path: string): void {
    this.path = path;
    try {
      this.store.set(FOLDER_KEY, path);
    } catch {
      // It then lasts until Lumeto ends; the file can be opened all the same.
    }
  }
}

async function getBulkImportDefaultCsvDirectory({ userFolder }: Desktop, lastFolder: string): Promise<string> {
  if (await pathExists(lastFolder)) return lastFolder;
  const downloads = await userFolder('downloads');
  // The documents are the last resort and are handed over without a look whether they exist.
  return (await pathExists(downloads)) ? downloads : userFolder('documents');
}

async function pathExists(path: string): Promise<boolean> {
  // With nothing stored the last folder is an empty string, which counts as missing.
  if (!path.trim()) return false;
  return access(path).then(
    () => true,
    () => false,
  );
}

async function readCsvFile(path: string, lastFolder: LastFolder, region: string | null): Promise<BulkImportCsvResult> {
  // A dialog's filter can be switched off.
  if (extname(path).toLowerCase() !== '.csv') return NO_CSV_FILE;
  // Rejects for a file that is gone; the catch in open turns that into UNREADABLE.
  const details = await stat(path);
  if (!details.isFile()) return NO_CSV_FILE;
  if (details.size > BULK_IMPORT_MAX_CSV_BYTES) return TOO_LARGE;
  // Only a file that passed the checks above changes the folder; a refused extension or size
  // leaves it as it was.
  lastFolder.note(dirname(path));

  // The file may have grown since: one byte too many is enough to know.
  const content = await buffer(createReadStream(path, { end: BULK_IMPORT_MAX_CSV_BYTES }));
  // The stream's end is inclusive, so at most 10,485,761 bytes arrive. A file of exactly
  // 10,485,760 passes.
  if (content.length > BULK_IMPORT_MAX_CSV_BYTES) return TOO_LARGE;
  return { file: { name: basename(path), size: content.length, text: decodeFileText(content, region) } };
}
