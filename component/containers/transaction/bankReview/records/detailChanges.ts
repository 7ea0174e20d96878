import type { BankReviewRow } from '#domain/bankRecords';
import { NO_FUND, type ReviewChoices, type ReviewField } from './reviewChoices';

/** What of a linked ledger row can be changed here, by the names that an edit of the ledger uses. */
const changeable: Record<string, Partial<Record<ReviewField, string>>> = {
  Spending: { name: 'name', category: 'category', region: 'region', card: 'card', sinking_fund: 'sinkingFund' },
  Income: { name: 'name', category: 'category', region: 'region' },
  CreditRepay: { card: 'card', action: 'action' },
};

/** Null for a record whose ledger row has to be changed in another way. */
export function changeableFields({ lumetoBankTransaction: meta }: BankReviewRow): Partial<Record<ReviewField, string>> | null {
  const { reconciliation, ledgerLink, classification } = meta;
  if (!reconciliation?.requiresAction || !ledgerLink || classification.ledger !== ledgerLink.type) return null;
  return changeable[ledgerLink.type] ?? null;
}

/** The changed details of the linked ledger row; null where there can't be any. */
export function detailUpdates(row: BankReviewRow, choices: ReviewChoices): Record<string, string | null> | null {
  const fields = changeableFields(row);
  if (!fields) return null;
  const values = choices.valuesOf(row);
  const changed = choices.changedFields(row).filter((field) => fields[field]);
  return Object.fromEntries(
    changed.map((field) => {
      const value = values[field].trim();
      return [fields[field]!, field === 'sinking_fund' && (value === NO_FUND || !value) ? null : value];
    }),
  );
}
