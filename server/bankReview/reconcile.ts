import type { BankReconciliation, BankReconciliationCandidate } from '#domain/bankRecords';
import type { BankReconcileResult } from '#domain/bankReview';
import { dayOf, parseIsoDay } from '#domain/dates';
import type { ResourceName } from '#domain/resources';
import { hasDoubtfulDate, ledgerDay, type BankRecord } from '#server/bankPayments/bankRecord';
import { askFirst, setFate, updateRecord } from '#server/bankPayments/fate';
import { adoptAmount, askWhetherTyped, joinSides, link, linkRefund, mergeRecords } from '#server/bankPayments/ledgerLinks';
import { changeDay, exchangeRow, rowOf } from '#server/bankPayments/ledgerRows';
import { reconsider } from '#server/bankPayments/matchAgain';
import { findEvidentSides, findQuestion } from '#server/bankPayments/matchers';
import { matchRecords } from '#server/bankPayments/matchRecords';
import { readSurroundings } from '#server/bankPayments/surroundings';
import type { Work } from '#server/bankPayments/work';
import type { Incoming } from '#server/core/exchange';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { findEntry } from '#server/ledger/entries';
import type { StoredEntry } from '#server/ledger/storedEntry';
import { keepRecord, takeRecord } from './decisions';
import { reconciliationOf } from './describe';
import { tellOutcome } from './outcome';

type Request = Incoming<'POST /api/bank-sync/review/{id}/reconcile'>['body'];

/** Answers the question about a record, and tells how everything stands that it touched. */
export function reconcile(work: Work, id: string, request: Request): BankReconcileResult {
  const changed = new Set<ResourceName>();
  const noting: Work = {
    ...work,
    raise: (...resources) => {
      for (const resource of resources) changed.add(resource);
      work.raise(...resources);
    },
  };
  const { household, touched } = work;
  const record = takeRecord(work, id);
  const row = rowOf(household, record);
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
  return { changedResources: [...changed], ...tellOutcome(work) };
}

function findCandidate({ candidates }: BankReconciliation, request: Request): BankReconciliationCandidate | undefined {
  const { candidateBankImportId, ledgerId, ledgerType } = request;
  if (candidateBankImportId !== undefined) return candidates.find(({ bankImportId }) => bankImportId === candidateBankImportId);
  if (ledgerId === undefined || ledgerId === null) return undefined;
  return candidates.find((each) => !each.bankImportId && each.ledgerId === ledgerId && each.ledgerType === ledgerType);
}

function answer(
  work: Work,
  record: BankRecord,
  request: Request,
  question: BankReconciliation,
  candidate: BankReconciliationCandidate | undefined,
): void {
  const { action } = request;
  if (action === 'date') return confirmDate(work, record, request.confirmedDate);
  if (action === 'dismiss' && record.entryId !== null) return keepRecord(work, record);
  if (question.needsDateConfirmation) throw new Refusal('Confirm the purchase date first.');
  if (action === 'separate') return keepApart(work, record, question);
  if (action === 'settle' && (candidate?.canSettle || (!candidate && record.entryId !== null))) return settleWith(work, record, candidate);
  if (action === 'link' && candidate?.canLink && record.entryId === null) return linkTo(work, record, candidate.ledgerId!);
  throw new Refusal('This choice doesn’t fit the transaction any more. Refresh Bank Activity and review again.');
}

/** Without another record the row follows the bank. */
function settleWith(work: Work, record: BankRecord, candidate: BankReconciliationCandidate | undefined): void {
  if (!candidate) {
    adoptAmount(work, record);
    return changeDay(work, record.entryId!, ledgerDay(record));
  }
  const other = takeRecord(work, candidate.bankImportId!);
  if (other.accountId !== record.accountId) return joinSides(work, record, other, 'manual');
  mergeRecords(work, record, other);
  matchRecords(work, [other]);
}

function linkTo(work: Work, record: BankRecord, entryId: number): void {
  const row = findEntry(work.context.store, work.userId, entryId);
  const card = work.household.accounts.get(record.accountId)?.card;
  if (record.amount > 0 && row?.ledger === 'Spending') {
    if (card && row.card !== card) linkSpentBill(work, record, row, card);
    else if (!askWhetherTyped(work, record)) linkRefund(work, record, entryId, 'manual');
    return;
  }
  link(work, record, entryId, { source: 'manual', isTyped: true });
  // It may have been typed with a round sum.
  if (row?.spreadId === null) adoptAmount(work, record);
  // A bill may have been typed as spending, and the card's bank has told of it as well.
  const [side] = findEvidentSides(readSurroundings(work.household, record));
  if (side) joinSides(work, record, side.record, 'manual');
}

/** A card's bill stands in the ledger as spending with the card that paid it. */
function linkSpentBill(work: Work, record: BankRecord, row: StoredEntry, card: string): void {
  const bill = { ledger: 'CreditRepay', pence: row.pence, name: card, category: '', card, region: '', action: 'repayment' } as const;
  link(work, record, exchangeRow(work, record, row, bill), { source: 'manual' });
}

/** They are different payments, and nobody asks again. */
function keepApart(work: Work, record: BankRecord, { candidates }: BankReconciliation): void {
  const apart = candidates.map(({ bankImportId, ledgerId }) => bankImportId ?? String(ledgerId));
  updateRecord(work, record, { keptApart: [...new Set([...record.keptApart, ...apart])] });
  if (record.entryId !== null) return keepRecord(work, record);
  askTheRest(work, record);
}

/** What is left to ask is asked; without a question the user goes on with the details. */
function askTheRest(work: Work, record: BankRecord): void {
  const { household } = work;
  const around = readSurroundings(household, record);
  const question = findQuestion(around);
  if (question) askFirst(work, record, question);
  else setFate(work, record, { is: 'open', isReady: around.suggestion.isSure });
}

function confirmDate(work: Work, record: BankRecord, value: unknown): void {
  const day = parseIsoDay(textOf(value));
  if (day === null) throw new Refusal('Choose the date of the purchase.');
  if (day > dayOf(work.context.now())) throw new Refusal('The purchase date can’t be in the future.');
  updateRecord(work, record, { confirmedOn: day });
  if (record.entryId !== null) changeDay(work, record.entryId, day);
  else if (!hasDoubtfulDate(record)) askTheRest(work, record);
}
