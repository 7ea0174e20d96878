import type { ReviewUpdate } from '#domain/bankReview';
import { describeRecord } from './describe';
import { Household } from './household';
import { findRecord } from './links';
import type { Desk } from './rows';

/** How everything stands that a decision has touched. */
export function tellOutcome({ context: { store }, userId, touched }: Desk): { reviewUpdate: ReviewUpdate } {
  // The one at the desk knows the loans as they were before.
  const household = new Household(store, userId);
  const ids = [...touched];
  const records = ids.flatMap((id) => findRecord(store, userId, id) ?? []);
  return { reviewUpdate: { affectedBankImportIds: ids, transactions: records.map((record) => describeRecord(household, record)) } };
}
