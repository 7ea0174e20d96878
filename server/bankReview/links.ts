import type { Pence } from '#domain/money';
import { exchangeWords, selectRecords, type BankQuestion, type StoredRecord } from '#server/banks/records';
import { statementOf, type Store } from '#server/core/database';
import { Refusal } from '#server/core/refusal';
import { findEntry, stampImport } from '#server/ledger/entries';
import { dayOfIso, ledgerDate } from './days';
import { addRow, changeAmount, changeDay, removeRow, type Desk, type RowChoices } from './rows';
import { lookAround } from './surroundings';

type ImportSource = 'manual' | 'automatic';

const columns = {
  state: 'import_state',
  entryId: 'entry_id',
  role: 'role',
  mateId: 'mate_id',
  supersededBy: 'superseded_by',
  agreedAmount: 'agreed_amount',
  confirmedOn: 'confirmed_on',
  pendingAmount: 'pending_amount',
  pendingOn: 'pending_on',
  keptApart: 'kept_apart',
  question: 'question',
  dismissed: 'dismissed',
  isManual: 'is_manual',
} as const;

/** Writes down what became of a record, also into the one in hand. */
export function note(
  { context, touched }: Pick<Desk, 'context' | 'touched'>,
  record: StoredRecord,
  change: Partial<Pick<StoredRecord, keyof typeof columns>>,
): void {
  const names = Object.keys(change) as (keyof typeof columns)[];
  const values = names.map((name) => {
    const value = change[name] ?? null;
    return typeof value === 'object' && value !== null ? JSON.stringify(value) : value;
  });
  const [set, isNew] = [names.map((name) => `${columns[name]} = ?`), names.map((name) => `${columns[name]} IS NOT ?`)];
  statementOf(context.store, `UPDATE bank_records SET ${set.join(', ')} WHERE import_id = ? AND (${isNew.join(' OR ')})`).run(
    ...values,
    record.importId,
    ...values,
  );
  Object.assign(record, change);
  touched.add(record.importId);
}

/** What has become of a payment that a bank tells of. */
type Fate =
  /** Undecided: ready to be added as suggested, or the user is asked. */
  | { is: 'open'; isReady?: boolean; question?: BankQuestion | null }
  /** In the ledger: a row, the other account's view of one, or money that came off one. */
  | { is: 'row' | 'mirror' | 'refund'; entryId: number }
  /** On its way between the user's own accounts. */
  | { is: 'moved'; mateId: string }
  | { is: 'leftOut' }
  /** By the user's word the bank shows one payment twice. */
  | { is: 'shownTwice'; as: string };

const nowhere = { entryId: null, role: null, mateId: null, supersededBy: null, question: null } as const;

/** The only place where a record's fate is written. */
export function become(desk: Pick<Desk, 'context' | 'touched'>, record: StoredRecord, fate: Fate): void {
  if (fate.is === 'open')
    return note(desk, record, { ...nowhere, state: fate.isReady ? 'new' : 'needs_review', question: fate.question ?? null });
  // Whoever decides about what the bank has withdrawn knows it.
  const decided = { ...nowhere, dismissed: record.goneAt === null ? null : 'gone' };
  if (fate.is === 'leftOut') return note(desk, record, { ...decided, state: 'ignored' });
  if (fate.is === 'moved') return note(desk, record, { ...decided, state: 'ignored', mateId: fate.mateId });
  if (fate.is === 'shownTwice') return note(desk, record, { ...decided, state: 'superseded', supersededBy: fate.as });
  const role = fate.is === 'row' ? null : fate.is;
  note(desk, record, { ...decided, state: 'imported', entryId: fate.entryId, role, agreedAmount: record.amount, isManual: 0 });
}

/** What stands in the ledger, and the bank says otherwise: the user has the last word. */
export function askAbout(desk: Pick<Desk, 'context' | 'touched'>, record: StoredRecord, question: BankQuestion | null): void {
  note(desk, record, { state: 'needs_review', question });
}

