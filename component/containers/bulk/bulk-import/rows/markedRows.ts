import { remembered } from '#domain/remembered';
import { quoteValues } from '../reading/valueKey';
import type { CsvHeader, ImportSession } from '../session/importSession';
import { getVisibleHeaders } from '../session/items';
import type { MappedRows } from './mappedRows';

/** How banks of the regions on offer mark what was never paid, or isn't yet. */
const unpaidWords = [
  'pending|reverted|declined|denied|rejected|failed|cancell?ed|expired|not yet posted',
  '(?:umsatz )?vorgemerkt|vornotiert|ausstehend|abgelehnt|storniert',
  'en attente|à venir|refusée?|annulée?|pendiente|rechazad[oa]|anulad[oa]|cancelad[oa]|pendente|recusad[oa]',
  'in sospeso|in attesa|non contabilizzato|autorizzato|rifiutato|annullato|in behandeling|gereserveerd|geweigerd|geannuleerd',
  'reserver(?:at|ad|et|t)|väntande|preliminär|avvisad|venter|ventende|afventer|avvist|afvist|varaus|odottaa|hylätty',
  'oczekując[ae]|nierozliczon[ae]|odrzucon[ae]|anulowan[ae]|čekající|nezaúčtováno|zamítnuto|függőben|în așteptare|σε εκκρεμότητα|beklemede',
];
/** What an account held at the beginning and at the end, and what went through it in between. */
const balanceWords = [
  '(?:opening|beginning|starting|closing|ending|final|previous) balance(?: as of .*)?|balance (?:brought|carried) forward|turnover',
  '(?:anfangs|schluss|end)saldo|(?:alter |neuer )?kontostand|ancien solde|nouveau solde|solde (?:initial|final|précédent)',
  'saldo (?:anterior|inicial|final|iniziale|finale|początkowe|końcowe)|(?:begin|eind)saldo|(?:ingående|utgående) saldo|omsättning',
  '(?:sākuma|beigu) atlikums|apgrozījums|likutis (?:pradžiai|pabaigai)|(?:pradinis|galutinis) likutis|apyvarta|(?:alg|lõpp)saldo|käive',
  '(?:alku|loppu)saldo|(?:počáteční|konečný) zůstatek|(?:počiatočný|konečný) zostatok|(?:nyitó|záró) egyenleg',
];

const cellOf = (words: readonly string[]) => new RegExp(`^(?:${words.join('|')})$`, 'i');
const markFinder = (words: RegExp) =>
  remembered((values: CsvHeader['values']) => new Set(values.flatMap(({ rawValue }, index) => (words.test(rawValue) ? [index] : []))));

const findUnpaid = markFinder(cellOf(unpaidWords));
const findBalances = markFinder(cellOf(balanceWords));

/** Rows that are no payments, or none yet: those come with the next file, often for another sum. */
export function findMarkedRows(session: ImportSession, rows: MappedRows): string[] {
  return [
    describeRows(session, rows, findUnpaid, ['1 row isn’t paid', 'rows aren’t paid']),
    describeRows(session, rows, findBalances, ['1 row is no payment', 'rows are no payments']),
  ];
}

/** Whether a row is marked as no payment, or none yet. */
export function findMarks(session: ImportSession): (row: number) => boolean {
  const columns = getVisibleHeaders(session)
    .map(({ values, valueIndexes }) => ({ marks: new Set([...findUnpaid(values), ...findBalances(values)]), valueIndexes }))
    .filter(({ marks }) => marks.size > 0);
  return (row) => columns.some(({ marks, valueIndexes }) => marks.has(valueIndexes[row]));
}

function describeRows(session: ImportSession, rows: MappedRows, findMarks: ReturnType<typeof markFinder>, [one, many]: string[]): string {
  for (const header of getVisibleHeaders(session)) {
    const marks = findMarks(header.values);
    const found = marks.size ? rows.visible.filter((row) => marks.has(header.valueIndexes[row]) && rows.getDay(row) !== null) : [];
    if (!found.length) continue;
    const texts = quoteValues([...new Set(found.map((row) => header.rowValues[row]))]);
    return `${found.length === 1 ? one : `${found.length} ${many}`}, as "${header.label}" says: delete ${texts} under View.`;
  }
  return '';
}
