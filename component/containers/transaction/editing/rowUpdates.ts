import { isCreditCard } from '#containers/input-ledger/fundChoice';
import { UiElement } from '#core/elements/element';
import { showTransactionWarning } from '#core/ledger/transactionWarning';
import { FinancialState } from '#core/state/financialState';
import type { RowUpdates } from '#domain/api/ledgerChanges';
import type { LedgerEntry } from '#domain/ledger/entry';
import { toPence } from '#domain/money';
import { NONE } from './editedKinds';
import type { RowForm } from './rowForm';

/** What was changed; null when it can't be taken, which the person has been told. */
export function readUpdates(form: RowForm, entry: LedgerEntry): RowUpdates | null {
  const changes = form.changes();
  if (!changes) return null;
  const updates = { ...changes } as RowUpdates;
  if ('sinkingFund' in updates && updates.sinkingFund === NONE) updates.sinkingFund = null;
  if (updates.card === NONE) updates.card = '';
  if ('description' in updates) updates.description ||= null;
  const { sinkingFund: fund, card, amount } = { ...entry, ...(updates as Partial<LedgerEntry>) };
  if (!fund || entry.ledger !== 'Spending') return updates;
  if (isCreditCard(card)) {
    form.mark('card', 'sinkingFund');
    showTransactionWarning('Debit Card Required', 'Sinking funds can only be used with debit cards.');
    return null;
  }
  if (fund !== entry.sinkingFund && !Object.hasOwn(FinancialState.SINKING_FUND.GOALS, fund)) {
    form.mark('sinkingFund');
    showTransactionWarning('Sinking Fund Changed Elsewhere', `${fund} was renamed or deleted on another device.`);
    return null;
  }
  const held = toPence(Number(FinancialState.SINKING_FUND.DEPOSITS[fund]) || 0) + (fund === entry.sinkingFund ? toPence(entry.amount) : 0);
  if (toPence(amount) <= held) return updates;
  form.mark('amount');
  const message = 'This edited amount is higher than the selected sinking fund balance. Lower the amount or choose another fund.';
  showTransactionWarning('Sinking Fund Balance', message);
  return null;
}

/** Amounts are sent as they are written. */
export function toRequest({ amount, ...updates }: RowUpdates): RowUpdates {
  return amount === undefined ? updates : { ...updates, amount: String(amount) };
}

/** Only money that leaves an account at once can come out of a fund. */
export function followCard(form: RowForm): void {
  const fund = form.control('sinkingFund')!;
  const isUnavailable = isCreditCard(form.value('card'));
  if (isUnavailable) new UiElement(fund).value(NONE);
  fund.closest<HTMLElement>('.field')!.hidden = isUnavailable;
}
