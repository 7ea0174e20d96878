import { payeeKey } from '#server/bankPayments/payees';
import type { Migration } from '#server/core/database';

/** Whether the review or the history lists a record: `record` is OLD or NEW in a trigger, or the table. */
const isListed = (record: string) =>
  `${record}.import_state NOT IN ('superseded', 'held') AND (${record}.gone_at IS NULL OR ${record}.entry_id IS NOT NULL)`;
const awaitsBooking = (record: string) => `(${record}.status = 'pending' AND ${record}.import_state = 'new' AND ${record}.is_manual = 0)`;
const countIn = `INSERT INTO bank_standings
                 SELECT NEW.user_id, NEW.account_id, NEW.import_state, ${awaitsBooking('NEW')}, 1, 1 WHERE ${isListed('NEW')}
                 ON CONFLICT DO UPDATE SET count = count + 1, version = version + 1;`;
const countOut = `UPDATE bank_standings SET count = count - 1, version = version + 1
                  WHERE user_id = OLD.user_id AND account_id = OLD.account_id AND import_state = OLD.import_state
                    AND awaits_booking = ${awaitsBooking('OLD')} AND ${isListed('OLD')};`;
const counted = ['import_state', 'entry_id', 'gone_at', 'status', 'is_manual', 'amount', 'booked_on', 'question'];

const countingTriggers = `
          CREATE TRIGGER bank_records_come AFTER INSERT ON bank_records BEGIN ${countIn} END;
          CREATE TRIGGER bank_records_go AFTER DELETE ON bank_records BEGIN ${countOut} END;
          CREATE TRIGGER bank_records_change AFTER UPDATE OF ${counted.join(', ')} ON bank_records
          WHEN ${counted.map((column) => `OLD.${column} IS NOT NEW.${column}`).join(' OR ')}
          BEGIN ${countOut} ${countIn} END;`;

/** "2026-05-20" becomes 20260520. */
const toDays = (table: string, column: string, rule = '') => `
          ALTER TABLE ${table} RENAME COLUMN ${column} TO former_day;
          ALTER TABLE ${table} ADD COLUMN ${column} INTEGER ${rule};
          UPDATE ${table} SET ${column} = CAST(replace(former_day, '-', '') AS INTEGER) WHERE former_day IS NOT NULL;
          ALTER TABLE ${table} DROP COLUMN former_day;`;

