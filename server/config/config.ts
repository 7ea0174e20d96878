import {
  bucketCategories,
  INTERFACE_SWITCHES,
  mergeSettings,
  normaliseSpendingBuckets,
  SUBSCRIPTION,
  type SpendingBuckets,
  type UserConfig,
} from '#domain/config';
import { isRegion, signOfRegion } from '#domain/currencies';
import { isRecord } from '#domain/json';
import { BASELINE } from '#domain/ledger/entry';
import type { Field } from '#server/core/context';
import type { Store } from '#server/core/database';
import { readDocument, writeDocument } from '#server/core/documents';
import { isTextList } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { firstBuckets, firstIncomeCategories } from './firstCategories';

export const config: Field = {
  name: 'config',
  migrations: [],
  routes(routes, { store, currencyFollowers }) {
    routes.read('GET /api/config', ({ user }) => ({ config: readConfig(store, user.id) }));

    routes.write('POST /insert/config', ({ user, body }, raise) => {
      changeConfig(store, user.id, body.feature_flag, body.before);
      raise('config');
      for (const follow of currencyFollowers) follow(user.id, raise);
    });
  },
};

export function readConfig(store: Store, userId: number): UserConfig {
  return (readDocument(store, userId, 'config') as UserConfig | undefined) ?? {};
}

/** What stands before the user's amounts. */
export function readCurrencySign(store: Store, userId: number): string {
  return signOfRegion(readConfig(store, userId).region);
}

export function firstConfig(region: string): UserConfig {
  return {
    region,
    interface: Object.fromEntries(INTERFACE_SWITCHES.map((name) => [name, true])),
    notifications: { deviceNotifications: false, deviceNewTransactions: false, newTransactions: false, monthlyReportEmail: true },
    spendingBuckets: firstBuckets,
    catIncome: [...firstIncomeCategories],
    catSpending: bucketCategories(firstBuckets),
  };
}

/**
 * Takes over the given part; members of the two groups of switches one by one, everything else whole. A client that
 * says what it knew changes only what it changed itself, however old its settings are.
 */
export function changeConfig(store: Store, userId: number, given: unknown, known?: unknown): void {
  if (!isRecord(given)) throw new Refusal('These settings could not be read.');
  const before = readConfig(store, userId);
  const part = isRecord(known) ? mergeSettings(known, given, before) : given;
  const after: UserConfig = { ...before, ...part, catSpending: before.catSpending };
  for (const group of ['interface', 'notifications'] as const)
    if (part[group] !== undefined) after[group] = { ...before[group], ...switches(part[group]) };
  if (part.region !== undefined && !isRegion(part.region)) throw new Refusal('Choose a region from the list.');
  if (part.deskAppearance !== undefined && !['light', 'dark', 'system'].includes(String(part.deskAppearance)))
    throw new Refusal('Choose a light, dark or system appearance.');
  if (part.catIncome !== undefined) after.catIncome = categories(part.catIncome, new Set());
  if (part.spendingBuckets !== undefined) {
    after.spendingBuckets = buckets(part.spendingBuckets);
    // Clients send the buckets alone, and an old list would bring deleted categories back.
    after.catSpending = bucketCategories(after.spendingBuckets);
  }
  writeDocument(store, userId, 'config', after);
}

function switches(value: unknown): Record<string, boolean> {
  if (!isRecord(value) || Object.values(value).some((state) => typeof state !== 'boolean'))
    throw new Refusal('A switch is either on or off.');
  return value as Record<string, boolean>;
}

function buckets(value: unknown): SpendingBuckets {
  if (!isRecord(value)) throw new Refusal('The spending categories could not be read.');
  const sent = normaliseSpendingBuckets(value);
  const taken = new Set<string>();
  const kept = {
    flexible: categories(sent.flexible, taken),
    fixed: categories(sent.fixed, taken),
    irregular: categories(sent.irregular, taken),
  };
  if (!taken.has(SUBSCRIPTION.toLowerCase())) kept.fixed.push(SUBSCRIPTION);
  return kept;
}

/** Trimmed names, each once whatever its letter case. */
function categories(value: unknown, taken: Set<string>): string[] {
  if (!isTextList(value)) throw new Refusal('The categories could not be read.');
  return value
    .map((name) => name.trim())
    .filter((name) => {
      const key = name.toLowerCase();
      if (key === BASELINE) throw new Refusal('"Baseline" is the category of your opening balance. Choose another name.');
      const isNew = key !== '' && !taken.has(key);
      taken.add(key);
      return isNew;
    });
}
