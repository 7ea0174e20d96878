import { createHash } from 'node:crypto';
import { bankImportStates, type BankReviewRow } from '#domain/bankRecords';
import type { BankAccount } from '#domain/banks';
import { selectRecords, type StoredRecord } from '#server/banks/records';
import type { Store } from '#server/core/database';
import type { Incoming } from '#server/core/exchange';
import { Refusal } from '#server/core/refusal';
import { describeRecord } from './describe';
import { Household } from './household';

const USUAL_PAGE = 100;
const LONGEST_PAGE = 1000;

/** What the bank withdrew before it reached the ledger is nobody's business. */
const SHOWN = "import_state NOT IN ('superseded', 'held') AND (gone_at IS NULL OR entry_id IS NOT NULL)";

/** Pending payments that settle by themselves; an account without a card imports nothing. */
const WAITS = `status = 'pending' AND import_state = 'new' AND is_manual = 0 AND account_id IN (SELECT value FROM json_each(@automatic))`;

/** One page of records, newest booking first. */
export function readReview(
  store: Store,
  userId: number,
  query: Incoming<'GET /api/bank-sync/review'>['query'],
): { transactions: BankReviewRow[]; nextCursor: string } {
  const household = new Household(store, userId);
  const limit = Math.max(1, Math.min(LONGEST_PAGE, Math.trunc(Number(query.get('limit'))) || USUAL_PAGE));
  const states = (query.get('importState') ?? '').split(',').filter((state) => (bankImportStates as readonly string[]).includes(state));
  const [bookedOn, importId] = readCursor(query.get('cursor') ?? '');
  const conditions = ['user_id = @userId', SHOWN];
  if (states.length > 0) conditions.push('import_state IN (SELECT value FROM json_each(@states))');
  if (query.get('accountId')) conditions.push('account_id = @accountId');
  if (query.get('bookingStatus')) conditions.push('status = @status');
  if (query.get('history') !== 'true') conditions.push(`NOT (${WAITS})`);
  if (bookedOn) conditions.push('(booked_on, import_id) < (@bookedOn, @importId)');
  const rows = selectRecords(store, `WHERE ${conditions.join(' AND ')} ORDER BY booked_on DESC, import_id DESC LIMIT @limit`, {
    userId,
    states: JSON.stringify(states),
    accountId: query.get('accountId'),
    status: query.get('bookingStatus'),
    automatic: JSON.stringify(automaticAccounts(household)),
    bookedOn,
    importId,
    limit: limit + 1,
  });
  const page = rows.slice(0, limit);
  return {
    transactions: page.map((record) => describeRecord(household, record)),
    nextCursor: rows.length > limit ? cursorOf(page.at(-1)!) : '',
  };
}

function cursorOf({ bookedOn, importId }: StoredRecord): string {
  return `${bookedOn}.${importId}`;
}

function readCursor(cursor: string): string[] {
  if (cursor === '') return [];
  if (!/^\d{4}-\d\d-\d\d\.[0-9a-f-]{36}$/.test(cursor)) throw new Refusal('This page of Bank Activity could not be found.');
  return [cursor.slice(0, 10), cursor.slice(11)];
}

function automaticAccounts({ accounts }: Household): string[] {
  return [...accounts.values()].filter(({ importsByItself }) => importsByItself).map(({ id }) => id);
}

/** How many records of an account stand where, and a name for the set that waits for the user. */
export function countRecords(household: Household, accountId: string): Pick<BankAccount, 'counts' | 'reviewKey'> {
  const { store, userId } = household;
  const values = { userId, accountId, automatic: JSON.stringify(automaticAccounts(household)) };
  const ofAccount = `FROM bank_records INDEXED BY bank_records_standing WHERE user_id = @userId AND account_id = @accountId AND ${SHOWN} AND NOT (${WAITS})`;
  const counts = store.prepare(`SELECT import_state AS state, count(*) AS count ${ofAccount} GROUP BY import_state`).all(values) as {
    state: string;
    count: number;
  }[];
  const waiting = store
    .prepare(`SELECT import_id, import_state, status, amount, booked_on, question ${ofAccount} AND import_state IN ('new', 'needs_review')`)
    .raw()
    .all(values);
  return {
    counts: Object.fromEntries(counts.map(({ state, count }) => [state, count])),
    reviewKey: waiting.length === 0 ? '' : createHash('sha256').update(JSON.stringify(waiting)).digest('hex'),
  };
}
