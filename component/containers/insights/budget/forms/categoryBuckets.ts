import { UserState } from '#core/state/userState';
import { keyOf } from './budgetNames';

export interface SpendingBucketGroup {
  bucket: 'fixed' | 'flexible' | 'irregular';
  label: string;
  categories: string[];
}

const labels = { fixed: 'Fixed', flexible: 'Flexible', irregular: 'Irregular' } as const;

/** The user's spending categories by bucket, with those of a budget that have left the settings. One without a bucket is flexible. */
export function getSpendingBucketGroups(own: readonly string[] = []): SpendingBucketGroup[] {
  const { SPENDING, SPENDING_BUCKETS } = UserState.CATEGORIES;
  const left = new Map(SPENDING.map((name) => [keyOf(name), name]));
  for (const name of own) if (!left.has(keyOf(name))) left.set(keyOf(name), name);
  const take = (names: readonly string[]): string[] =>
    names.flatMap((name) => {
      const known = left.get(keyOf(name));
      left.delete(keyOf(name));
      return known ?? [];
    });
  const groups = (Object.keys(labels) as (keyof typeof labels)[]).map((bucket) => ({
    bucket,
    label: labels[bucket],
    categories: take(SPENDING_BUCKETS[bucket]),
  }));
  groups.find(({ bucket }) => bucket === 'flexible')!.categories.push(...left.values());
  return groups;
}

export function countCategories(count: number): string {
  return `${count} ${count === 1 ? 'category' : 'categories'} selected`;
}
