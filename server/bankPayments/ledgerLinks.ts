import type { CreditAction } from '#domain/ledger/entry';
import type { Pence } from '#domain/money';
import type { Store } from '#server/core/database';
import { Refusal } from '#server/core/refusal';
import { findEntry, stampImport } from '#server/ledger/entries';
import { leaveToOpening, keepInOpening } from '#server/ledger/opening';
import type { StoredEntry } from '#server/ledger/storedEntry';
import { ledgerDay, type BankRecord } from './bankRecord';
import { askAboutRow, confirmRow, fateOf, setFate, updateRecord } from './fate';
import { exchangeWords } from './keepRecords';
import { addRow, changeAmount, changeDay, removeRow, rowOf, type RowChoices } from './ledgerRows';
import { readSurroundings } from './surroundings';
import type { Work } from './work';

type ImportSource = 'manual' | 'automatic';

/** Lets a ledger row stand for a payment. Rows that the user typed are no news to them. */
export function link(
  work: Work,
  record: BankRecord,
  entryId: number,
  { source, role = null, isTyped = false }: { source: ImportSource; role?: BankRecord['role']; isTyped?: boolean },
): void {
  const { context, userId, raise, household } = work;
  const { store, now } = context;
  const at = now().toISOString();
  setFate(work, record, { is: role ?? 'row', entryId });
  const isStamped = store.prepare('SELECT 1 FROM ledger_imports WHERE entry_id = ?').get(entryId);
  if (!isStamped)
    stampImport(store, userId, entryId, {
      bankImportId: record.importId,
      accountLabel: household.accounts.get(record.accountId)?.label ?? '',
      importedAt: at,
      importSource: source,
      userSeenAt: source === 'manual' || isTyped ? at : null,
    });
  moveOntoCard(work, record, entryId);
  raise('transactions');
}

/** Money back that somebody typed before the credit card's account told of it lowers what is owed there. */
function moveOntoCard({ context, household }: Work, { accountId, amount }: BankRecord, entryId: number): void {
  const account = household.accounts.get(accountId);
  if (amount > 0 && account?.isCredit)
    context.store.prepare("UPDATE ledger_entries SET card = ? WHERE id = ? AND ledger = 'Income'").run(account.card, entryId);
}

/** Makes the row of a payment. */
export function importRecord(work: Work, record: BankRecord, choices: RowChoices, source: ImportSource): number {
  const id = addRow(work, record, choices);
  // What somebody reads off as owed on a credit card has that day's purchases in it, also those that its bank books later.
  const isOwed = choices.ledger === 'Spending' && work.household.accounts.get(record.accountId)?.isCredit === true;
  if (record.opening === 'holds' || isOwed) leaveToOpening(work.context.store, work.userId, [id]);
  link(work, record, id, { source });
  return id;
}

function costAfterRefunds(store: Store, entryId: number, paid: Pence): Pence {
  const refunded = store
    .prepare("SELECT ifnull(sum(amount), 0) FROM bank_records WHERE entry_id = ? AND role = 'refund'")
    .pluck()
    .get(entryId);
  return Math.abs(paid) - (refunded as Pence);
}

/** Whether a payment's row costs what the bank `said` once: then nobody has changed it, and it may follow the bank. */
export function rowCosts({ household }: Work, record: BankRecord, said: Pence | null): boolean {
  const row = rowOf(household, record);
  if (!row || row.spreadId !== null || said === null) return false;
  return row.pence === costAfterRefunds(household.store, row.id, said);
}

/** The row takes over what the bank says now. */
export function adoptAmount(work: Work, record: BankRecord): void {
  const { store } = work.context;
  if (record.entryId !== null && record.currency === work.household.currency)
    changeAmount(work, record.entryId, Math.max(0, costAfterRefunds(store, record.entryId, record.amount)));
  confirmRow(work, record);
}

/**
 * With a new amount, or since a file came in, a payment may turn out to be a row of the ledger: then the user is asked, and
 * the answer is true.
 */
export function askWhetherTyped(work: Work, record: BankRecord): boolean {
  const { typed } = readSurroundings(work.household, record);
  if (typed.length === 0) return false;
  askAboutRow(work, record, { records: [], entries: typed.map(({ id }) => id), reasons: ['possible_duplicate'] });
  return true;
}

