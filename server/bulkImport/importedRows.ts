import type { ImportResult } from '#domain/bulkImport';
import type { CardLists } from '#domain/config';
import { mentions } from '#domain/ledger/bankPayments';
import { movesCash } from '#domain/ledger/kinds';
import { fromPence, sumOf, toPence, type Pence } from '#domain/money';
import { recordActivity } from '#server/activity/activityLog';
import { changeAmount } from '#server/bankPayments/ledgerRows';
import { payeeKey } from '#server/bankPayments/payees';
import { isAbout } from '#server/bankPayments/surroundings';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { recordOf, textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { addAmountOwed, readAmountOwed } from '#server/ledger/amountOwed';
import { readCards } from '#server/ledger/cards';
import { addEntries, findEntry } from '#server/ledger/entries';
import { readCard, readCreditCard, readDescription, readMoney, readName, readPayment, readReceivingCard } from '#server/ledger/entryRules';
import { findCountedTwice, leaveToOpening, readOpeningDay } from '#server/ledger/opening';
import type { NewEntry } from '#server/ledger/storedEntry';
import { rememberMerchant } from '#server/merchants/merchantMap';
import {
  findOutcome,
  keepPayments,
  leaveOut,
  namePayment,
  readFilePayment,
  readInFile,
  type KeptPayment,
  type NamedPayment,
} from './filePayments';

type Request = Record<string, unknown>;

interface ReadRow {
  entry: NewEntry;
  /** As the file has it: it comes in once, however many files hold it. */
  payment: Omit<KeptPayment, 'entryId'>;
}

/** Adds all rows or, if one of them can't be stored, none. */
export function importRows(context: ServerContext, userId: number, request: Request, raise: Raise): ImportResult {
  const { store } = context;
  const sent = Array.isArray(request.transactions) ? request.transactions.map(recordOf) : [];
  const leftOut = readLeftOut(request.leftOut);
  const recognised = readRecognised(request.recognised);
  if (!sent.length && !leftOut.length && !recognised.length) throw new Refusal('No transactions to upload.');
  if (request.comparedTo !== undefined && Number(request.comparedTo) !== context.changes.versions(userId).transactions)
    throw new Refusal('Your ledger has changed since these transactions were compared with it. Check the review, then upload again.');
  const rows = readRows(sent, readCards(store, userId));
  const outcomeOf = findOutcome(store, userId);
  const seen = new Set<string>();
  const fresh = rows.filter(({ payment: { key } }) => !seen.has(key) && seen.add(key) && outcomeOf(key) !== 'file');
  const amount = sumOf(fresh.map(({ entry }) => entry.pence));
  for (const payment of recognised) {
    const { entryId, pence, text } = payment;
    const row = findEntry(store, userId, entryId);
    const isHurried = row?.spreadId === null && row.pence !== pence && isAbout(row.pence, pence);
    // "Coffee 6" says what was bought, and the shop isn't called so.
    const isNamed = !isHurried || mentions(text, row.name) || payeeKey(row.name) === payment.payeeKey;
    keepPayments(store, userId, [isNamed ? payment : { ...payment, payeeKey: '' }]);
    // Who typed "41" for 41.05 has what the bank says from now on.
    if (isHurried) changeAmount({ context, userId, raise }, entryId, pence);
  }
  leaveOut(store, userId, leftOut);
  if (fresh.length > 0) {
    const ids = addAll(context, userId, fresh, raise);
    if (request.keepsBalance === true) leaveToOpening(store, userId, [...ids, ...findTypedTwice(store, userId, fresh)]);
    const name = textOf(request.csvFileName).trim().slice(0, 200);
    // It holds what was added before it.
    if (request.owed) addAmountOwed(context, userId, readAmountOwed(store, userId, recordOf(request.owed)), name);
    const summary = [`${fresh.length} imported`, name].filter(Boolean).join(' - ');
    recordActivity(context, userId, {
      title: 'Bulk imported transactions',
      summary,
      amount,
      entityType: 'bulk_import',
      operation: 'created',
    });
  }
  return { insertedCount: fresh.length, knownCount: rows.length - fresh.length, totalAmount: fromPence(amount) };
}

function readRows(sent: readonly Request[], cards: CardLists): ReadRow[] {
  const inFile = readInFile(sent);
  return sent.map((row, index) => {
    try {
      return { entry: readEntry(row, cards), payment: namePayment(inFile[index]) };
    } catch (problem) {
      if (problem instanceof Refusal) throw new Refusal(`Transaction ${Number(row.index) || index + 1}: ${problem.message}`);
      throw problem;
    }
  });
}

/**
 * Typed payments that the opening balance holds, too. The person was asked about all of them together, but only if the file has
 * some that would move the main account.
 */
function findTypedTwice(store: Store, userId: number, rows: readonly ReadRow[]): number[] {
  const [opening, { CREDIT }] = [readOpeningDay(store, userId) ?? 0, readCards(store, userId)];
  const isOlderCash = ({ entry }: ReadRow) => entry.day <= opening && movesCash(entry, CREDIT.includes(entry.card ?? ''));
  return rows.some(isOlderCash) ? findCountedTwice(store, userId) : [];
}

function addAll({ store }: ServerContext, userId: number, rows: readonly ReadRow[], raise: Raise): number[] {
  const ids = addEntries(
    store,
    userId,
    rows.map(({ entry }) => entry),
  );
  keepPayments(
    store,
    userId,
    rows.map(({ payment }, index) => ({ ...payment, entryId: ids[index] })),
  );
  raise('transactions');
  // What was chosen last holds for the next payment there. Money back says nothing of what is bought from a shop.
  const isTelling = ({ ledger, card }: NewEntry) => ledger === 'Spending' || (ledger === 'Income' && !card);
  const merchants = new Map(rows.flatMap(({ entry }) => (isTelling(entry) ? [[`${entry.ledger} ${entry.name}`, entry]] : [])));
  for (const { ledger, name: merchant, category = '', card, region = '' } of merchants.values()) {
    const paidWith = ledger === 'Spending' ? card : undefined;
    if (rememberMerchant(store, userId, { name: merchant, category, card: paidWith, region })) raise('merchantMap');
  }
  return ids;
}

/** A row that stands for a payment of this file stands for none of the next one's, and isn't asked about again. */
function readRecognised(payments: unknown): (KeptPayment & { pence: Pence; text: string })[] {
  const all = Array.isArray(payments) ? payments.map(recordOf) : [];
  return all.map((payment) => ({
    ...namePayment(readFilePayment(payment)),
    entryId: Number(payment.entryId) || 0,
    pence: toPence(Number(payment.paid)),
    text: textOf(payment.originalMerchant),
  }));
}

function readLeftOut(payments: unknown): NamedPayment[] {
  return Array.isArray(payments) ? payments.map((payment) => namePayment(readFilePayment(recordOf(payment)))) : [];
}

function readEntry(row: Request, cards: CardLists): NewEntry {
  const request = { ...row, name: row.merchant, amount: Number(textOf(row.amount)) };
  if (row.ledger === 'CreditRepay') {
    const money = readMoney(request);
    const { card } = readCreditCard(cards, row.card);
    return { ledger: 'CreditRepay', ...money, name: card, card, action: 'repayment' };
  }
  const payment = { ...readPayment(request, 'merchant'), region: readName(row.region, 'region') };
  if (row.ledger === 'Income') return { ledger: 'Income', ...payment, card: readReceivingCard(cards, row.card) };
  if (row.ledger !== 'Spending') throw new Refusal('Choose a ledger.');
  return { ledger: 'Spending', ...payment, card: readCard(cards, row.card).card, description: readDescription(row.description) };
}
