import type { CsvTable } from './csvColumns';
import { readDays } from './days';

export const saveAsUtf8 = 'Save it as "CSV UTF-8" and open it again.';

type Row = readonly string[];

/** What the bank most likely meant otherwise than it was read; empty when nothing is odd. */
export function findDoubt(text: string, { rows: [names, ...rows] }: Pick<CsvTable, 'rows'>): string {
  if (text.includes('\uFFFD')) return `Some letters of this file can’t be read. ${saveAsUtf8}`;
  return findOtherSign(names, rows) || findSwallowedRows(names, rows) || findUnnamedCells(names, rows);
}

function findOtherSign(names: Row, rows: readonly Row[]): string {
  const count = (row: Row, sign: string) => row.join().split(sign).length - 1;
  const columns = names.filter(isFilled).length;
  const sign = [';', '\t', '|'].find((each) => {
    const parts = count(names, each);
    return parts > 0 && (columns === 1 || (parts >= columns && areMost(rows, (row) => count(row, each) === parts)));
  });
  if (!sign) return '';
  const fix = sign === '\t' ? 'Save it with commas and open it again.' : `Put a line "sep=${sign}" above all others and open it again.`;
  return `This file parts its columns by ${sign === '\t' ? 'tabs' : `"${sign}"`}, not by commas. ${fix}`;
}

/** A quotation mark without its second takes the payments below into its cell. */
function findSwallowedRows(names: Row, rows: readonly Row[]): string {
  const partsOf = (line: string) => line.replaceAll('"', '').split(/[,;\t|]/);
  // Texts of several lines may hold a day, too: then the rest of their row stands behind them, not inside.
  const isSwallowing = (cell: string, index: number, row: Row) => {
    if (!/[\r\n]/.test(cell)) return false;
    const [own, ...others] = cell.split(/[\r\n]+/).map(partsOf);
    const behind = row.length - index - 1;
    return index + own.length >= names.length && others.some((parts) => parts.length + behind >= names.length && hasDay(parts));
  };
  const row = rows.find((cells) => cells.some(isSwallowing));
  if (!row) return '';
  return `A quotation mark isn’t closed, so payments are missing: "${shorten(row)}". Delete the mark and open the file again.`;
}

/** Cells in columns that the first row doesn't name: either they stand in the wrong one, or the names do. */
function findUnnamedCells(names: Row, rows: readonly Row[]): string {
  const hasUnnamed = (row: Row) => row.some((cell, index) => isFilled(cell) && !isFilled(names[index] ?? ''));
  const unnamed = rows.filter(hasUnnamed);
  const areMany = areMost(rows, hasUnnamed);
  if (areMany && unnamed.some((row) => !/\d/.test(row.join())))
    return 'This file’s first row doesn’t name its columns. Delete what stands above their names and open it again.';
  if (hasDay(names))
    return 'This file doesn’t name its columns, so its first payment is missing. Put a row with their names above it and open it again.';
  const overfull = unnamed.filter((row) => row.slice(names.length).some(isFilled));
  if (overfull.length) {
    const which = overfull.length === 1 ? 'A row has' : `${overfull.length} rows have`;
    return `${which} more values than there are columns, so amounts may be wrong: "${shorten(overfull[0])}". Put quotes around values that hold a comma and open the file again.`;
  }
  return areMany ? 'A column without a name is missing. Give it one in the first row and open the file again.' : '';
}

const isFilled = (cell: string) => cell.trim() !== '';
const hasDay = (cells: Row) => readDays(cells, null).some((day) => day !== null);
const areMost = (rows: readonly Row[], holds: (row: Row) => boolean) => rows.length > 0 && rows.filter(holds).length * 2 >= rows.length;
const shorten = (row: Row) => row.join().replace(/\s+/g, ' ').slice(0, 60);
