import { createHash } from 'node:crypto';
import type { BankReconciliation, BankReconciliationCandidate, BankReviewRow, BankTransactionMeta } from '#domain/bankRecords';
import { formatIsoDay } from '#domain/dates';
import { fromPence } from '#domain/money';
import { hasDoubtfulDate, ledgerDay, selectRecords, type BankRecord } from '#server/bankPayments/bankRecord';
import { findBrokerages } from '#server/bankPayments/brokerages';
import type { Household } from '#server/bankPayments/household';
import { rowOf } from '#server/bankPayments/ledgerRows';
import { areSides } from '#server/bankPayments/matchers';
import { suggest } from '#server/bankPayments/suggest';
import { loanRepaymentOf, type Suggestion } from '#server/bankPayments/suggestedRow';
import { statementOf } from '#server/core/database';
import { findEntry } from '#server/ledger/entries';
import type { StoredEntry } from '#server/ledger/storedEntry';

/** A record as the review shows it. */
export function describeRecord(household: Household, record: BankRecord): BankReviewRow {
  const { accountId, amount, currency, counterparty, cardScheme } = record;
  return {
    bookingDate: formatIsoDay(record.bookedOn),
    valueDate: formatIsoDay(record.valuedOn),
    ...(amount < 0 ? { creditorName: counterparty } : { debtorName: counterparty }),
    transactionAmount: { amount: fromPence(amount).toFixed(2), currency },
    accountId,
    remittanceInformationUnstructured: record.reference,
    ...(cardScheme ? { additionalDataStructured: { CardSchemeName: cardScheme } } : {}),
    lumetoBankTransaction: describeMeta(household, record),
  };
}

function describeMeta(household: Household, record: BankRecord): BankTransactionMeta {
  const { accounts } = household;
  const { accountId, status } = record;
  const row = rowOf(household, record);
  const suggestion = suggest(household, record);
  const reconciliation = reconciliationOf(household, record, row);
  return {
    bankImportId: record.importId,
    accountId,
    accountLabel: accounts.get(accountId)?.label ?? '',
    bookingStatus: status,
    ...describeState(record, row),
    ...(waitsForBooking(household, record) ? { waitsForBooking: true } : {}),
    ...(record.currency === household.currency ? {} : { asksAmount: true }),
    ledgerLink: row ? { id: row.id, type: row.ledger } : null,
    ...describeImport(household, row),
    brokerageCandidates: row && !isAskedBeside(record) ? [] : findBrokerages(household, record),
    mapping: { eligible: record.payeeKey !== '', expectedMatcherToken: matcherToken(record), when: describePayee(household, record) },
    ...(reconciliation ? { reconciliation } : {}),
    classification: {
      ...(row ? classificationOf(household, record, row) : suggestion.classification),
      reviewReasons: reasonsOf(record, row, reconciliation),
    },
  };
}

/** It stands in the ledger, and a brokerage may count it as well. */
const isAskedBeside = ({ state, question, goneAt }: BankRecord) => state === 'needs_review' && question === null && goneAt === null;

/** What was withdrawn before it reached the ledger is listed nowhere. */
function describeState({ state, goneAt }: BankRecord, row?: StoredEntry): Pick<BankTransactionMeta, 'importState' | 'canImport'> {
  if (row) return { importState: state === 'held' ? 'baseline' : state, canImport: state === 'needs_review' };
  if (goneAt !== null) return { importState: 'superseded', canImport: false };
  return { importState: state === 'held' ? 'baseline' : state, canImport: state !== 'ignored' && state !== 'superseded' };
}

type Stamp = Pick<BankTransactionMeta, 'importedAt' | 'importSource' | 'userSeenAt'>;

function describeImport({ store }: Household, row?: StoredEntry): Stamp {
  const stamp = row && (statementOf(store, IMPORT).get(row.id) as Stamp | undefined);
  return stamp ?? { importedAt: null, importSource: null, userSeenAt: null };
}

const IMPORT = `SELECT imported_at AS importedAt, import_source AS importSource, seen_at AS userSeenAt FROM ledger_imports WHERE entry_id = ?`;

function reasonsOf(
  { question, decidedWhileGone, opening, state, goneAt }: BankRecord,
  row?: StoredEntry,
  reconciliation?: BankReconciliation,
) {
  const isAsked = row !== undefined || reconciliation !== undefined;
  if (!isAsked && state === 'needs_review' && goneAt === null) {
    // The user has taken it out of the ledger because the bank had withdrawn it.
    if (decidedWhileGone !== null) return ['shown_again' as const];
    if (opening === 'unsure') return ['dated_ahead' as const];
  }
  return (question?.reasons ?? []).filter((reason) => reason !== 'settlement_outside_automatic_window');
}

/** Pending payments of accounts that import by themselves need nobody. */
function waitsForBooking({ accounts }: Household, { status, state, accountId, asksUser }: BankRecord): boolean {
  return status === 'pending' && state === 'new' && asksUser === 0 && accounts.get(accountId)?.importsByItself === true;
}

/** Names all that a decision about a record rests on. */
export function matcherToken(record: BankRecord): string {
  const { accountId, payeeKey, amount, currency, status, bookedOn, valuedOn } = record;
  return digest([accountId, payeeKey, amount, currency, status, bookedOn, valuedOn, record.goneAt === null]);
}

