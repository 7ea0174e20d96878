import { askWhetherMissing } from '#containers/linked-brokerage/askAboutOpening';
import { listedBy } from '#containers/transaction/engine/ledgerQuery';
import { UiElement } from '#core/elements/element';
import { formatMoney } from '#core/amounts';
import { formatDate, formatLongDate } from '#core/dates';
import { EventBus } from '#core/eventBus';
import { listOf } from '#core/ledger/ledgerLists';
import { readToolbarFilters } from '#core/ledger/toolbarFilters';
import type { NotificationRequest } from '#core/notificationRequest';
import { UserState } from '#core/state/userState';
import { findMerchant } from '#domain/catalogue/findMerchant';
import { dateText, dayOf, daysBetween, parseDay } from '#domain/dates';
import { DATED_WITHIN_DAYS } from '#domain/ledger/bankPayments';
import { isBaselineIncome, isPayment, isRefund, type LedgerEntry } from '#domain/ledger/entry';
import { isLedgerNew } from '#domain/ledger/openingBalance';
import { fromPence, toPence } from '#domain/money';
import { normaliseName } from '#domain/merchants';
import type { StoredRows } from '#domain/ledger/replies';
import { scopeMatcher } from '#domain/ledger/scope';
import { offer } from './countedTwice';

/** Why the list doesn't show the rows, if it doesn't: without a word they would seem lost. */
export function describeHiddenRow(rows: readonly LedgerEntry[]): string | null {
  const state = readToolbarFilters();
  const [{ name, date }] = rows;
  if (rows.some(listedBy(state))) {
    const isListShown = document.getElementById('transactionContent')?.checkVisibility() !== false;
    return isListShown ? null : `${name} is in your ledger. "Transactions" shows it.`;
  }
  const isInScope = scopeMatcher(state.selectedMonths, state.selectedYears)(date);
  return isInScope
    ? `${name} is in your ledger. The search or the filters on screen leave it out.`
    : `${name} is in your ledger under ${formatLongDate(date)}, which the months on screen leave out.`;
}

export function sayAdded(message: string, more: Partial<NotificationRequest> = {}): void {
  EventBus.emit('Notification:Show', { eyebrow: 'Transaction', title: 'Entry Added', message, tone: 'success', ...more });
}

const statusMs = 4000;

/** Offers to put right what counts twice; answers whether it does. */
export function sayCountedTwice(rows: readonly LedgerEntry[], reply: object, title = 'Entry Added'): boolean {
  if ((reply as StoredRows).stored?.[0]?.inOpening !== 'twice') return false;
  const where = describeHiddenRow(rows) ?? `${rows[0].name} is in your ledger.`;
  sayAdded(`${where} Your opening balance holds it already, so your main account counts it twice until you correct that.`, {
    title,
    ...offer,
  });
  return true;
}

/** Nobody should wonder, and type it again: the row may stand below the others or, in a small window, behind the form. */
export function sayWhereItWent(rows: readonly LedgerEntry[], reply: object): void {
  showStatus(rows[0]);
  if (sayCountedTwice(rows, reply)) return;
  if (isFirstDeposit(rows[0])) return askAboutSaved(rows[0].amount);
  const message = describeBill(rows[0]) ?? describeTold(rows[0]) ?? describeHiddenRow(rows);
  if (message) sayAdded(message);
}

/** Whoever begins with Rava Devi in the first week has mostly saved it before. */
function isFirstDeposit({ name, amount }: LedgerEntry): boolean {
  return name === 'Emergency Fund' && amount > 0 && listOf('restEasy').length === 1 && isLedgerNew(listOf('transactions'));
}

/** The whole sum is right also for somebody who has put it there already, and reads this once more. */
function askAboutSaved(amount: number): void {
  const opening = listOf('transactions').find(isBaselineIncome)!;
  const whole = formatMoney(fromPence(toPence(opening.amount) + toPence(amount)));
  askWhetherMissing(amount, `If you had saved that before you set up Lumeto, make it ${whole}. If you have moved it since, all is right.`);
}

