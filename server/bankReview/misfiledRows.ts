import type { Migration } from '#server/core/database';

/**
 * Payments were once added against their direction, and refunds onto a card as if the user had paid its bill. Such rows go
 * and their payments wait in the review again; so do rules of that kind, which would repeat it. Rows that somebody typed,
 * spread or paid from a fund stay. Both steps have shipped: each has its whole text, so that nobody changes it.
 */
export const misfiledRowsMigrations: Migration[] = [
  {
    name: 'bank-review-1-misfiled-rows',
    sql: `
          CREATE TEMP TABLE credit_accounts AS
          SELECT bank_accounts.user_id, id AS account_id, configured_card AS card, institution_name AS bank
          FROM bank_accounts JOIN documents ON documents.user_id = bank_accounts.user_id AND documents.name = 'cards'
          WHERE configured_card IN (SELECT value FROM json_each(documents.value, '$.CREDIT'));

          CREATE TEMP TABLE misfiled AS
          SELECT entry.id, import_id, payment.user_id, payment.account_id, payee_key
          FROM (SELECT *, ' ' || lower(counterparty || ' ' || reference) || ' ' AS said FROM bank_records) AS payment
               JOIN ledger_entries AS entry ON entry.id = entry_id
               LEFT JOIN credit_accounts USING (user_id, account_id)
          WHERE role IS NULL AND spread_id IS NULL AND sinking_fund IS NULL AND entry_key IS NULL
            AND (entry.id > newest_row OR EXISTS (SELECT 1 FROM bank_records AS earlier
                                                  WHERE earlier.superseded_by = payment.import_id AND entry.id > earlier.newest_row))
            AND NOT EXISTS (SELECT 1 FROM bank_records AS other WHERE other.entry_id = entry.id AND other.import_id != payment.import_id)
            AND ((ledger = 'Income' AND amount < 0)
              OR (ledger = 'Spending' AND amount > 0)
              OR (ledger = 'CreditRepay' AND amount > 0 AND action != 'cash_advance' AND entry.card = credit_accounts.card
                -- A refund may be called a card payment, as its purchase was.
                AND NOT (instr(lower(counterparty), lower(credit_accounts.bank)) > 0 OR replace(said, 'card payment', '') GLOB '*payment*'
                         OR said GLOB '*thank you*' OR said GLOB '*direct debit*')
                AND payee_key != '' AND EXISTS (
                  SELECT 1 FROM bank_records AS purchase JOIN ledger_entries AS bought ON bought.id = purchase.entry_id
                  WHERE purchase.user_id = payment.user_id AND purchase.account_id = payment.account_id
                    AND purchase.payee_key = payment.payee_key AND purchase.amount < 0 AND bought.ledger = 'Spending')));

          DELETE FROM bank_mappings
          WHERE (json_extract(choices, '$.choices.ledger') = 'Income' AND direction < 0)
             OR (json_extract(choices, '$.choices.ledger') = 'Spending' AND direction > 0)
             OR (json_extract(choices, '$.choices.ledger') = 'CreditRepay' AND direction > 0
                 AND (user_id, account_id, payee_key) IN (SELECT user_id, account_id, payee_key FROM misfiled));
          -- An account may get another card, and its payees go along.
          UPDATE bank_mappings SET choices = json_remove(choices, '$.choices.card')
          WHERE json_extract(choices, '$.choices.card') = (
            SELECT configured_card FROM bank_accounts WHERE user_id = bank_mappings.user_id AND id = bank_mappings.account_id);

          UPDATE bank_records SET import_state = 'needs_review', entry_id = NULL, question = NULL, agreed_amount = NULL, dismissed = NULL
          WHERE import_id IN (SELECT import_id FROM misfiled);
          DELETE FROM ledger_entries WHERE id IN (SELECT id FROM misfiled);
          -- Money back that a card's account told of as income belongs to that card.
          UPDATE ledger_entries SET card = credit_accounts.card
          FROM bank_records JOIN credit_accounts USING (user_id, account_id)
          WHERE bank_records.entry_id = ledger_entries.id AND ledger = 'Income' AND amount > 0;

          UPDATE resource_versions SET version = version + 1
          WHERE resource IN ('transactions', 'bankSync') AND user_id IN (SELECT user_id FROM bank_records);
          DROP TABLE misfiled;
          DROP TABLE credit_accounts;`,
  },
  {
    name: 'bank-review-2-misfiled-repayments',
    // Fees that were waived, refunds of typed purchases, and shops that a card is named like.
    sql: `
          CREATE TEMP TABLE credit_accounts AS
          SELECT bank_accounts.user_id, id AS account_id, configured_card AS card, institution_name AS bank
          FROM bank_accounts JOIN documents ON documents.user_id = bank_accounts.user_id AND documents.name = 'cards'
          WHERE configured_card IN (SELECT value FROM json_each(documents.value, '$.CREDIT'));

          CREATE TEMP TABLE misfiled AS
          SELECT entry.id, import_id, payment.user_id, payment.account_id, payee_key
          FROM (SELECT *, ' ' || lower(counterparty || ' ' || reference) || ' ' AS said FROM bank_records) AS payment
               JOIN ledger_entries AS entry ON entry.id = entry_id
               LEFT JOIN credit_accounts USING (user_id, account_id)
          WHERE role IS NULL AND spread_id IS NULL AND sinking_fund IS NULL AND entry_key IS NULL
            AND (entry.id > newest_row OR EXISTS (SELECT 1 FROM bank_records AS earlier
                                                  WHERE earlier.superseded_by = payment.import_id AND entry.id > earlier.newest_row))
            AND NOT EXISTS (SELECT 1 FROM bank_records AS other WHERE other.entry_id = entry.id AND other.import_id != payment.import_id)
            AND ((ledger = 'CreditRepay' AND amount > 0 AND action != 'cash_advance' AND entry.card = credit_accounts.card
                AND (said GLOB '*refund*' OR said GLOB '*reversal*' OR said GLOB '*reversed*' OR said GLOB '*cashback*'
                  OR (NOT (instr(lower(counterparty), lower(credit_accounts.bank)) > 0 OR replace(said, 'card payment', '') GLOB '*payment*'
                           OR said GLOB '*thank you*' OR said GLOB '*direct debit*')
                    AND payee_key != '' AND EXISTS (
                      SELECT 1 FROM ledger_entries AS bought
                      WHERE bought.user_id = payment.user_id AND bought.ledger = 'Spending' AND bought.card = entry.card
                        AND bought.pence >= amount AND lower(bought.name) || ' ' GLOB payee_key || ' *'))))
              -- The payee bears more than the card's name, and nothing says that it is the card's bank.
              OR (ledger = 'CreditRepay' AND amount < 0 AND action != 'cash_advance' AND entry.card IS NOT credit_accounts.card
                AND (said GLOB '*purchase*' OR said GLOB '*contactless*'
                  OR (lower(counterparty) GLOB lower(entry.card) || ' [a-z]*'
                    AND NOT (said GLOB '*card*' OR said GLOB '*payment*' OR said GLOB '*direct debit*' OR said GLOB '*bill*'
                             OR said GLOB '*bank*' OR said GLOB '*financ*' OR said GLOB '*money*' OR said GLOB '*visa*'
                             OR said GLOB '*thank you*' OR said GLOB '* ltd*' OR said GLOB '* plc*')))
                AND EXISTS (SELECT 1 FROM ledger_imports WHERE entry_id = entry.id AND import_source = 'automatic')
                AND NOT EXISTS (SELECT 1 FROM bank_mappings AS rule
                                WHERE rule.user_id = payment.user_id AND rule.account_id = payment.account_id
                                  AND rule.payee_key = payment.payee_key)));

          DELETE FROM bank_mappings
          WHERE (json_extract(choices, '$.choices.ledger') = 'Income' AND direction < 0)
             OR (json_extract(choices, '$.choices.ledger') = 'Spending' AND direction > 0)
             OR (json_extract(choices, '$.choices.ledger') = 'CreditRepay' AND direction > 0
                 AND (user_id, account_id, payee_key) IN (SELECT user_id, account_id, payee_key FROM misfiled));
          -- An account may get another card, and its payees go along.
          UPDATE bank_mappings SET choices = json_remove(choices, '$.choices.card')
          WHERE json_extract(choices, '$.choices.card') = (
            SELECT configured_card FROM bank_accounts WHERE user_id = bank_mappings.user_id AND id = bank_mappings.account_id);

          UPDATE bank_records SET import_state = 'needs_review', entry_id = NULL, question = NULL, agreed_amount = NULL, dismissed = NULL
          WHERE import_id IN (SELECT import_id FROM misfiled);
          DELETE FROM ledger_entries WHERE id IN (SELECT id FROM misfiled);
          -- Money back that a card's account told of as income belongs to that card.
          UPDATE ledger_entries SET card = credit_accounts.card
          FROM bank_records JOIN credit_accounts USING (user_id, account_id)
          WHERE bank_records.entry_id = ledger_entries.id AND ledger = 'Income' AND amount > 0;

          UPDATE resource_versions SET version = version + 1
          WHERE resource IN ('transactions', 'bankSync') AND user_id IN (SELECT user_id FROM bank_records);
          DROP TABLE misfiled;
          DROP TABLE credit_accounts;`,
  },
];