/** By the user's word two records of one account are one payment: the earlier one goes on, with what the bank says now. */
export function mergeRecords(work: Work, record: BankRecord, earlier: BankRecord): void {
  exchangeWords(work.context.store, earlier, record);
  setFate(work, record, { is: 'shownTwice', as: earlier.importId });
  updateRecord(work, earlier, {
    keptApart: [...earlier.keptApart, ...record.keptApart],
    confirmedOn: record.confirmedOn ?? earlier.confirmedOn,
  });
  if (earlier.role === 'refund') return adoptRefund(work, earlier);
  if (earlier.entryId === null || earlier.role !== null) return;
  const isChanged = earlier.amount !== earlier.agreedAmount;
  adoptAmount(work, earlier);
  if (isChanged) askWhetherTyped(work, earlier);
}

/** More or less came back than was said at first. */
export function adoptRefund(work: Work, record: BankRecord): void {
  const row = rowOf(work.household, record);
  if (!row || record.agreedAmount === null) return;
  const pence = row.pence + record.agreedAmount - record.amount;
  if (pence < 0) throw new Refusal('This purchase cost less than what came back. Choose another one.');
  changeAmount(work, row.id, pence);
  confirmRow(work, record);
}

/** Money came back: its purchase cost less. */
export function linkRefund(work: Work, record: BankRecord, entryId: number, source: ImportSource): void {
  const row = findEntry(work.context.store, work.userId, entryId);
  if (!row || row.pence < record.amount) throw new Refusal('This purchase cost less than what came back. Choose another one.');
  changeAmount(work, entryId, row.pence - record.amount);
  link(work, record, entryId, { source, role: 'refund' });
}

/**
 * Two accounts tell of the same money. Between the user's own accounts it is neither spending nor income;
 * with a credit card it is one repayment, or one advance.
 */
export function joinSides(work: Work, one: BankRecord, two: BankRecord, source: ImportSource): void {
  const { accounts } = work.household;
  const [out, back] = one.amount < 0 ? [one, two] : [two, one];
  const ofCard = [back, out].find(({ accountId }) => accounts.get(accountId)?.isCredit);
  if (!ofCard) return joinMoves(work, out, back);
  const paid = ofCard === back ? out : back;
  if (paid.opening !== null && paid.entryId === null && ofCard.entryId === null) return askAboutOpening(work, paid, ofCard);
  const action = ofCard === back ? 'repayment' : 'cash_advance';
  const entryId = keepOneRow(work, out, back, { card: accounts.get(ofCard.accountId)!.card!, action });
  link(work, out, entryId, { source });
  link(work, back, entryId, { source, role: 'mirror' });
}

function joinMoves(work: Work, out: BankRecord, back: BankRecord): void {
  for (const { id } of rowsOf(work, out, back)) removeRow(work, id);
  setFate(work, out, { is: 'moved', mateId: back.importId });
  setFate(work, back, { is: 'moved', mateId: out.importId });
  work.raise('bankSync');
}

/**
 * A card's bill was on its way when the account that paid it was linked: whether the opening balance is without it is asked
 * once, about either side.
 */
function askAboutOpening(work: Work, paid: BankRecord, ofCard: BankRecord): void {
  // The question stands with the payment itself, or is answered there.
  if (fateOf(paid) !== 'earlier') return setFate(work, ofCard, { is: 'leftOut' });
  setFate(work, ofCard, { is: 'open' });
  updateRecord(work, ofCard, { asksUser: 1, opening: 'unsure' });
}

/** Both may have a row already: one goes on as what moved the card's debt, or a new one comes. */
function keepOneRow(work: Work, out: BankRecord, back: BankRecord, { card, action }: { card: string; action: CreditAction }): number {
  const rows = rowsOf(work, out, back);
  const kept = rows.find((row) => row.ledger === 'CreditRepay' && row.card === card);
  for (const row of rows) if (row !== kept) removeRow(work, row.id);
  if (kept) changeDay(work, kept.id, ledgerDay(out));
  // In another currency only the rows said what it cost.
  const pence = rows[0]?.pence ?? back.amount;
  const id = kept?.id ?? addRow(work, out, { ledger: 'CreditRepay', pence, name: card, category: '', card, region: '', action });
  keepInOpening(work.context.store, work.userId, id, rows.find(({ inOpening }) => inOpening)?.inOpening ?? null);
  return id;
}

function rowsOf(work: Work, ...records: BankRecord[]): StoredEntry[] {
  const ids = new Set(records.flatMap(({ entryId }) => entryId ?? []));
  return [...ids].flatMap((id) => findEntry(work.context.store, work.userId, id) ?? []);
}
