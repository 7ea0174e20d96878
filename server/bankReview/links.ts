import type { Pence } from '#domain/money';
import { selectRecords, type StoredRecord } from '#server/banks/records';
import { statementOf, type Store } from '#server/core/database';
import { Refusal } from '#server/core/refusal';
import { findEntry, stampImport } from '#server/ledger/entries';
import type { StoredEntry } from '#server/ledger/storedEntry';
import { suggest } from './classify';
import { dayOfIso, ledgerDate } from './days';
import { findTyped } from './engine';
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
  context.store
    .prepare(`UPDATE bank_records SET ${names.map((name) => `${columns[name]} = ?`).join(', ')} WHERE import_id = ?`)
    .run(...values, record.importId);
  Object.assign(record, change);
  touched.add(record.importId);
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

/** Another payment has turned out to be the row; money back belongs to a purchase that has one. */
export function isTaken(store: Store, { amount }: StoredRecord, row: StoredEntry): boolean {
  const isRefund = amount > 0 && row.ledger === 'Spending';
  return !isRefund && statementOf(store, 'SELECT 1 FROM bank_records WHERE entry_id = ?').get(row.id) !== undefined;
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
  note(desk, record, { state: 'imported', entryId, role, question: null, agreedAmount: record.amount, dismissed: null, isManual: 0 });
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
  note(desk, record, { agreedAmount: record.amount, state: 'imported', question: null, dismissed: null });
}

/**
 * With a new amount, or since a file came in, a payment may turn out to be a row of the ledger: then the user is asked, and
 * the answer is true.
 */
export function asksAboutTyped(desk: Desk, record: StoredRecord): boolean {
  const typed = findTyped(record, lookAround(desk.household, record, ''), suggest(desk.household, record));
  if (typed.length === 0) return false;
  const question = { records: [], entries: typed.map(({ id }) => id), reasons: ['possible_duplicate' as const] };
  note(desk, record, { state: 'needs_review', question });
  return true;
}

/**
 * Two records of one account are one payment: the newer one goes on with all that the older one stood for. An amount
 * that the user has put into the ledger stays there, unless it is the user who settles.
 */
export function settle(desk: Desk, record: StoredRecord, earlier: StoredRecord, source: ImportSource): void {
  const { store } = desk.context;
  const takesAmount = source === 'manual' || followsBank(desk, earlier);
  const { entryId, role, mateId, agreedAmount, isManual } = earlier;
  const pending =
    earlier.status === 'pending'
      ? { pendingAmount: earlier.amount, pendingOn: ledgerDate(earlier) }
      : { pendingAmount: earlier.pendingAmount, pendingOn: earlier.pendingOn };
  // Ignored stays ignored, and the opening balance knows of what was there before.
  const isDecided = earlier.state === 'ignored' || earlier.state === 'baseline';
  const state = entryId !== null ? 'imported' : isDecided ? earlier.state : record.state;
  note(desk, earlier, { state: 'superseded', supersededBy: record.importId, entryId: null, role: null, mateId: null, question: null });
  const said = {
    ...pending,
    confirmedOn: record.confirmedOn ?? earlier.confirmedOn,
    keptApart: [...record.keptApart, ...earlier.keptApart],
  };
  note(desk, record, { ...said, state, entryId, role, mateId, agreedAmount, isManual, question: null, supersededBy: null });
  if (mateId !== null) store.prepare('UPDATE bank_records SET mate_id = ? WHERE import_id = ?').run(record.importId, mateId);
  if (entryId === null) return;
  store
    .prepare('UPDATE ledger_imports SET bank_import_id = ? WHERE entry_id = ? AND bank_import_id = ?')
    .run(record.importId, entryId, earlier.importId);
  if (role === 'refund' && record.amount !== agreedAmount) adoptRefund(desk, record);
  if (role === null && takesAmount) {
    adoptAmount(desk, record);
    if (record.amount !== agreedAmount) asksAboutTyped(desk, record);
  } else if (role === null && record.amount !== agreedAmount)
    note(desk, record, { state: 'needs_review', question: { records: [], entries: [], reasons: [] } });
  desk.raise('transactions');
}

/** More or less came back than was said at first. */
export function adoptRefund(desk: Desk, record: StoredRecord): void {
  const row = record.entryId === null ? undefined : findEntry(desk.context.store, desk.userId, record.entryId);
  if (!row || record.agreedAmount === null) return;
  const pence = row.pence + record.agreedAmount - record.amount;
  if (pence < 0) throw new Refusal('This purchase cost less than what came back. Choose another one.');
  changeAmount(desk, row.id, pence);
  note(desk, record, { agreedAmount: record.amount, state: 'imported', question: null, dismissed: null });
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
  const { context, userId, household, raise } = desk;
  const { store } = context;
  const [out, back] = one.amount < 0 ? [one, two] : [two, one];
  const [from, to] = [household.accounts.get(out.accountId), household.accounts.get(back.accountId)];
  const card = to?.isCredit ? to.card : from?.isCredit ? from.card : null;
  const rows = [...new Set([out.entryId, back.entryId])].flatMap((id) => (id === null ? [] : (findEntry(store, userId, id) ?? [])));
  const kept = card === null ? undefined : rows.find((row) => row.ledger === 'CreditRepay' && row.card === card);
  for (const row of rows) if (row !== kept) removeRow(desk, row.id);
  for (const record of [out, back]) Object.assign(record, { entryId: kept && record.entryId === kept.id ? kept.id : null });
  if (card === null) {
    for (const [record, mate] of [
      [out, back],
      [back, out],
    ])
      note(desk, record, { state: 'ignored', mateId: mate.importId, entryId: null, role: null, question: null });
    raise('bankSync');
    return;
  }
  const action = to?.isCredit ? 'repayment' : 'cash_advance';
  // In another currency only the row says what it cost.
  const pence = rows[0]?.pence ?? back.amount;
  const choices = { ledger: 'CreditRepay', pence, name: card, category: '', card, region: '', action } as const;
  const entryId = kept?.id ?? addRow(desk, out, choices);
  if (kept) changeDay(desk, kept.id, dayOfIso(ledgerDate(out)));
  link(desk, out, entryId, { source });
  link(desk, back, entryId, { source, role: 'mirror' });
}