/** It stays where it is, and the ledger says what the bank does. */
export function agree(desk: Pick<Desk, 'context' | 'touched'>, record: StoredRecord): void {
  const { entryId, role } = record;
  if (entryId !== null) become(desk, record, { is: role ?? 'row', entryId });
}

export function findRecord(store: Store, userId: number, importId: string): StoredRecord | undefined {
  return selectRecords(store, "WHERE import_id = ? AND user_id = ? AND import_state != 'held'", importId, userId)[0];
}

/**
 * Records that can't become rows before the user has said whether something else is the same payment. What the bank has
 * withdrawn meanwhile is asked no more, unless it was missing at the reading `at` for the first time.
 */
export function readQuestions(store: Store, userId: number, at = ''): StoredRecord[] {
  return selectRecords(
    store,
    `INDEXED BY bank_records_by_question
     WHERE user_id = ? AND question IS NOT NULL AND import_state = 'needs_review' AND entry_id IS NULL AND (gone_at IS NULL OR gone_at = ?)`,
    userId,
    at,
  );
}

/** Lets a ledger row stand for a payment. Rows that the user typed are no news to them. */
export function link(
  desk: Desk,
  record: StoredRecord,
  entryId: number,
  { source, role = null, isTyped = false }: { source: ImportSource; role?: StoredRecord['role']; isTyped?: boolean },
): void {
  const { context, userId, raise, household } = desk;
  const { store, now } = context;
  const at = now().toISOString();
  become(desk, record, { is: role ?? 'row', entryId });
  const isStamped = store.prepare('SELECT 1 FROM ledger_imports WHERE entry_id = ?').get(entryId);
  if (!isStamped)
    stampImport(store, userId, entryId, {
      bankImportId: record.importId,
      accountLabel: household.accounts.get(record.accountId)?.label ?? '',
      importedAt: at,
      importSource: source,
      userSeenAt: source === 'manual' || isTyped ? at : null,
    });
  takeCard(desk, record, entryId);
  raise('transactions');
}

/** Money back that somebody typed before the credit card's account told of it lowers what is owed there. */
function takeCard({ context, household }: Desk, { accountId, amount }: StoredRecord, entryId: number): void {
  const account = household.accounts.get(accountId);
  if (amount > 0 && account?.isCredit)
    context.store.prepare("UPDATE ledger_entries SET card = ? WHERE id = ? AND ledger = 'Income'").run(account.card, entryId);
}

/** Makes the row of a payment. */
export function importRecord(desk: Desk, record: StoredRecord, choices: RowChoices, source: ImportSource): number {
  const id = addRow(desk, record, choices);
  link(desk, record, id, { source });
  return id;
}

/** What a row should cost after its payment and all refunds of it. */
function owedBy(store: Store, entryId: number, paid: Pence): Pence {
  const refunded = store
    .prepare("SELECT ifnull(sum(amount), 0) FROM bank_records WHERE entry_id = ? AND role = 'refund'")
    .pluck()
    .get(entryId);
  return Math.abs(paid) - (refunded as Pence);
}

/** Whether a row still costs what the bank said when it was imported: then it may follow the bank. */
export function followsBank(desk: Desk, { entryId, agreedAmount }: StoredRecord): boolean {
  const row = entryId === null ? undefined : findEntry(desk.context.store, desk.userId, entryId);
  return (
    row !== undefined && row.spread_id === null && agreedAmount !== null && row.pence === owedBy(desk.context.store, row.id, agreedAmount)
  );
}

/** The row takes over what the bank says now. */
export function adoptAmount(desk: Desk, record: StoredRecord): void {
  const { store } = desk.context;
  if (record.entryId !== null && record.currency === desk.household.currency)
    changeAmount(desk, record.entryId, Math.max(0, owedBy(store, record.entryId, record.amount)));
  agree(desk, record);
}

/**
 * With a new amount, or since a file came in, a payment may turn out to be a row of the ledger: then the user is asked, and
 * the answer is true.
 */
export function asksAboutTyped(desk: Desk, record: StoredRecord): boolean {
  const { typed } = lookAround(desk.household, record);
  if (typed.length === 0) return false;
  askAbout(desk, record, { records: [], entries: typed.map(({ id }) => id), reasons: ['possible_duplicate'] });
  return true;
}

