import { type Day } from '#domain/dates';
import { bankImportStates, type BankReviewRow } from '#domain/bankRecords';
import type { BankAccount } from '#domain/banks';
import { selectRecords, type BankRecord } from '#server/bankPayments/bankRecord';
import { Household } from '#server/bankPayments/household';
import { statementOf, type Store } from '#server/core/database';
import type { Incoming } from '#server/core/exchange';
import { Refusal } from '#server/core/refusal';
import { describeRecord } from './describe';

const USUAL_PAGE = 100;
const LONGEST_PAGE = 1000;

/**
 * What the bank withdrew before it reached the ledger is nobody's business. The triggers of `bank_standings` count by
 * this rule and the next, and have to change with them.
 */
const SHOWN = "import_state NOT IN ('superseded', 'held') AND (gone_at IS NULL OR entry_id IS NOT NULL)";

/** Pending payments that settle by themselves; an account without a card imports nothing. */
const WAITS = `status = 'pending' AND import_state = 'new' AND is_manual = 0 AND account_id IN (SELECT value FROM json_each(@automatic))`;

const waitingStates = ['new', 'needs_review'];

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
  // In these words there is an index for it.
  if (states.length > 0 && states.every((state) => state === 'pending' || waitingStates.includes(state)))
    conditions.push("import_state IN ('new', 'needs_review')");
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

function cursorOf({ bookedOn, importId }: BankRecord): string {
  return `${bookedOn}.${importId}`;
}

function readCursor(cursor: string): [day?: Day, importId?: string] {
  if (cursor === '') return [];
  if (!/^\d{8}\.[0-9a-f-]{36}$/.test(cursor)) throw new Refusal('This page of Bank Activity could not be found.');
  return [Number(cursor.slice(0, 8)), cursor.slice(9)];
}

function automaticAccounts({ accounts }: Household): string[] {
  return [...accounts.values()].filter(({ importsByItself }) => importsByItself).map(({ id }) => id);
}

interface Standing {
  state: string;
  awaitsBooking: number;
  count: number;
  version: number;
}

/** How many records of an account stand where, and a name for the set that waits for the user. */
export function countRecords({ store, userId, accounts }: Household, accountId: string): Pick<BankAccount, 'counts' | 'reviewKey'> {
  const all = statementOf(
    store,
    `SELECT import_state AS state, awaits_booking AS awaitsBooking, count, version FROM bank_standings WHERE user_id = ? AND account_id = ?`,
  ).all(userId, accountId) as Standing[];
  const shown = all.filter(({ awaitsBooking }) => !awaitsBooking || !accounts.get(accountId)?.importsByItself);
  const counts: Record<string, number> = {};
  for (const { state, count } of shown) if (count > 0) counts[state] = (counts[state] ?? 0) + count;
  const waiting = shown.filter(({ state }) => waitingStates.includes(state));
  const versions = waiting.map(({ state, awaitsBooking, version }) => `${state}${awaitsBooking}.${version}`);
  return { counts, reviewKey: waiting.some(({ count }) => count > 0) ? [accountId, ...versions].join(' ') : '' };
}
