import { UserState } from '#core/state/userState';
import { areCurrencyCodes, findNamedCurrency, isOwnCurrency } from '../reading/amounts';
import type { CsvHeader, ImportSession } from './importSession';

/**
 * For each row, the currency that the amount of a column is in; empty for the user's own. The column's name says it for
 * all of them, or else the nearest column of codes, which most banks put behind the amounts. Null where neither does.
 */
export function findForeignCurrency({ headers }: ImportSession, amounts: CsvHeader): ((row: number) => string) | null {
  const foreign = (code: string) => (code && !isOwnCurrency(code, UserState.REGION) ? code : '');
  const named = findNamedCurrency(amounts.label);
  if (named) return () => foreign(named);
  const place = headers.indexOf(amounts);
  const isCodes = ({ rowValues }: CsvHeader) => areCurrencyCodes(rowValues);
  const codes = headers.slice(place + 1).find(isCodes) ?? headers.slice(0, Math.max(0, place)).findLast(isCodes);
  return codes ? (row) => foreign(codes.rowValues[row].toUpperCase()) : null;
}
