import { normaliseSpendingBuckets, SUBSCRIPTION, type SpendingBuckets } from '#domain/config';

/** The order of the columns, and of the numbers that their categories get. */
export const bucketKeys = ['flexible', 'fixed', 'irregular'] as const satisfies (keyof SpendingBuckets)[];
export type BucketKey = (typeof bucketKeys)[number];

export function isProtectedCategory(name: string): boolean {
  return name.trim().toLowerCase() === SUBSCRIPTION.toLowerCase();
}

/** Every bucket, with the required category in exactly one of them: where it first stands, else among the fixed ones. */
export function keepProtectedCategory(value: unknown): SpendingBuckets {
  const buckets = normaliseSpendingBuckets(value);
  const home = bucketKeys.find((key) => buckets[key].some(isProtectedCategory));
  for (const key of bucketKeys) {
    const last = key === home ? buckets[key].findLastIndex(isProtectedCategory) : -1;
    buckets[key] = buckets[key].flatMap((name, index) => {
      if (!isProtectedCategory(name)) return name;
      return index === last ? SUBSCRIPTION : [];
    });
  }
  if (!home) buckets.fixed.push(SUBSCRIPTION);
  return buckets;
}
