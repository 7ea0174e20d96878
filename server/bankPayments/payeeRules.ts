import { randomUUID } from 'node:crypto';
import type { BankTransactionMapping, MappingOutcome } from '#domain/bankReview';
import type { CreditAction, LedgerKind } from '#domain/ledger/entry';
import { statementOf, type Migration, type Store } from '#server/core/database';
import type { BankRecord } from './bankRecord';
import { payeeKey } from './payees';

/** Of rules whose payees have become one, the newest holds. */
const nameAnew = `
          DELETE FROM bank_mappings
          WHERE rowid NOT IN (SELECT max(rowid) FROM bank_mappings GROUP BY user_id, account_id, payee_key(payee), direction);
          -- One may get the old key of another.
          UPDATE bank_mappings SET payee_key = rowid;
          UPDATE bank_mappings SET payee_key = payee_key(payee);`;

export const ruleMigrations: Migration[] = [
  {
    name: 'bank-mappings-1',
    sql: `CREATE TABLE bank_mappings (
            id TEXT PRIMARY KEY,
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            account_id TEXT NOT NULL,
            payee_key TEXT NOT NULL,
            -- As the bank wrote it when the choice was made.
            payee TEXT NOT NULL,
            -- 1 for money coming in, -1 for money going out.
            direction INTEGER NOT NULL,
            outcome TEXT NOT NULL,
            choices TEXT NOT NULL,
            is_paused INTEGER NOT NULL DEFAULT 0,
            last_matched_at TEXT,
            match_count INTEGER NOT NULL DEFAULT 0,
            UNIQUE (user_id, account_id, payee_key, direction)
          ) STRICT;`,
  },
  {
    name: 'bank-mappings-2-rows',
    functions: { payee_key: payeeKey },
    sql: `${nameAnew}
          -- With which payment it was said: later ones may say otherwise.
          ALTER TABLE bank_mappings ADD COLUMN entry_id INTEGER NOT NULL DEFAULT 0;
          UPDATE bank_mappings SET entry_id = ifnull((
            SELECT max(entry_id) FROM bank_records JOIN ledger_entries ON ledger_entries.id = entry_id
            WHERE bank_records.user_id = bank_mappings.user_id AND account_id = bank_mappings.account_id
              AND payee_key = bank_mappings.payee_key AND sign(amount) = direction AND role IS NULL
              AND name = choices ->> '$.choices.merchant' AND category = choices ->> '$.choices.category'), 0);
          CREATE INDEX bank_mappings_by_payee ON bank_mappings (user_id, payee_key);`,
  },
  { name: 'bank-mappings-3-payees', functions: { payee_key: payeeKey }, sql: nameAnew },
];

/** Rules that the user has deleted or refused are listed nowhere: they say that the payee is to be asked about. */
const RULE_STATES = ['active', 'paused', 'refused'] as const;
export type RuleState = (typeof RULE_STATES)[number];

/** What the user has chosen for a payee. */
export interface RememberedChoices {
  ledger: LedgerKind;
  merchant: string;
  category: string;
  region: string;
  card?: string;
  sinkingFund?: string | null;
  action?: CreditAction;
  loanId?: number;
}

/** What the user has decided for all payments of a payee: on the screen it is a mapping. */
export interface PayeeRule {
  id: string;
  accountId: string;
  payee: string;
  direction: 1 | -1;
  outcome: BankTransactionMapping['outcome'];
  /** Missing where the brokerage account represents the payment. */
  choices?: RememberedChoices;
  brokerageAccountId?: string;
  state: RuleState;
  lastMatchedAt: string | null;
  matchCount: number;
  /** The ledger's row with which it was said. */
  entryId: number;
}

const SELECT = `SELECT id, account_id AS accountId, payee, direction, outcome, choices, is_paused AS state, last_matched_at AS lastMatchedAt,
                       match_count AS matchCount, entry_id AS entryId FROM bank_mappings`;

export function selectRules(store: Store, clauses: string, ...values: unknown[]): PayeeRule[] {
  return statementOf(store, `${SELECT} ${clauses}`)
    .all(...values)
    .map((row) => {
      const { choices, state, ...rule } = row as Omit<PayeeRule, 'choices' | 'state'> & { choices: string; state: number };
      return { ...rule, state: RULE_STATES[state], ...(JSON.parse(choices) as Pick<PayeeRule, 'choices' | 'brokerageAccountId'>) };
    });
}

export function setRuleState(store: Store, id: string, state: RuleState): void {
  store.prepare('UPDATE bank_mappings SET is_paused = ? WHERE id = ?').run(RULE_STATES.indexOf(state), id);
}

/** The payee isn't the brokerage; what else it is paid for holds. */
export function forgetBrokerage(store: Store, { id, choices }: PayeeRule): void {
  if (!choices) return setRuleState(store, id, 'refused');
  const outcome = choices.ledger === 'LoanRepay' ? 'loan_repayment' : 'import';
  store
    .prepare("UPDATE bank_mappings SET choices = json_remove(choices, '$.brokerageAccountId'), outcome = ? WHERE id = ?")
    .run(outcome, id);
}

/** The rule for a record's payee, whether it is in force or not. */
export function findRule(store: Store, userId: number, record: BankRecord): PayeeRule | undefined {
  if (record.payeeKey === '') return undefined;
  const clauses = 'WHERE user_id = ? AND account_id = ? AND payee_key = ? AND direction = ?';
  return selectRules(store, clauses, userId, record.accountId, record.payeeKey, Math.sign(record.amount))[0];
}

/** Takes the place of an earlier rule for the same payee. What is a brokerage may be paid for something else, too, and both are known. */
export function saveRule(
  store: Store,
  userId: number,
  record: BankRecord,
  outcome: PayeeRule['outcome'],
  said: Pick<PayeeRule, 'choices' | 'brokerageAccountId'>,
  state: RuleState = 'active',
): void {
  const earlier = findRule(store, userId, record);
  const { choices, brokerageAccountId } = { ...(earlier?.state === 'active' && earlier), ...said };
  // Whoever says the same again means all payments since the first one, unless that has been renamed.
  const first = store
    .prepare('SELECT id FROM ledger_entries WHERE id = ? AND name = ? AND category = ?')
    .pluck()
    .get(earlier?.entryId, choices?.merchant, choices?.category);
  store
    .prepare(
      `INSERT OR REPLACE INTO bank_mappings (id, user_id, account_id, payee_key, payee, direction, outcome, choices, is_paused, entry_id)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      randomUUID(),
      userId,
      record.accountId,
      record.payeeKey,
      record.counterparty,
      Math.sign(record.amount),
      outcome,
      JSON.stringify({ choices, brokerageAccountId }),
      RULE_STATES.indexOf(state),
      first ?? record.entryId ?? 0,
    );
}

/** Rules name the fund that pays. Answers whether any named this one. */
export function renameFundInRules(store: Store, userId: number, from: string, to: string): boolean {
  const rename = store.prepare(
    `UPDATE bank_mappings SET choices = json_set(choices, '$.choices.sinkingFund', ?)
     WHERE user_id = ? AND json_extract(choices, '$.choices.sinkingFund') = ?`,
  );
  return rename.run(to, userId, from).changes > 0;
}

export function noteRuleUsed(store: Store, id: string, at: string): void {
  store.prepare('UPDATE bank_mappings SET match_count = match_count + 1, last_matched_at = ? WHERE id = ?').run(at, id);
}

export const nothingToRemember: MappingOutcome = {
  saved: false,
  message: 'The bank gives no name for this payment, so later ones can’t be recognised by it.',
};
