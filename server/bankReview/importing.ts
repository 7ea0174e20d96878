import type { BankImportResult, MappingOutcome } from '#domain/bankReview';
import { fitsPayment } from '#domain/ledger/bankPayments';
import { LEDGER_KINDS, normaliseCreditAction, type LedgerKind } from '#domain/ledger/entry';
import { fromPence, toPence, type Pence } from '#domain/money';
import { selectRecords, type BankRecord } from '#server/bankPayments/bankRecord';
import { keepFromBrokerages } from '#server/bankPayments/brokerages';
import { askFirst, fateOf, isIgnored, updateRecord } from '#server/bankPayments/fate';
import { sideOf, type Household } from '#server/bankPayments/household';
import { importRecord, link } from '#server/bankPayments/ledgerLinks';
import { exchangeRow, rowOf, type RowChoices } from '#server/bankPayments/ledgerRows';
import { matchPayee, reconsider } from '#server/bankPayments/matchAgain';
import { findQuestion } from '#server/bankPayments/matchers';
import { findRule, nothingToRemember, saveRule, type RuleState } from '#server/bankPayments/payeeRules';
import { suggest } from '#server/bankPayments/suggest';
import { readSurroundings } from '#server/bankPayments/surroundings';
import type { Work } from '#server/bankPayments/work';
import type { Incoming } from '#server/core/exchange';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { editEntry } from '#server/ledger/edit';
import type { StoredEntry } from '#server/ledger/storedEntry';
import { checkSeen, keepRecord } from './decisions';

type Request = Incoming<'POST /api/bank-sync/review/{id}/import'>['body'];

/** Adds a payment to the ledger as the user wants it, or says that a question about it comes first. */
export function importByHand(work: Work, record: BankRecord, request: Request): BankImportResult {
  const { entryId, state } = record;
  if (entryId !== null && state === 'imported') return { alreadyImported: true, rowId: entryId };
  checkSeen(record, request.expectedMatcherToken);
  if (fateOf(record) === 'shownTwice') throw new Refusal('A newer bank record has replaced this transaction. Refresh Bank Activity.');
  if (isIgnored(record)) throw new Refusal('This transaction is ignored. Restore it before you add it to your ledger.');
  if (entryId === null && record.goneAt !== null) throw new Refusal('The bank has withdrawn this transaction. Refresh Bank Activity.');
  if (entryId === null && askBeforehand(work, record)) return { reviewRequired: true };
  const row = rowOf(work.household, record);
  const choices = readChoices(work, record, request, row);
  const result = row ? replaceRow(work, record, row, choices) : { rowId: importRecord(work, record, choices, 'manual') };
  // Whoever adds it has seen that a brokerage may count it.
  if (!row) updateRecord(work, record, { keptApart: keepFromBrokerages(work.household, record) });
  const mapping = request.rememberMapping === true ? remember(work, record, choices, request.inHand) : undefined;
  if (!row && request.rememberMapping === false) refuseToRemember(work, record, choices);
  reconsider(work, record);
  return { ...result, ...(mapping && { mapping }) };
}

/** What looks like another payment, or like a row that was typed, is never added without asking. False when there is nothing to ask. */
function askBeforehand(work: Work, record: BankRecord): boolean {
  // The user wants it now: a pending payment is looked at as closely as a booked one.
  const question = findQuestion(readSurroundings(work.household, { ...record, status: 'booked' }));
  if (question) askFirst(work, record, question);
  return question !== null;
}

function readChoices(work: Work, record: BankRecord, request: Request, row?: StoredEntry): RowChoices {
  const { household } = work;
  const { ledger, action } = readKind(work, record, request, row);
  const account = household.accounts.get(record.accountId);
  const pence = row?.pence ?? readAmount(household, record, request);
  const card = account?.isCredit ? account.card! : textOf(request.card);
  const common = { ledger, pence, category: textOf(request.category), card, region: textOf(request.region) };
  if (ledger === 'LoanRepay') return { ...common, ...readLoan(household, record, request) };
  return {
    ...common,
    name: textOf(request.name),
    description: row?.description ?? null,
    ...(ledger === 'Spending' ? { sinkingFund: textOf(request.sinkingFund) || null } : {}),
    ...(action ? { action } : {}),
  };
}

