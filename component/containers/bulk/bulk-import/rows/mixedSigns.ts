import { UserState } from '#core/state/userState';
import { isBillReceived } from '#domain/ledger/cardMovements';
import { quoteValues } from '../reading/valueKey';
import { ledgerModes, type LedgerMode } from '../session/attributes';
import type { ImportSession } from '../session/importSession';
import type { MappedRows } from './mappedRows';

interface Signs {
  below: number[];
  above: number[];
}

/** Money in and money out under one ledger are most likely two; a warning for the person, or nothing. */
export function findMixedSigns({ reviewEdits }: ImportSession, rows: MappedRows): string {
  const seen = new Map<LedgerMode, Signs>();
  for (const row of rows.visible) {
    const mode = reviewEdits.get(row)?.mode ?? rows.getLineMode(row);
    const { pence, foreign } = rows.getAmount(row);
    const amount = pence ?? foreign;
    if (!mode || !amount) continue;
    const signs = seen.get(mode) ?? { below: [], above: [] };
    signs[amount < 0 ? 'below' : 'above'].push(row);
    seen.set(mode, signs);
  }
  const advice = (odd: readonly number[]) => {
    const names = new Set(odd.map((row) => rows.getText('merchant', row)).filter(Boolean));
    return `An IF block on the amount tells them apart${names.size ? `: look at ${quoteValues([...names])}` : ''}.`;
  };
  const [mixed] = [...seen].filter(([, { below, above }]) => below.length && above.length);
  if (mixed) {
    const [mode, { below, above }] = mixed;
    const odd = below.length < above.length ? below : above;
    return `${ledgerModes[mode].label} gets ${below.length} ${below.length === 1 ? 'amount' : 'amounts'} below zero and ${above.length} above. ${advice(odd)}`;
  }
  const [income, spending] = [seen.get('income'), seen.get('spending')];
  if (!income?.below.length || !spending?.below.length) return '';
  return `Income and Spending both get amounts below zero. ${advice(income.below)}`;
}

/** Some cards' banks write purchases above zero: there the bill that was received has the minus. */
export function findTurnedSigns(rows: MappedRows): string {
  const textOf = (row: number) => rows.getMerchantValue(row)?.rawValue ?? '';
  const isOutgoing = (row: number) => (rows.getAmount(row).pence ?? 0) < 0 && rows.getLineMode(row) === 'spending';
  const isCredit = (row: number) => UserState.CARDS.CREDIT.includes(rows.getAccountCard(row));
  const bill = rows.visible.find((row) => isOutgoing(row) && isCredit(row) && isBillReceived(textOf(row)));
  if (bill === undefined || !rows.visible.some((row) => (rows.getAmount(row).pence ?? 0) > 0)) return '';
  return `"${textOf(bill)}" is below zero, so this bank writes purchases above zero: lead positive values to Spending and negative ones to Credit Repayment.`;
}
