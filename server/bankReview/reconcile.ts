import type { BankReconcileResult } from '#domain/bankReview';
import type { BankReconciliation, BankReconciliationCandidate } from '#domain/bankRecords';
import { dayOf, parseIsoDay } from '#domain/dates';
import type { ResourceName } from '#domain/resources';
import type { StoredRecord } from '#server/banks/records';
import type { Incoming } from '#server/core/exchange';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { findEntry } from '#server/ledger/entries';
import { dayOfIso, ledgerDate } from './days';
import { keepRecord, reconsider, takeRecord } from './decide';
import { reconciliationOf } from './describe';
import { findEvidentSides, findQuestion } from './engine';
import { adoptAmount, asksAboutTyped, become, joinSides, link, note, refund, settle } from './links';
import { tellOutcome } from './outcome';
import { addRow, changeDay, removeRow, type Desk } from './rows';
import { hasDoubtfulDate, sortRecords } from './sort';
import { lookAround } from './surroundings';

type Request = Incoming<'POST /api/bank-sync/review/{id}/reconcile'>['body'];

/** Answers the question about a record, and tells how everything stands that it touched. */
export function reconcile(desk: Desk, id: string, request: Request): BankReconcileResult {
  const changed = new Set<ResourceName>();
  const noting: Desk = {
    ...desk,
    raise: (...resources) => {
      for (const resource of resources) changed.add(resource);
      desk.raise(...resources);
    },
  };
  const { context, userId, household, touched } = desk;
  const record = takeRecord(desk, id);
  const row = record.entryId === null ? undefined : findEntry(context.store, userId, record.entryId);
  const question = reconciliationOf(household, record, row);
  if (!question || question.reviewToken !== request.expectedReviewToken)
    throw new Refusal('The bank or ledger details changed. Refresh Bank Activity and review again.', {
      code: 'BANK_IMPORT_RECONCILIATION_CONFLICT',
    });
  const candidate = findCandidate(question, request);
  const named = question.candidates.flatMap(({ bankImportId }) => bankImportId ?? []);
  answer(noting, record, request, question, candidate);
  reconsider(noting, record);
  // What they ask may rest on it.
  for (const each of named) touched.add(each);
  return { changedResources: [...changed], ...tellOutcome(desk) };
}

function findCandidate({ candidates }: BankReconciliation, request: Request): BankReconciliationCandidate | undefined {
  const { candidateBankImportId, ledgerId, ledgerType } = request;
  if (candidateBankImportId !== undefined) return candidates.find(({ bankImportId }) => bankImportId === candidateBankImportId);
  if (ledgerId === undefined || ledgerId === null) return undefined;
  return candidates.find((each) => !each.bankImportId && each.ledgerId === ledgerId && each.ledgerType === ledgerType);
}

function answer(
  desk: Desk,
  record: StoredRecord,
  request: Request,
  question: BankReconciliation,
  candidate: BankReconciliationCandidate | undefined,
): void {
  const { action } = request;
  if (action === 'date') return confirmDate(desk, record, request.confirmedDate);
  if (action === 'dismiss' && record.entryId !== null) return keepRecord(desk, record);
  if (question.needsDateConfirmation) throw new Refusal('Confirm the purchase date first.');
  if (action === 'separate') return keepApart(desk, record, question);
  if (action === 'settle' && (candidate?.canSettle || (!candidate && record.entryId !== null))) return settleWith(desk, record, candidate);
  if (action === 'link' && candidate?.canLink && record.entryId === null) return linkTo(desk, record, candidate.ledgerId!);
  throw new Refusal('This choice doesn’t fit the transaction any more. Refresh Bank Activity and review again.');
}

/** Without another record the row follows the bank. */
function settleWith(desk: Desk, record: StoredRecord, candidate: BankReconciliationCandidate | undefined): void {
  if (!candidate) {
    adoptAmount(desk, record);
    return changeDay(desk, record.entryId!, dayOfIso(ledgerDate(record)));
  }
  const other = takeRecord(desk, candidate.bankImportId!);
  if (other.accountId !== record.accountId) return joinSides(desk, record, other, 'manual');
  settle(desk, record, other);
  sortRecords(desk, [other]);
}

function linkTo(desk: Desk, record: StoredRecord, entryId: number): void {
  const row = findEntry(desk.context.store, desk.userId, entryId);
  const card = desk.household.accounts.get(record.accountId)?.card;
  if (record.amount > 0 && row?.ledger === 'Spending' && card && row.card !== card) {
    removeRow(desk, entryId);
    const bill = { ledger: 'CreditRepay', pence: row.pence, name: card, category: '', card, region: '', action: 'repayment' } as const;
    return link(desk, record, addRow(desk, record, bill, row.day), { source: 'manual' });
  }
  if (record.amount > 0 && row?.ledger === 'Spending') {
    if (!asksAboutTyped(desk, record)) refund(desk, record, entryId, 'manual');
    return;
  }
  link(desk, record, entryId, { source: 'manual', isTyped: true });
  // A bill may have been typed as spending, and the card's bank has told of it as well.
  const [side] = findEvidentSides(lookAround(desk.household, record));
  if (side) joinSides(desk, record, side.record, 'manual');
}

/** They are different payments, and nobody asks again. */
function keepApart(desk: Desk, record: StoredRecord, { candidates }: BankReconciliation): void {
  const apart = candidates.map(({ bankImportId, ledgerId }) => bankImportId ?? String(ledgerId));
  note(desk, record, { keptApart: [...new Set([...record.keptApart, ...apart])] });
  if (record.entryId !== null) return keepRecord(desk, record);
  askTheRest(desk, record);
}

/** What is left to ask is asked; without a question the user goes on with the details. */
function askTheRest(desk: Desk, record: StoredRecord): void {
  const { household } = desk;
  const look = lookAround(household, record);
  const question = findQuestion(look);
  become(desk, record, { is: 'open', isReady: !question && look.suggestion.isSure, question });
}

function confirmDate(desk: Desk, record: StoredRecord, value: unknown): void {
  const text = textOf(value);
  const day = parseIsoDay(text);
  if (day === null) throw new Refusal('Choose the date of the purchase.');
  if (day > dayOf(desk.context.now())) throw new Refusal('The purchase date can’t be in the future.');
  note(desk, record, { confirmedOn: text });
  if (record.entryId !== null) changeDay(desk, record.entryId, day);
  else if (!hasDoubtfulDate(record)) askTheRest(desk, record);
}