export function describePayee(
  { accounts }: Household,
  { accountId, amount, counterparty }: Pick<BankRecord, 'accountId' | 'amount' | 'counterparty'>,
) {
  const [direction, preposition] = amount < 0 ? ['to', 'from'] : ['from', 'into'];
  return `Payments ${direction} ${counterparty || 'somebody without a name'} ${preposition} ${accounts.get(accountId)?.label ?? 'this account'}`;
}

/** The details of the row that stands for it, which the user may have changed. */
function classificationOf(household: Household, record: BankRecord, row: StoredEntry): Suggestion['classification'] {
  return {
    ledger: row.ledger,
    merchant: row.name,
    category: row.category,
    card: row.card,
    region: row.region || household.region,
    ...(row.ledger === 'Spending' ? { sinkingFund: row.sinkingFund } : {}),
    ...(row.action ? { action: row.action } : {}),
    ...(row.description ? { description: row.description } : {}),
    ...(row.loanId ? { loanRepayment: loanRepaymentOf(household, record, row.loanId, row.overpaidPence ?? 0) } : {}),
    confidence: 100,
  };
}

/** The question about a record, as it stands now: candidates that have been decided otherwise meanwhile are gone. */
export function reconciliationOf(household: Household, record: BankRecord, row?: StoredEntry): BankReconciliation | undefined {
  const { question, state } = record;
  if (state !== 'needs_review' || !question) return undefined;
  const records = readNamed(household, question.records);
  const candidates = [
    ...records.map((other) => recordCandidate(household, record, other)),
    ...question.entries.flatMap((id) => entryCandidate(household, id)),
  ];
  const hasNewAmount = row !== undefined && record.amount !== record.agreedAmount && record.goneAt === null;
  const needsDateConfirmation = row === undefined && hasDoubtfulDate(record);
  if (candidates.length === 0 && !hasNewAmount && !needsDateConfirmation) return undefined;
  const shown = {
    needsDateConfirmation,
    canDismiss: row !== undefined,
    candidates,
    ...describeBooking(
      household,
      record,
      records.find(({ status }) => status === 'pending'),
    ),
    confirmedDate: record.confirmedOn === null ? null : formatIsoDay(record.confirmedOn),
    ...(row ? { currentLedger: { amount: fromPence(row.pence), date: formatIsoDay(row.day) } } : {}),
    reasons: [...question.reasons],
  };
  return { requiresAction: true, reviewToken: digest([matcherToken(record), shown]), ...shown };
}

/** In the order in which they are named. */
function readNamed({ store, userId }: Household, ids: readonly string[]): BankRecord[] {
  if (ids.length === 0) return [];
  const records = selectRecords(store, 'WHERE +user_id = ? AND import_id IN (SELECT value FROM json_each(?))', userId, JSON.stringify(ids));
  return ids.flatMap((id) => records.find(({ importId }) => importId === id) ?? []);
}

type Booking = Pick<BankReconciliation, 'originalAmount' | 'settledAmount' | 'originalPendingDate' | 'settlementDate'>;

/** What was pending, and what the bank has made of it. */
function describeBooking({ currency }: Household, record: BankRecord, pending?: BankRecord): Booking {
  const money = (pence: number | null | undefined) => (pence === null || pence === undefined ? null : fromPence(Math.abs(pence)));
  if (record.status === 'pending')
    return {
      originalAmount: money(record.amount),
      settledAmount: null,
      originalPendingDate: formatIsoDay(ledgerDay(record)),
      settlementDate: null,
    };
  const pendingOn = record.pendingOn ?? (pending && ledgerDay(pending));
  return {
    originalAmount: money(record.pendingAmount ?? pending?.amount),
    settledAmount: record.currency === currency ? money(record.amount) : null,
    originalPendingDate: pendingOn ? formatIsoDay(pendingOn) : null,
    settlementDate: formatIsoDay(record.bookedOn),
  };
}

function recordCandidate(household: Household, record: BankRecord, other: BankRecord): BankReconciliationCandidate {
  const row = rowOf(household, other);
  const isOneAccount = other.accountId === record.accountId;
  return {
    bankImportId: other.importId,
    ledgerType: row?.ledger ?? (other.amount < 0 ? 'Spending' : 'Income'),
    ledgerId: row?.id ?? null,
    canSettle: record.entryId === null && (isOneAccount || areSides(record, other, household.accounts)),
    canLink: false,
    amount: fromPence(Math.abs(other.amount)),
    date: formatIsoDay(ledgerDay(other)),
    ...(other.state === 'held' ? {} : { importState: other.state }),
  };
}

function entryCandidate({ store, userId }: Household, id: number): BankReconciliationCandidate[] {
  const row = findEntry(store, userId, id);
  if (!row) return [];
  const { ledger, pence, day } = row;
  return [{ ledgerType: ledger, ledgerId: id, canSettle: false, canLink: true, amount: fromPence(pence), date: formatIsoDay(day) }];
}

function digest(value: unknown): string {
  return createHash('sha256').update(JSON.stringify(value)).digest('hex');
}