/** The form opens with spending, where a bill would leave the card's debt as it is. A shop may have a card of its name, though. */
function describeBill({ ledger, name, region }: LedgerEntry): string | null {
  const isCard = UserState.CARDS.CREDIT.some((card) => normaliseName(card) === normaliseName(name));
  if (ledger !== 'Spending' || !isCard || findMerchant(name, region || UserState.REGION || '')) return null;
  return `${name} is your credit card. If this paid its bill, delete it here, and add it as a Credit Repayment: else you still owe it.`;
}

/**
 * Out of habit people type what a linked bank has told of. Some leave out the pence, but what was bought today is mostly still to come.
 * Money comes in seldom: "Wages 1900" are the 1,934.18 of these days.
 */
function describeTold({ ledger, name, region, date, amount, card }: LedgerEntry): string | null {
  const isIncome = ledger === 'Income';
  const isRounded = Number.isInteger(amount) && (isIncome || date !== formatDate());
  const [offBy, first, last] = isIncome ? [Math.max(1, amount / 20), -3, 3] : [1, 0, DATED_WITHIN_DAYS];
  const shopOf = (payee: string) => findMerchant(payee, region || UserState.REGION || '')?.merchant;
  const shop = shopOf(name);
  const isEqual = (entry: LedgerEntry) => entry.amount === amount && entry.date === date;
  const isNear = (entry: LedgerEntry) => {
    if (entry.amount !== amount && !(isRounded && Math.abs(entry.amount - amount) < offBy)) return false;
    const days = daysBetween(parseDay(date)!, parseDay(entry.date)!);
    return days >= first && days <= last && [undefined, shopOf(entry.name)].includes(shop);
  };
  // No bank tells of cash. But the form still has the card of what was typed before.
  const isOfCard = (entry: LedgerEntry) =>
    ledger !== 'Spending' || entry.card === card || (isEqual(entry) && shop !== undefined && shopOf(entry.name) === shop);
  const all = listOf('transactions').filter((entry) => entry.lumetoBankTransaction && entry.ledger === ledger && isOfCard(entry));
  const told = all.find(isEqual) ?? all.find(isNear);
  return told
    ? `Your bank has told of ${formatMoney(told.amount)} on ${formatLongDate(told.date)}, as ${told.name}: if you mean that payment, delete the one that you typed.`
    : null;
}

/** The form has little room: "Metrolink added as Transport, 4 January." */
function showStatus({ ledger, name, category, date, amount, card }: LedgerEntry): void {
  const status = UiElement.getId('manualEntryStatus').text('');
  // Whoever wasn't sure and has typed it again reads that it counts twice.
  const isEqual = (entry: LedgerEntry) => entry.ledger === ledger && entry.name === name && entry.date === date && entry.amount === amount;
  const count = listOf('transactions').filter((entry) => isEqual(entry) && isPayment(entry)).length;
  const times = count > 1 ? ` ${count} times` : '';
  // Nobody has chosen where a refund goes, and a shop that nobody knows takes the category of the one before.
  const place = isRefund({ category }) ? ` to ${card || 'Main Account'}` : ledger === 'Spending' ? ` as ${category}` : '';
  // In words: whoever writes the month first would take 04/01 for a day in April.
  const day = date === formatDate() ? '' : `, ${dateText(parseDay(date)!)}`;
  const isAhead = parseDay(date)! > dayOf(new Date()) ? ', and counts already' : '';
  const done = name === 'Emergency Fund' ? `Moved ${amount < 0 ? 'to' : 'from'} Main Account` : `${name} added`;
  requestAnimationFrame(() => status.text(`${done}${times}${place}${day}${isAhead}.`));
  status.el?.animate({ opacity: [1, 1, 0], offset: [0, 0.95, 1] }, { duration: statusMs, fill: 'forwards' });
}
