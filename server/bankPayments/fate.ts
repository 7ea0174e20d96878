import { statementOf } from '#server/core/database';
import type { BankQuestion, BankRecord } from './bankRecord';
import type { Work } from './work';

/** What has become of a payment that a bank tells of. */
type Fate =
  /** Undecided: ready to be added as suggested, or the user has a look at it. */
  | { is: 'open'; isReady?: boolean }
  /** In the ledger: a row, the other account's view of one, or money that came off one. */
  | { is: 'row' | 'mirror' | 'refund'; entryId: number }
  /** On its way between the user's own accounts. */
  | { is: 'moved'; mateId: string }
  | { is: 'leftOut' }
  /** By the user's word the bank shows one payment twice. */
  | { is: 'shownTwice'; as: string }
  /** From before its account was linked. */
  | { is: 'earlier' };

/** It may also wait for the user's word on days without access. */
type FateName = Fate['is'] | 'held';

/** What has become of a record, in a word. */
export function fateOf({ state, entryId, role, mateId }: Pick<BankRecord, 'state' | 'entryId' | 'role' | 'mateId'>): FateName {
  if (entryId !== null) return role ?? 'row';
  if (mateId !== null) return 'moved';
  if (state === 'new' || state === 'needs_review') return 'open';
  if (state === 'baseline') return 'earlier';
  if (state === 'held') return 'held';
  return state === 'superseded' ? 'shownTwice' : 'leftOut';
}

/** The review calls both "ignored". */
export function isIgnored(record: BankRecord): boolean {
  return ['moved', 'leftOut'].includes(fateOf(record));
}

/** Nobody has decided about it, and its bank still shows it. */
export function isOpen(record: BankRecord): boolean {
  return fateOf(record) === 'open' && record.goneAt === null;
}

const nowhere = { entryId: null, role: null, mateId: null, supersededBy: null, question: null } as const;

/** Writes down what has become of a record. Of a row that leaves the ledger `removeEntries` does it. */
export function setFate(work: Work, record: BankRecord, fate: Fate): void {
  if (fate.is === 'open') return updateRecord(work, record, { ...nowhere, state: fate.isReady ? 'new' : 'needs_review' });
  // The user knows that the bank has withdrawn it, and isn't asked about that again.
  const decided = { ...nowhere, decidedWhileGone: record.goneAt === null ? null : 'gone' } as const;
  if (fate.is === 'earlier') return updateRecord(work, record, { ...decided, state: 'baseline' });
  if (fate.is === 'leftOut') return updateRecord(work, record, { ...decided, state: 'ignored' });
  if (fate.is === 'moved') return updateRecord(work, record, { ...decided, state: 'ignored', mateId: fate.mateId });
  if (fate.is === 'shownTwice') return updateRecord(work, record, { ...decided, state: 'superseded', supersededBy: fate.as });
  const role = fate.is === 'row' ? null : fate.is;
  updateRecord(work, record, { ...decided, state: 'imported', entryId: fate.entryId, role, agreedAmount: record.amount, asksUser: 0 });
}

/** It becomes no row before the user has answered. */
export function askFirst(work: Work, record: BankRecord, question: BankQuestion): void {
  updateRecord(work, record, { ...nowhere, state: 'needs_review', question });
}

/** It stands in the ledger, and the bank says otherwise, or shows it no more: the user has the last word. */
export function askAboutRow(work: Work, record: BankRecord, question: BankQuestion | null = null): void {
  updateRecord(work, record, { state: 'needs_review', question });
}

/** Its row says what the bank does, or is right by the user's word: nothing is asked about it any more. */
export function confirmRow(work: Work, record: BankRecord): void {
  const { entryId, role } = record;
  if (entryId !== null) setFate(work, record, { is: role ?? 'row', entryId });
}

const columns = {
  state: 'import_state',
  entryId: 'entry_id',
  role: 'role',
  mateId: 'mate_id',
  supersededBy: 'superseded_by',
  agreedAmount: 'agreed_amount',
  confirmedOn: 'confirmed_on',
  keptApart: 'kept_apart',
  question: 'question',
  decidedWhileGone: 'dismissed',
  opening: 'opening',
  asksUser: 'is_manual',
} as const;

/** Changes what is stored of a record, and the one in hand with it. */
export function updateRecord(
  { context, touched }: Work,
  record: BankRecord,
  change: Partial<Pick<BankRecord, keyof typeof columns>>,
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
