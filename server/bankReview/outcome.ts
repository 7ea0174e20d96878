import type { ReviewUpdate } from '#domain/bankReview';
import { findRecord } from '#server/bankPayments/bankRecord';
import { Household } from '#server/bankPayments/household';
import type { Work } from '#server/bankPayments/work';
import { describeRecord } from './describe';

/** How everything stands that a decision has touched. */
export function tellOutcome({ context: { store }, userId, touched }: Work): { reviewUpdate: ReviewUpdate } {
  // The household of `work` knows the loans as they were before.
  const household = new Household(store, userId);
  const ids = [...touched];
  const records = ids.flatMap((id) => findRecord(store, userId, id) ?? []);
  return { reviewUpdate: { affectedBankImportIds: ids, transactions: records.map((record) => describeRecord(household, record)) } };
}
