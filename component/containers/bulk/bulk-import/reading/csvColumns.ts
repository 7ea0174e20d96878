import type { CsvHeader, CsvValue } from '../session/importSession';
import { CsvParser } from './csvParser';
import { blankLabel, normaliseCsvValueKey } from './valueKey';

const byteOrderMark = /^\uFEFF/;

/** What a bank's file holds, before anybody has said what its columns mean. */
export interface CsvTable {
  headers: CsvHeader[];
  /** Rows below the header row. */
  rowCount: number;
  /** All rows as they stand, the names of the columns first. */
  rows: string[][];
}

/** The table in a file's text; without headers when there are none. */
export function readCsvTable(text: string): CsvTable {
  const rows = normaliseParsedCsvRows(new CsvParser().parseRows(text, getCsvDelimiter(text)));
  const [headerRow = [], ...dataRows] = rows;
  const headers = extractHeadersFromRow(headerRow).map(({ index, label }, k) => createCsvHeader(`csv_${k}`, label, dataRows, index));
  return { headers, rowCount: dataRows.length, rows };
}

/** Spreadsheets name any other sign than the comma in a line of its own, "sep=;". */
function getCsvDelimiter(text: string): string {
  return /^\s*sep=([^\r\n ]) *(?:[\r\n]|$)/i.exec(text)?.[1] ?? ',';
}

function normaliseParsedCsvRows(rows: readonly string[][]): string[][] {
  const filled = rows.filter((row) => row.some((cell) => cell.trim() !== ''));
  const first = filled.findIndex((row) => !isCsvSeparatorDirective(row));
  return first < 0 ? [] : filled.slice(first);
}

/** The directive's own delimiter may have split it. */
function isCsvSeparatorDirective(row: readonly string[]): boolean {
  const [first = '', second = ''] = row.map((cell) => cell.trim());
  return row.length === 1 ? /^sep=.+$/i.test(first) : row.length === 2 && first.toLowerCase() === 'sep=' && second === '';
}

function extractHeadersFromRow(row: readonly string[]): { index: number; label: string }[] {
  const seen = new Map<string, number>();
  return row
    .map((cell, index) => ({ index, label: cell.replace(byteOrderMark, '').trim() }))
    .filter(({ label }) => label !== '')
    .map(({ index, label }) => {
      const count = (seen.get(label) ?? 0) + 1;
      seen.set(label, count);
      return { index, label: count === 1 ? label : `${label} ${count}` };
    });
}

function createCsvHeader(id: string, label: string, rows: readonly string[][], index: number): CsvHeader {
  const rowValues = rows.map((row) => (row[index] ?? '').trim());
  let distinct: DistinctValues | undefined;
  // Most columns are never asked for them, and a long one takes a moment.
  const find = () => (distinct ??= findDistinctValues(id, rowValues));
  return {
    id,
    label,
    rowValues,
    get values() {
      return find().values;
    },
    get valueIndexes() {
      return find().valueIndexes;
    },
  };
}

type DistinctValues = Pick<CsvHeader, 'values' | 'valueIndexes'>;

function findDistinctValues(id: string, cells: readonly string[]): DistinctValues {
  const values: CsvValue[] = [];
  const valueIndexes = new Uint32Array(cells.length);
  const byKey = new Map<string, number>();
  // Most cells repeat to the letter: their key is worked out once.
  const byCell = new Map<string, number>();
  cells.forEach((cell, row) => {
    let known = byCell.get(cell);
    if (known === undefined) {
      const label = cell || blankLabel;
      const key = normaliseCsvValueKey(label);
      known = byKey.get(key) ?? values.push({ id: `${id}::value::${values.length}`, label, rawValue: cell, key }) - 1;
      byKey.set(key, known);
      byCell.set(cell, known);
    }
    valueIndexes[row] = known;
  });
  return { values, valueIndexes };
}
