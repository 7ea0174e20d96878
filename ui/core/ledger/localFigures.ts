import { applyCardBalanceDeltas, getCreditBalanceSign, getCreditCashSign, sumPositiveBalances } from './creditActions';
import { EventBus } from '../eventBus';
import { FinancialState } from '../state/financialState';
import { moveFundDeposit } from '../state/knownLists';
import { UserState } from '../state/userState';
import type { LedgerEntry } from '#domain/ledger/entry';
import { fromPence, toPence, type Pence } from '#domain/money';

type Figure = 'SERVER_DISPOSABLE' | 'SERVER_ASSETS' | 'SERVER_NET_WORTH' | 'SERVER_LIABILITIES';

/** A change is put into the stores, or taken out of them. */
export type Direction = 1 | -1;

/** A figure that the server keeps to itself stays unknown. */
function move(pence: Pence, ...figures: Figure[]): void {
  for (const figure of figures) {
    const before = FinancialState[figure];
    if (before !== null) FinancialState[figure] = fromPence(toPence(before) + pence);
  }
}

/**
 * Moves every figure of the user's wealth as the server will once it has the same
 * rows: cash, what the cards are owed, and money that a sinking fund paid.
 */
export function applyEntriesSummary(entries: readonly LedgerEntry[], direction: Direction): void {
  const debts: { card: string; delta: number }[] = [];
  for (const entry of entries) {
    const { ledger, card = '', sinkingFund } = entry;
    const amount = toPence(entry.amount) * direction;
    if (ledger === 'Income') applyCash(amount);
    else if (ledger === 'CreditRepay') {
      const creditCard = card || entry.name;
      // A card taken off the list counts as paid, whatever its repayments were.
      if (!UserState.CARDS.CREDIT.includes(creditCard)) continue;
      applyCash(amount * getCreditCashSign(entry.action));
      debts.push({ card: creditCard, delta: fromPence(amount * getCreditBalanceSign(entry.action)) });
    } else if (UserState.CARDS.CREDIT.includes(card)) debts.push({ card, delta: fromPence(amount) });
    else applyCash(-amount);
    if (!sinkingFund) continue;
    moveFundDeposit(sinkingFund, -amount);
    // What the fund holds was never free to spend.
    move(amount, 'SERVER_DISPOSABLE');
  }
  if (debts.length > 0) applyCreditBalanceChanges(debts);
}

function applyCash(pence: Pence): void {
  move(pence, 'SERVER_DISPOSABLE', 'SERVER_ASSETS', 'SERVER_NET_WORTH');
}

/** False without a credit card to account for. */
function applyCreditBalanceChanges(changes: readonly { card: string; delta: number }[]): boolean {
  const debtBefore = getLocalCreditDebt();
  const balances = applyCardBalanceDeltas(FinancialState.CREDIT.CARD_BALANCES, UserState.CARDS.CREDIT, changes);
  if (balances.length === 0) return false;
  FinancialState.CREDIT.CARD_BALANCES = balances;
  const pence = toPence(getLocalCreditDebt()) - toPence(debtBefore);
  move(pence, 'SERVER_LIABILITIES');
  move(-pence, 'SERVER_NET_WORTH');
  EventBus.emit('Transaction:RefreshCreditBalances');
  return true;
}

function getLocalCreditDebt(): number {
  return sumPositiveBalances(FinancialState.CREDIT.CARD_BALANCES);
}

/** Interest is new money; everything else in the reserve came out of what was free to spend. */
export function applyRestEasySummary(amount: number, type: string, direction: Direction): void {
  const pence = toPence(amount) * direction;
  if (type === 'Interest') move(pence, 'SERVER_ASSETS', 'SERVER_NET_WORTH');
  else move(-pence, 'SERVER_DISPOSABLE');
}
