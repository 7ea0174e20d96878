import { isRecord } from './json';
import { mergeChange, mergeGroups } from './merge';

/** The user's settings, as the server keeps them and the workspace reads them. */
export interface UserConfig {
  /** Home region: a key of the currency table. */
  region?: string;
  interface?: Partial<Record<InterfaceSwitch, boolean>>;
  notifications?: Partial<Record<NotificationChoice, boolean>>;
  spendingBuckets?: SpendingBuckets;
  catIncome?: string[];
  /** The categories of the buckets as one list; the server derives it. */
  catSpending?: string[];
  deskAppearance?: 'light' | 'dark' | 'system';
  [other: string]: unknown;
}

export const INTERFACE_SWITCHES = [
  'MerchantIcons',
  'InvestmentHead',
  'Tooltips',
  'GaussianGraph',
  'DayGraph',
  'Budgets',
  'SinkingFund',
  'Loans',
] as const;

type InterfaceSwitch = (typeof INTERFACE_SWITCHES)[number];

type NotificationChoice =
  | 'deviceNotifications'
  | 'deviceNewTransactions'
  | 'newTransactions'
  | 'monthlyReportEmail'
  | 'reviewPromptDismissed';

/** Names of the user's cards; ledger rows name their card by these texts. */
export interface CardLists {
  CREDIT: string[];
  DEBIT: string[];
}

export interface SpendingBuckets {
  fixed: string[];
  flexible: string[];
  irregular: string[];
}

/**
 * Puts what somebody changed between the settings they knew and the part they give into the present ones. What is not
 * given was not changed, unlike in lists that are saved whole.
 */
export function mergeSettings(known: UserConfig, given: UserConfig, present: UserConfig): UserConfig {
  const merge = (name: string, value: unknown) => {
    if (name !== 'spendingBuckets' || !isRecord(value)) return mergeChange(known[name], value, present[name]);
    const [before, wanted, now] = [known[name], value, present[name]].map((buckets) => ({ ...normaliseSpendingBuckets(buckets) }));
    return mergeGroups(before, wanted, now);
  };
  return Object.fromEntries(Object.entries(given).map(([name, value]) => [name, merge(name, value)]));
}

/** Recurring payments need this category; it can't be removed. */
export const SUBSCRIPTION = 'Subscription';

/** The order in which spending categories are listed. */
const BUCKET_ORDER = ['flexible', 'irregular', 'fixed'] as const;

export function normaliseSpendingBuckets(value: unknown = {}): SpendingBuckets {
  const buckets = (typeof value === 'object' && value !== null ? value : {}) as Partial<Record<keyof SpendingBuckets, unknown>>;
  const copy = (list: unknown): string[] => (Array.isArray(list) ? [...list] : []);
  return { fixed: copy(buckets.fixed), flexible: copy(buckets.flexible), irregular: copy(buckets.irregular) };
}

export function bucketCategories(buckets: SpendingBuckets): string[] {
  return cleanNames(BUCKET_ORDER.flatMap((bucket) => buckets[bucket]));
}

/** Categories in the order of their buckets; those in no bucket come last. */
export function orderSpendingCategories(categories: readonly unknown[] = [], buckets: unknown = {}): string[] {
  const known = new Set(cleanNames(categories));
  const inBuckets = bucketCategories(normaliseSpendingBuckets(buckets)).filter((name) => known.has(name));
  return [...new Set([...inBuckets, ...known])];
}

function cleanNames(names: readonly unknown[]): string[] {
  return names.map((name) => String(name ?? '').trim()).filter((name) => name !== '');
}
