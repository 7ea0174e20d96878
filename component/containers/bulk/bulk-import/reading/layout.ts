import { CsvParser } from './csvParser';
import { readDays } from './days';

export type CsvRow = readonly string[];

export interface CsvRows {
  /** What parts the columns. */
  sign: string;
  /** Without empty ones; the names of the columns first. */
  rows: string[][];
}

const usualSign = ',';
const otherSigns = [';', '\t', '|'];
/** A payment's day, name and amount. */
const fewestColumns = 3;
/** Enough to see how a file is laid out. */
const sampleLength = 20_000;

export const isFilled = (cell: string | undefined) => cell !== undefined && cell.trim() !== '';
export const hasDay = (cells: CsvRow) => readDays(cells, null).some((day) => day !== null);

/** The table in a file's text. Half of all banks part its columns by another sign than the comma, or write of the account above it. */
export function parseTable(text: string): CsvRows {
  const sign = getCsvDelimiter(text);
  const rows = parseRows(text, sign);
  const start = findNames(rows);
  // What looks like a payment is never passed over.
  if (rows.slice(0, start).some(isPayment)) return { sign, rows };
  const [first = [], ...others] = rows.slice(start);
  // Some banks begin with the first payment.
  if (hasDay(first)) return { sign, rows: [numberColumns([first, ...others]), first, ...others] };
  const isNamed = (name: string, index: number) => isFilled(name) || !others.some((row) => isFilled(row[index]));
  return { sign, rows: [first.map((name, index) => (isNamed(name, index) ? name : numberColumn(index))), ...others] };
}

const numberColumn = (index: number) => `Column ${index + 1}`;

function numberColumns(rows: readonly CsvRow[]): string[] {
  const count = rows.reduce((most, { length }) => Math.max(most, length), 0);
  return Array.from({ length: count }, (_, index) => numberColumn(index));
}

/** The comma, or what a spreadsheet's own line names, "sep=;", unless another sign evidently parts more columns. */
function getCsvDelimiter(text: string): string {
  const [, declared] = /^\s*"?sep=([^\r\n "])"?(?:\1| )*(?:[\r\n]|$)/i.exec(text) ?? [];
  const sample = text.slice(0, sampleLength);
  const tables = [declared ?? usualSign, ...otherSigns].map((sign) => {
    const rows = parseRows(sample, sign);
    const [names = [], ...others] = rows.slice(findNames(rows));
    const isEven = areMost(others.filter(hasDay), ({ length }) => Math.abs(length - names.length) < 2);
    return { sign, columns: names.filter(isFilled).length, isEven };
  });
  const [first, ...others] = tables;
  if (declared && first.columns > 1) return declared;
  // An address above the payments may hold more commas than their columns have signs.
  const least = first.isEven ? first.columns : fewestColumns - 1;
  const better = others.filter(({ columns, isEven }) => isEven && columns > least).sort((a, b) => b.columns - a.columns);
  return (better[0] ?? first).sign;
}

function parseRows(text: string, sign: string): string[][] {
  return normaliseParsedCsvRows(new CsvParser().parseRows(text, sign));
}

function normaliseParsedCsvRows(rows: readonly string[][]): string[][] {
  const filled = rows.filter((row) => row.some(isFilled));
  const first = filled.findIndex((row) => !isCsvSeparatorDirective(row));
  return first < 0 ? [] : filled.slice(first);
}

/** The directive's own delimiter may have split it, and spreadsheets put empty cells behind it. */
function isCsvSeparatorDirective([first = '', ...others]: CsvRow): boolean {
  return (others.length ? /^sep=.?$/i : /^sep=.+$/i).test(first.trim()) && !others.some(isFilled);
}

/** Where the names of the columns stand: in the first row, unless there are more of them in a later one, or as many below a day. */
export function findNames(rows: readonly CsvRow[]): number {
  const [first = []] = rows;
  let [start, most] = [0, first.filter(isFilled).length - Number(hasDay(first))];
  // Below the last payment stand remarks of the bank.
  const end = rows.findLastIndex((row) => row.some(startsWithDigit));
  rows.slice(0, end < 0 ? rows.length : end).forEach((row, index) => {
    if (row.length <= most || row.some(startsWithDigit)) return;
    const count = row.filter(isFilled).length;
    if (count > most && !hasDay(row)) [start, most] = [index, count];
  });
  return start;
}

const startsWithDigit = (cell: string) => /^[^\p{L}\d]*\d/u.test(cell);

/** A day beside an amount: one with pence, or a short number, as an account's own is longer. */
function isPayment(row: CsvRow): boolean {
  const others = row.filter((cell) => !hasDay([cell]));
  return others.length < row.length && others.some((cell) => /^[^\p{L}\d]*\d(?:[\d.,\s'’]*[.,]\d\d(?!\d)|\d{0,5}\s*$)/u.test(cell));
}

export function areMost(rows: readonly CsvRow[], holds: (row: CsvRow) => boolean): boolean {
  return rows.filter(holds).length * 2 >= rows.length;
}