function readKind({ household }: Work, record: BankRecord, request: Request, row?: StoredEntry): Pick<RowChoices, 'ledger' | 'action'> {
  const ledger = LEDGER_KINDS.find((kind) => kind === request.ledger);
  if (!ledger) throw new Refusal('Choose what kind of transaction this is.');
  const action = ledger === 'CreditRepay' ? normaliseCreditAction(request.action) : undefined;
  // A row that is in the ledger already may stay what it is.
  if (row?.ledger === ledger || fitsPayment({ ledger, action }, sideOf(household.accounts.get(record.accountId), record)))
    return { ledger, action };
  throw new Refusal(
    record.amount < 0
      ? 'This money went out. Choose a kind that takes money out.'
      : 'This money came in. Choose a kind that brings money in.',
  );
}

function readLoan(household: Household, record: BankRecord, { loanId, overpaymentAmount }: Request) {
  const { loanRepayment } = suggest(household, record).classification;
  const overpaidPence = toPence(Number(overpaymentAmount ?? 0));
  return { name: '', loanId: Number(loanId), overpaidPence, paymentRail: loanRepayment?.paymentRail ?? 'bank_transfer' };
}

/** The bank's word counts, but for a payment in another currency: what that cost only the user can say. */
function readAmount({ currency }: Household, record: BankRecord, request: Request): Pence {
  const isForeign = record.currency !== currency;
  const paid = Math.abs(record.amount);
  if (!isForeign && request.ledger === 'LoanRepay') return paid;
  const text = textOf(request.amount).trim();
  if (!/^\d{1,12}(\.\d+)?$/.test(text))
    throw new Refusal(
      isForeign ? 'Enter what this payment cost in your own currency.' : 'This amount could not be read. Refresh Bank Activity.',
    );
  const pence = toPence(Number(text));
  if (!isForeign && pence !== paid) throw new Refusal('The bank details changed. Check your choices and try again.');
  return pence;
}

/** The payment keeps its place in the ledger, with all records that belong to it. */
function replaceRow(work: Work, record: BankRecord, row: StoredEntry, choices: RowChoices): BankImportResult {
  if (row.ledger === choices.ledger) {
    editEntry(work.context, work.userId, { id: row.id, tag: row.ledger, updates: updatesOf(choices) }, work.raise);
    keepRecord(work, record);
    return { rowId: row.id, updatedExisting: true };
  }
  if (row.spreadId !== null) throw new Refusal('This purchase is spread over months. Change it in the ledger.');
  const linked = selectRecords(work.context.store, 'WHERE entry_id = ?', row.id);
  const rowId = exchangeRow(work, record, row, choices);
  link(work, record, rowId, { source: 'manual', role: record.role });
  for (const each of linked) updateRecord(work, each, { state: 'imported', entryId: rowId, role: each.role });
  keepRecord(work, record);
  return { rowId, reclassifiedExisting: true, previousLedger: { type: row.ledger } };
}

function updatesOf({ ledger, name, category, card, region, sinkingFund, action, loanId, overpaidPence = 0 }: RowChoices): object {
  const updates = {
    Spending: { name, category, card, region, sinkingFund },
    Income: { name, category, region },
    CreditRepay: { card, action },
    LoanRepay: { loanId, overpaymentAmount: fromPence(overpaidPence) },
  };
  return updates[ledger];
}

const outcomes: Record<LedgerKind, 'import' | 'loan_repayment'> = {
  Spending: 'import',
  Income: 'import',
  CreditRepay: 'import',
  LoanRepay: 'loan_repayment',
};

function remember(work: Work, record: BankRecord, choices: RowChoices, inHand: unknown): MappingOutcome {
  if (record.payeeKey === '') return nothingToRemember;
  rememberChoices(work, record, choices, 'active');
  matchPayee(work, record, inHand);
  return { saved: true, message: '' };
}

/** Whoever wants nothing remembered is asked the next time too, unless a rule stands already. */
function refuseToRemember(work: Work, record: BankRecord, choices: RowChoices): void {
  if (record.payeeKey !== '' && !findRule(work.context.store, work.userId, record)) rememberChoices(work, record, choices, 'refused');
}

function rememberChoices({ context, userId, household }: Work, record: BankRecord, choices: RowChoices, state: RuleState): void {
  const { ledger, category, region, sinkingFund, action, loanId, card } = choices;
  const merchant = ledger === 'LoanRepay' ? (household.loans.find(({ id }) => id === loanId)?.name ?? '') : choices.name;
  // The account may get another card, or its first one: then its payments go there.
  const ownCard = household.accounts.get(record.accountId)?.card ?? (ledger === 'Spending' ? card : null);
  const isOwnCard = card === '' || card === ownCard;
  const said = { ledger, merchant, category, region, ...(isOwnCard ? {} : { card }), sinkingFund, action, loanId };
  saveRule(context.store, userId, record, outcomes[ledger], { choices: said }, state);
}