/** By the user's word two records of one account are one payment: the earlier one goes on, with what the bank says now. */
export function settle(desk: Desk, record: StoredRecord, earlier: StoredRecord): void {
  exchangeWords(desk.context.store, earlier, record);
  become(desk, record, { is: 'shownTwice', as: earlier.importId });
  note(desk, earlier, { keptApart: [...earlier.keptApart, ...record.keptApart], confirmedOn: record.confirmedOn ?? earlier.confirmedOn });
  if (earlier.role === 'refund') return adoptRefund(desk, earlier);
  if (earlier.entryId === null || earlier.role !== null) return;
  const isChanged = earlier.amount !== earlier.agreedAmount;
  adoptAmount(desk, earlier);
  if (isChanged) asksAboutTyped(desk, earlier);
}

/** More or less came back than was said at first. */
export function adoptRefund(desk: Desk, record: StoredRecord): void {
  const row = record.entryId === null ? undefined : findEntry(desk.context.store, desk.userId, record.entryId);
  if (!row || record.agreedAmount === null) return;
  const pence = row.pence + record.agreedAmount - record.amount;
  if (pence < 0) throw new Refusal('This purchase cost less than what came back. Choose another one.');
  changeAmount(desk, row.id, pence);
  agree(desk, record);
}

/** Money came back: its purchase cost less. */
export function refund(desk: Desk, record: StoredRecord, entryId: number, source: ImportSource): void {
  const row = findEntry(desk.context.store, desk.userId, entryId);
  if (!row || row.pence < record.amount) throw new Refusal('This purchase cost less than what came back. Choose another one.');
  changeAmount(desk, entryId, row.pence - record.amount);
  link(desk, record, entryId, { source, role: 'refund' });
}

/**
 * Two accounts tell of the same money. Between the user's own accounts it is neither spending nor income;
 * with a credit card it is one repayment, or one advance.
 */
export function joinSides(desk: Desk, one: StoredRecord, two: StoredRecord, source: ImportSource): void {
  const { accounts } = desk.household;
  const [out, back] = one.amount < 0 ? [one, two] : [two, one];
  const isRepaid = accounts.get(back.accountId)?.isCredit === true;
  const { isCredit, card } = accounts.get((isRepaid ? back : out).accountId)!;
  const bill = keepBill(desk, [out, back], isCredit ? card : null);
  if (!isCredit) return joinMoves(desk, out, back);
  const action = isRepaid ? 'repayment' : 'cash_advance';
  const choices = {
    ledger: 'CreditRepay',
    pence: bill.pence ?? back.amount,
    name: card!,
    category: '',
    card: card!,
    region: '',
    action,
  } as const;
  const entryId = bill.id ?? addRow(desk, out, choices);
  if (bill.id) changeDay(desk, bill.id, dayOfIso(ledgerDate(out)));
  link(desk, out, entryId, { source });
  link(desk, back, entryId, { source, role: 'mirror' });
}

/** Of the rows of both only one goes on, as the card's bill. In another currency they alone say what it cost. */
function keepBill(desk: Desk, records: readonly StoredRecord[], card: string | null): { id?: number; pence?: Pence } {
  const ids = new Set(records.flatMap(({ entryId }) => entryId ?? []));
  const rows = [...ids].flatMap((id) => findEntry(desk.context.store, desk.userId, id) ?? []);
  const kept = rows.find((row) => card !== null && row.ledger === 'CreditRepay' && row.card === card);
  for (const row of rows) if (row !== kept) removeRow(desk, row.id);
  for (const record of records) if (record.entryId !== kept?.id) record.entryId = null;
  return { id: kept?.id, pence: rows[0]?.pence };
}

function joinMoves(desk: Desk, out: StoredRecord, back: StoredRecord): void {
  become(desk, out, { is: 'moved', mateId: back.importId });
  become(desk, back, { is: 'moved', mateId: out.importId });
  desk.raise('bankSync');
}
