import type { BankImportResult, MappingOutcome } from '#domain/bankReview';
import { fitsPayment } from '#domain/ledger/bankPayments';
import { LEDGER_KINDS, normaliseCreditAction, type LedgerKind } from '#domain/ledger/entry';
import { fromPence, toPence, type Pence } from '#domain/money';
import type { StoredRecord } from '#server/banks/records';
import type { Incoming } from '#server/core/exchange';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { editEntry } from '#server/ledger/edit';
import { findEntry } from '#server/ledger/entries';
import type { StoredEntry } from '#server/ledger/storedEntry';
import { suggest } from './classify';
import { checkSeen, keepRecord, reconsider } from './decide';
import { findQuestion } from './engine';
import { sideOf, type Household } from './household';
import { become, importRecord, link } from './links';
import { findMapping, nothingToRemember, saveMapping, type RuleState } from './mappings/storedMappings';
import { addRow, removeRow, type Desk, type RowChoices } from './rows';
import { sortPayee } from './sort';
import { lookAround } from './surroundings';

type Request = Incoming<'POST /api/bank-sync/review/{id}/import'>['body'];

/** Adds a payment to the ledger as the user wants it, or says that a question about it comes first. */
export function importByHand(desk: Desk, record: StoredRecord, request: Request): BankImportResult {
  const { entryId, state } = record;
  if (entryId !== null && state === 'imported') return { alreadyImported: true, rowId: entryId };
  checkSeen(record, request.expectedMatcherToken);
  if (state === 'superseded') throw new Refusal('A newer bank record has replaced this transaction. Refresh Bank Activity.');
  if (state === 'ignored') throw new Refusal('This transaction is ignored. Restore it before you add it to your ledger.');
  if (entryId === null && record.goneAt !== null) throw new Refusal('The bank has withdrawn this transaction. Refresh Bank Activity.');
  if (entryId === null && hasOpenQuestion(desk, record)) return { reviewRequired: true };
  const row = record.entryId === null ? undefined : findEntry(desk.context.store, desk.userId, record.entryId);
  const choices = readChoices(desk, record, request, row);
  const result = row ? replaceRow(desk, record, row, choices) : { rowId: importRecord(desk, record, choices, 'manual') };
  const mapping = request.rememberMapping === true ? remember(desk, record, choices, request.inHand) : undefined;
  if (!row && request.rememberMapping === false) refuseToRemember(desk, record, choices);
  reconsider(desk, record);
  return { ...result, ...(mapping && { mapping }) };
}

/** What looks like another payment, or like a row that was typed, is never added without asking. */
function hasOpenQuestion(desk: Desk, record: StoredRecord): boolean {
  // The user wants it now: a pending payment is looked at as closely as a booked one.
  const question = findQuestion(lookAround(desk.household, { ...record, status: 'booked' }));
  if (question) become(desk, record, { is: 'open', question });
  return question !== null;
}

function readChoices(desk: Desk, record: StoredRecord, request: Request, row?: StoredEntry): RowChoices {
  const { household } = desk;
  const { ledger, action } = readKind(desk, record, request, row);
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

function readKind({ household }: Desk, record: StoredRecord, request: Request, row?: StoredEntry): Pick<RowChoices, 'ledger' | 'action'> {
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

function readLoan(household: Household, record: StoredRecord, { loanId, overpaymentAmount }: Request) {
  const { loanRepayment } = suggest(household, record).classification;
  const overpaidPence = toPence(Number(overpaymentAmount ?? 0));
  return { name: '', loanId: Number(loanId), overpaidPence, paymentRail: loanRepayment?.paymentRail ?? 'bank_transfer' };
}

/** The bank's word counts, but for a payment in another currency: what that cost only the user can say. */
function readAmount({ currency }: Household, record: StoredRecord, request: Request): Pence {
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
function replaceRow(desk: Desk, record: StoredRecord, row: StoredEntry, choices: RowChoices): BankImportResult {
  const { store } = desk.context;
  if (row.ledger === choices.ledger) {
    editEntry(desk.context, desk.userId, { id: row.id, tag: row.ledger, updates: updatesOf(choices) }, desk.raise);
    keepRecord(desk, record);
    return { rowId: row.id, updatedExisting: true };
  }
  if (row.spread_id !== null) throw new Refusal('This purchase is spread over months. Change it in the ledger.');
  const linked = store.prepare('SELECT import_id AS importId, role FROM bank_records WHERE entry_id = ?').all(row.id) as {
    importId: string;
    role: string | null;
  }[];
  removeRow(desk, row.id);
  const rowId = addRow(desk, record, choices, row.day);
  link(desk, record, rowId, { source: 'manual', role: record.role });
  const relink = store.prepare("UPDATE bank_records SET entry_id = ?, role = ?, import_state = 'imported' WHERE import_id = ?");
  for (const { importId, role } of linked) relink.run(rowId, role, importId);
  keepRecord(desk, record);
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

function remember(desk: Desk, record: StoredRecord, choices: RowChoices, inHand: unknown): MappingOutcome {
  if (record.payeeKey === '') return nothingToRemember;
  saveRule(desk, record, choices, 'active');
  sortPayee(desk, record, inHand);
  return { saved: true, message: '' };
}

/** Whoever wants nothing remembered is asked the next time too, unless a rule stands already. */
function refuseToRemember(desk: Desk, record: StoredRecord, choices: RowChoices): void {
  if (record.payeeKey !== '' && !findMapping(desk.context.store, desk.userId, record)) saveRule(desk, record, choices, 'refused');
}

function saveRule({ context, userId, household }: Desk, record: StoredRecord, choices: RowChoices, state: RuleState): void {
  const { ledger, category, region, sinkingFund, action, loanId, card } = choices;
  const merchant = ledger === 'LoanRepay' ? (household.loans.find(({ id }) => id === loanId)?.name ?? '') : choices.name;
  // The account may get another card: then its payments go there.
  const isOwnCard = card === '' || card === household.accounts.get(record.accountId)?.card;
  const said = { ledger, merchant, category, region, ...(isOwnCard ? {} : { card }), sinkingFund, action, loanId };
  saveMapping(context.store, userId, record, outcomes[ledger], { choices: said }, state);
}
