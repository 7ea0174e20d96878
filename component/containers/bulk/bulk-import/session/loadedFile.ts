import type { CsvTable } from '../reading/csvColumns';
import { createImportSession, type ImportSession } from './importSession';
import { resetDefaultLabelBlocks } from './labels';

/** The session of a file that has just been read; without one, the empty workspace. */
export function startImportSession(
  csvFileName = '',
  { headers, rowCount }: Pick<CsvTable, 'headers' | 'rowCount'> = { headers: [], rowCount: 0 },
): ImportSession {
  const session = Object.assign(createImportSession(), { csvFileName, headers, rowCount });
  resetDefaultLabelBlocks(session);
  return session;
}
