import type { CsvTable } from './csvColumns';
import { areMost, findNames, hasDay, isFilled, type CsvRow } from './layout';

/** What the bank most likely meant otherwise than it was read; empty when nothing is odd. */
export function findDoubt(text: string, { sign, rows }: Pick<CsvTable, 'sign' | 'rows'>): string {
  const damaged = text.includes('\uFFFD') && rows.find((row) => row.join().includes('\uFFFD'));
  if (damaged)
    return `Some letters of this file can’t be read: "${shorten(damaged)}". Save it as "CSV UTF-8" and open it again, or correct them under Merchant Values.`;
  if (findNames(rows) > 0) return 'This file’s first row doesn’t name its columns. Delete what stands above their names and open it again.';
  const [names, ...payments] = rows;
  return findSwallowedRows(names, payments) || findOverfullRows(names, payments, sign) || findBrokenRow(text, payments);
}

/** A quotation mark without its second takes the payments below into its cell. */
function findSwallowedRows(names: CsvRow, rows: readonly CsvRow[]): string {
  const partsOf = (line: string) => line.replaceAll('"', '').split(/[,;\t|]/);
  // Texts of several lines may hold a day, too: then the rest of their row stands behind them, not inside.
  const isSwallowing = (cell: string, index: number, row: CsvRow) => {
    if (!/[\r\n]/.test(cell)) return false;
    const [own, ...others] = cell.split(/[\r\n]+/).map(partsOf);
    const behind = row.length - index - 1;
    return index + own.length >= names.length && others.some((parts) => parts.length + behind >= names.length && hasDay(parts));
  };
  const row = rows.find((cells) => cells.some(isSwallowing));
  if (!row) return '';
  return `A quotation mark isn’t closed, so payments are missing: "${shorten(row)}". Delete the mark and open the file again.`;
}

/** More cells than there are names: some stand in the wrong column. */
function findOverfullRows(names: CsvRow, rows: readonly CsvRow[], sign: string): string {
  const overfull = rows.filter((row) => row.slice(names.length).some(isFilled));
  if (!overfull.length) return '';
  const which = overfull.length === 1 ? 'A row has' : `${overfull.length} rows have`;
  const what = { ',': 'a comma', '\t': 'a tab' }[sign] ?? `"${sign}"`;
  return `${which} more values than there are columns, so amounts may be wrong: "${shorten(overfull[0])}". Put quotes around values that hold ${what} and open the file again.`;
}

/** A download that broke off ends within a row. */
function findBrokenRow(text: string, rows: readonly CsvRow[]): string {
  const last = rows.at(-1) ?? [];
  const others = rows.slice(0, -1);
  const isShorter = others.length > 0 && areMost(others, ({ length }) => length > last.length);
  // Where balances stand above and below the payments, both have fewer columns.
  if (/[\r\n]$/.test(text) || !hasDay(last) || !isShorter || others[0].length === last.length) return '';
  return `The last row breaks off, so its payment is missing: "${shorten(last)}". Download the file again, or complete the row and open the file again.`;
}

const shorten = (row: CsvRow) => row.join().replace(/\s+/g, ' ').slice(0, 60);
