import type { CsvHeader, CsvValue } from '../session/importSession';
import { parseTable, type CsvRows } from './layout';
import { blankLabel, normaliseCsvValueKey } from './valueKey';

const byteOrderMark = /^\uFEFF/;

/** What a bank's file holds, before anybody has said what its columns mean. */
export interface CsvTable extends CsvRows {
  headers: CsvHeader[];
  /** Rows below the header row. */
  rowCount: number;
}

/** The table in a file's text; without headers when there are none. */
export function readCsvTable(text: string): CsvTable {
  const table = parseTable(text);
  const [headerRow = [], ...dataRows] = table.rows;
  const headers = extractHeadersFromRow(headerRow).map(({ index, label }, k) => createCsvHeader(`csv_${k}`, label, dataRows, index));
  return { ...table, headers, rowCount: dataRows.length };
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
