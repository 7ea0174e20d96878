import { formatMoney } from '#core/amounts';
import { FinancialState } from '#core/state/financialState';
import type { LedgerEntry } from '#domain/ledger/entry';

/** A row that somebody typed without its pence or tip, and what the bank says: the upload puts it right. */
export interface Correction {
  row: LedgerEntry;
  paid: number;
}

export function findCorrections(recognised: readonly { entryId: number; paid?: number }[]): Correction[] {
  const sums = new Map(recognised.map(({ entryId, paid }) => [entryId, paid]));
  return FinancialState.TRANSACTION.LIST.flatMap((row) => {
    const paid = sums.get(row.id!);
    return paid && paid !== row.amount && !row.dpa ? [{ row, paid }] : [];
  });
}

/** Otherwise somebody with nothing else to upload would close the import. */
export function getCorrectionNote([first, ...others]: readonly Correction[]): string {
  if (!first) return '';
  const { row, paid } = first;
  const sums = `${formatMoney(paid)} in place of ${formatMoney(row.amount)}`;
  return others.length
    ? `Once you upload, ${others.length + 1} payments in your ledger get the bank’s sums, ${row.name} first: ${sums}.`
    : `Once you upload, ${row.name} in your ledger gets the bank’s sum: ${sums}.`;
}
