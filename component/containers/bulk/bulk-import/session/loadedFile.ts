import type { CsvTable } from '../reading/csvColumns';
import { createImportSession, type ImportSession } from './importSession';
import { resetDefaultLabelBlocks } from './labels';

/** A file as it was read, and what the bank most likely meant otherwise. */
export interface LoadedFile extends Pick<CsvTable, 'headers' | 'rowCount'> {
  doubt?: string;
}

/** The session of a file that has just been read; without one, the empty workspace. */
export function startImportSession(
  csvFileName = '',
  { headers, rowCount, doubt = '' }: LoadedFile = { headers: [], rowCount: 0 },
): ImportSession {
  const session = Object.assign(createImportSession(), { csvFileName, headers, rowCount, doubt });
  resetDefaultLabelBlocks(session);
  return session;
}
