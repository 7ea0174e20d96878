import type { Store } from '#server/core/database';

/**
 * What has to hold at every moment: each payment that a bank shows as booked is a row of the ledger, part of one, an open
 * question, or left out; and no row stands for two payments of one account. Answers the records that break it.
 */
export function findBrokenRecords(store: Store, userId: number): string[] {
  return store.prepare(BROKEN).pluck().all({ userId }) as string[];
}

const BROKEN = `
  SELECT import_id FROM bank_records AS record
  WHERE user_id = @userId AND import_state NOT IN ('baseline', 'held') AND CASE
    WHEN entry_id IS NOT NULL THEN
      import_state NOT IN ('imported', 'needs_review') OR mate_id IS NOT NULL
      -- Money back may lower a purchase several times; everything else stands there once for each account.
      OR role IS NOT 'refund' AND EXISTS (
        SELECT 1 FROM bank_records AS other
        WHERE other.entry_id = record.entry_id AND other.import_id != record.import_id AND other.role IS NOT 'refund'
          AND (other.account_id = record.account_id OR other.role IS record.role))
    WHEN import_state = 'superseded' THEN
      -- Shown twice, by the user's word: the other one says the same.
      gone_at IS NULL AND status = 'booked'
      AND NOT EXISTS (SELECT 1 FROM bank_records AS other WHERE other.import_id = record.superseded_by AND other.amount = record.amount)
    ELSE import_state NOT IN ('new', 'needs_review', 'ignored')
  END`;