export const bankMigrations: Migration[] = [
  {
    name: 'banks-1',
    sql: `CREATE TABLE bank_connections (
            id TEXT PRIMARY KEY,
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            institution_id TEXT NOT NULL,
            name TEXT NOT NULL,
            state TEXT NOT NULL CHECK (state IN ('pending', 'connected', 'attention')),
            status TEXT NOT NULL,
            consent_id TEXT NOT NULL UNIQUE,
            link TEXT NOT NULL,
            renews TEXT REFERENCES bank_connections ON DELETE SET NULL,
            ends_at TEXT,
            created_at TEXT NOT NULL
          ) STRICT;
          CREATE INDEX bank_connections_by_user ON bank_connections (user_id);
          CREATE TABLE bank_accounts (
            id TEXT NOT NULL,
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            connection_id TEXT REFERENCES bank_connections ON DELETE SET NULL,
            institution_id TEXT NOT NULL,
            institution_name TEXT NOT NULL,
            name TEXT NOT NULL,
            configured_card TEXT,
            auto_sync INTEGER NOT NULL DEFAULT 1,
            auto_import INTEGER NOT NULL DEFAULT 0,
            timezone TEXT NOT NULL,
            currency TEXT NOT NULL,
            balance INTEGER,
            next_sync_at TEXT,
            last_success_at TEXT,
            last_status TEXT,
            -- Records dated before are history: they are never imported by themselves.
            imports_from TEXT NOT NULL,
            PRIMARY KEY (user_id, id)
          ) STRICT;
          CREATE INDEX bank_accounts_by_connection ON bank_accounts (connection_id);
          CREATE TABLE bank_records (
            import_id TEXT PRIMARY KEY,
            user_id INTEGER NOT NULL,
            account_id TEXT NOT NULL,
            bank_id TEXT NOT NULL,
            status TEXT NOT NULL,
            booked_on TEXT NOT NULL,
            valued_on TEXT NOT NULL,
            amount INTEGER NOT NULL,
            currency TEXT NOT NULL,
            counterparty TEXT NOT NULL,
            reference TEXT NOT NULL,
            import_state TEXT NOT NULL,
            UNIQUE (user_id, account_id, bank_id),
            FOREIGN KEY (user_id, account_id) REFERENCES bank_accounts ON DELETE CASCADE
          ) STRICT;`,
  },
  {
    name: 'banks-2',
    // Nothing of the old records has become a ledger row yet: the next sync brings them again.
    sql: `DROP TABLE bank_records;
          CREATE TABLE bank_records (
            import_id TEXT PRIMARY KEY,
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            -- Outlives the account's own row, so that imported payments are known when the bank is linked again.
            account_id TEXT NOT NULL,
            bank_id TEXT,
            status TEXT NOT NULL CHECK (status IN ('pending', 'booked')),
            booked_on TEXT NOT NULL,
            valued_on TEXT NOT NULL,
            amount INTEGER NOT NULL,
            currency TEXT NOT NULL,
            counterparty TEXT NOT NULL,
            reference TEXT NOT NULL,
            card_scheme TEXT,
            -- What the payment said while it was pending.
            pending_amount INTEGER,
            pending_on TEXT,
            -- Since when the bank shows it no more.
            gone_at TEXT,
            import_state TEXT NOT NULL,
            entry_id INTEGER REFERENCES ledger_entries ON DELETE SET NULL,
            superseded_by TEXT REFERENCES bank_records ON DELETE SET NULL,
            -- What was found out or decided about it, as JSON.
            classification TEXT NOT NULL DEFAULT '{}',
            -- The day on which the user says the purchase was made.
            confirmed_on TEXT,
            -- Records and ledger rows that the user says are other payments, as a JSON list.
            kept_apart TEXT NOT NULL DEFAULT '[]',
            -- The question about it that the user has put aside.
            dismissed TEXT
          ) STRICT;
          CREATE UNIQUE INDEX bank_records_by_bank_id ON bank_records (user_id, account_id, bank_id) WHERE bank_id IS NOT NULL;
          CREATE INDEX bank_records_by_day ON bank_records (user_id, booked_on, import_id);
          CREATE INDEX bank_records_by_account ON bank_records (user_id, account_id, import_state);
          CREATE INDEX bank_records_by_entry ON bank_records (entry_id) WHERE entry_id IS NOT NULL;
          CREATE INDEX bank_records_by_successor ON bank_records (superseded_by) WHERE superseded_by IS NOT NULL;

          -- By this id the aggregator knows the account at present.
          ALTER TABLE bank_accounts ADD COLUMN source_id TEXT NOT NULL DEFAULT '';
          -- Access was lost and came back: what the next sync brings was missed meanwhile.
          ALTER TABLE bank_accounts ADD COLUMN is_after_pause INTEGER NOT NULL DEFAULT 0;
          UPDATE bank_accounts SET source_id = id, last_success_at = NULL, next_sync_at = iif(auto_sync, '', NULL);

          -- Consents that nobody needs any more and whose end the aggregator has yet to confirm.
          CREATE TABLE bank_farewells (consent_id TEXT PRIMARY KEY, user_id INTEGER NOT NULL) STRICT;`,
  },
  {
    name: 'banks-3',
    sql: 'CREATE INDEX bank_records_by_booking ON bank_records (user_id, account_id, booked_on)',
  },
  {
    name: 'banks-4',
    // Nothing of the old records has been decided yet: the next sync brings them again, with the name of their payee.
    sql: `DELETE FROM bank_records WHERE entry_id IS NULL AND import_state != 'held';
          ALTER TABLE bank_records DROP COLUMN classification;
          -- By this the payments of one payee are found, whatever numbers the bank puts behind the name.
          ALTER TABLE bank_records ADD COLUMN payee_key TEXT NOT NULL DEFAULT '';
          -- What it means to its ledger row when it doesn't record the payment itself: 'mirror' is the other
          -- account's view of a card repayment, 'refund' money that came back.
          ALTER TABLE bank_records ADD COLUMN role TEXT CHECK (role IN ('mirror', 'refund'));
          -- The other account's record of money that the user has moved from one account to another.
          ALTER TABLE bank_records ADD COLUMN mate_id TEXT REFERENCES bank_records ON DELETE SET NULL;
          -- The newest ledger row when the record came: later ones were typed in the knowledge of it.
          ALTER TABLE bank_records ADD COLUMN newest_row INTEGER NOT NULL DEFAULT 0;
          -- What the user has to decide, as JSON.
          ALTER TABLE bank_records ADD COLUMN question TEXT;
          -- The bank's amount when the ledger row took it over: only another one is news.
          ALTER TABLE bank_records ADD COLUMN agreed_amount INTEGER;
          -- The user wants to decide about it, however clear it is.
          ALTER TABLE bank_records ADD COLUMN is_manual INTEGER NOT NULL DEFAULT 0;
          CREATE INDEX bank_records_by_amount ON bank_records (user_id, amount, booked_on);
          CREATE INDEX bank_records_by_payee ON bank_records (user_id, payee_key, booked_on);
          CREATE INDEX bank_records_by_mate ON bank_records (mate_id) WHERE mate_id IS NOT NULL;`,
  },
  {
    name: 'banks-5',
    sql: 'CREATE INDEX bank_records_by_question ON bank_records (user_id) WHERE question IS NOT NULL',
  },
  {
    name: 'banks-6',
    // A payee's last payment is found at once, however many wait.
    sql: `CREATE INDEX bank_records_linked ON bank_records (user_id, account_id, payee_key, booked_on) WHERE entry_id IS NOT NULL;
          CREATE INDEX bank_records_moved ON bank_records (user_id, account_id, payee_key, booked_on) WHERE mate_id IS NOT NULL`,
  },
  {
    name: 'banks-7',
    sql: 'CREATE INDEX bank_records_gone ON bank_records (user_id, account_id, gone_at) WHERE gone_at IS NOT NULL',
  },
  {
    name: 'banks-8',
    // Records are counted after every decision.
    sql: `CREATE INDEX bank_records_standing
          ON bank_records (user_id, account_id, import_state, gone_at, entry_id, status, is_manual)`,
  },
  {
    name: 'banks-9',
    // After every decision the page asks how many records stand where: that is known, however many there are.
    sql: `DROP INDEX bank_records_standing;
          CREATE TABLE bank_standings (
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            account_id TEXT NOT NULL,
            import_state TEXT NOT NULL,
            awaits_booking INTEGER NOT NULL,
            count INTEGER NOT NULL,
            -- Another one whenever any of these records says something else.
            version INTEGER NOT NULL,
            PRIMARY KEY (user_id, account_id, import_state, awaits_booking)
          ) STRICT, WITHOUT ROWID;
          INSERT INTO bank_standings
          SELECT user_id, account_id, import_state, ${awaitsBooking('bank_records')} AS awaits, count(*), 1
          FROM bank_records WHERE ${isListed('bank_records')} GROUP BY user_id, account_id, import_state, awaits;
          ${countingTriggers}
          -- The few that wait are found at once among years of payments.
          CREATE INDEX bank_records_waiting ON bank_records (user_id, booked_on, import_id) WHERE import_state IN ('new', 'needs_review')`,
  },
  {
    name: 'banks-10',
    // New payments that no mail has told of yet.
    sql: `ALTER TABLE bank_records ADD COLUMN is_untold INTEGER NOT NULL DEFAULT 0;
          CREATE INDEX bank_records_untold ON bank_records (user_id) WHERE is_untold = 1`,
  },
  {
    name: 'banks-11',
    // For accounts that are gone already, the last payment in the ledger tells when that was.
    sql: `CREATE TABLE removed_bank_accounts (
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            account_id TEXT NOT NULL,
            -- Since then the ledger counts on its payments: linked again, it has missed some.
            imports_from TEXT NOT NULL,
            PRIMARY KEY (user_id, account_id)
          ) STRICT, WITHOUT ROWID;
          INSERT INTO removed_bank_accounts
          SELECT user_id, account_id, max(valued_on) FROM bank_records
          WHERE entry_id IS NOT NULL AND NOT EXISTS (
            SELECT 1 FROM bank_accounts
            WHERE bank_accounts.user_id = bank_records.user_id AND id = account_id AND last_success_at IS NOT NULL)
          GROUP BY user_id, account_id`,
  },
  {
    name: 'banks-12',
    // A payment that was out of sight for a day could give way to another one at the same shop, and was never asked about.
    sql: `UPDATE bank_records SET import_state = 'needs_review', superseded_by = NULL, question = NULL, is_manual = 1
          WHERE import_state = 'superseded' AND status = 'booked' AND gone_at IS NULL
            AND EXISTS (SELECT 1 FROM bank_records AS other
                        WHERE other.import_id = bank_records.superseded_by AND other.status = 'booked' AND other.gone_at IS NULL)`,
  },
  {
    name: 'banks-13-trouble',
    sql: `-- Why the last reading brought nothing, in words for the user.
          ALTER TABLE bank_accounts ADD COLUMN trouble TEXT NOT NULL DEFAULT '';
          -- Empty, it is the computer's own. It was written down when a bank was linked, and nearly nobody has chosen another.
          UPDATE bank_accounts SET timezone = '' WHERE timezone <> 'UTC'`,
  },
  {
    name: 'banks-13-account-numbers',
    // By its number an account is known again where the service lists its bank under another name.
    sql: "ALTER TABLE bank_accounts ADD COLUMN number_key TEXT NOT NULL DEFAULT ''",
  },
  {
    name: 'banks-14-days',
    // The ledger's days are numbers: a statement that compared the two found the wrong payments, and nobody heard of it.
    sql: `DROP TRIGGER bank_records_come;
          DROP TRIGGER bank_records_go;
          DROP TRIGGER bank_records_change;
          DROP INDEX bank_records_by_day;
          DROP INDEX bank_records_by_booking;
          DROP INDEX bank_records_by_amount;
          DROP INDEX bank_records_by_payee;
          DROP INDEX bank_records_linked;
          DROP INDEX bank_records_moved;
          DROP INDEX bank_records_waiting;
          ${toDays('bank_records', 'booked_on', 'NOT NULL DEFAULT 0')}
          ${toDays('bank_records', 'valued_on', 'NOT NULL DEFAULT 0')}
          ${toDays('bank_records', 'pending_on')}
          ${toDays('bank_records', 'confirmed_on')}
          ${toDays('bank_accounts', 'imports_from', 'NOT NULL DEFAULT 0')}
          ${toDays('removed_bank_accounts', 'imports_from', 'NOT NULL DEFAULT 0')}
          CREATE INDEX bank_records_by_day ON bank_records (user_id, booked_on, import_id);
          CREATE INDEX bank_records_by_booking ON bank_records (user_id, account_id, booked_on);
          CREATE INDEX bank_records_by_amount ON bank_records (user_id, amount, booked_on);
          CREATE INDEX bank_records_by_payee ON bank_records (user_id, payee_key, booked_on);
          CREATE INDEX bank_records_linked ON bank_records (user_id, account_id, payee_key, booked_on) WHERE entry_id IS NOT NULL;
          CREATE INDEX bank_records_moved ON bank_records (user_id, account_id, payee_key, booked_on) WHERE mate_id IS NOT NULL;
          CREATE INDEX bank_records_waiting ON bank_records (user_id, booked_on, import_id) WHERE import_state IN ('new', 'needs_review');
          ${countingTriggers}`,
  },
  {
    name: 'banks-15-opening',
    sql: `-- What the opening balance has of a payment, or may have: 'holds' or 'unsure'.
          ALTER TABLE bank_records ADD COLUMN opening TEXT;
          UPDATE bank_records SET opening = 'holds' WHERE import_state = 'baseline'`,
  },
  {
    name: 'banks-16-balance-before',
    sql: `-- What a credit card's account had before its oldest payment, by the balance that its bank told first.
          ALTER TABLE bank_accounts ADD COLUMN balance_before INTEGER`,
  },
  {
    name: 'banks-17-balances-before',
    sql: `-- What a credit card's account had before its oldest payment, as each day's reading tells it.
          CREATE TABLE balances_before (
            id INTEGER PRIMARY KEY,
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            account_id TEXT NOT NULL,
            day INTEGER NOT NULL,
            pence INTEGER NOT NULL,
            UNIQUE (user_id, account_id, pence, day)
          ) STRICT;
          ALTER TABLE bank_accounts DROP COLUMN balance_before`,
  },
  {
    name: 'banks-18-told-balance',
    sql: `-- The ledger's row in which somebody has told it. If that goes, the bank's balances count again.
          ALTER TABLE balances_before ADD COLUMN told_by INTEGER REFERENCES ledger_entries ON DELETE CASCADE`,
  },
  {
    name: 'banks-19-reserve',
    sql: `-- The movement of the reserve that a payment is, also once the user has deleted that; 0 if it came before its account was the reserve's.
          ALTER TABLE bank_records ADD COLUMN reserve_id INTEGER`,
  },
  {
    name: 'banks-20-payees',
    // Payees are known at every bank by the same words.
    sql: `UPDATE bank_records SET payee_key = payee_key(counterparty) WHERE payee_key != payee_key(counterparty);
          CREATE INDEX bank_records_of_payee ON bank_records (user_id, payee_key, entry_id) WHERE entry_id IS NOT NULL`,
    functions: { payee_key: payeeKey },
  },
  {
    name: 'banks-21-savings',
    sql: `-- What the reserve lacked of these savings when they became a part of it. The user is asked whether the opening balance had it.
          ALTER TABLE bank_accounts ADD COLUMN reserve_id INTEGER REFERENCES reserve_movements ON DELETE SET NULL`,
  },
  {
    name: 'banks-22-payees',
    // Fewer words name a payee than did.
    sql: 'UPDATE bank_records SET payee_key = payee_key(counterparty) WHERE payee_key != payee_key(counterparty)',
    functions: { payee_key: payeeKey },
  },
  {
    name: 'banks-23-former-accounts',
    sql: `-- What a card's former account has told counts no more, and somebody's word on what is owed was worked out with it.
          UPDATE OR REPLACE balances_before AS word SET pence = pence + (
            SELECT CAST(total(amount) AS INTEGER)
            FROM bank_accounts AS mine
                 JOIN bank_accounts AS former ON former.user_id = mine.user_id AND former.configured_card = mine.configured_card
                 JOIN bank_records AS record ON record.account_id = former.id AND record.user_id = mine.user_id AND record.currency = mine.currency
            WHERE mine.user_id = word.user_id AND mine.id = word.account_id
              AND NOT EXISTS (SELECT 1 FROM balances_before WHERE user_id = mine.user_id AND account_id = former.id)
              AND import_state != 'superseded'
              AND (gone_at IS NULL OR (status = 'booked' AND booked_on < strftime('%Y%m%d', gone_at, '-10 days'))))
          WHERE told_by IS NOT NULL`,
  },
];
