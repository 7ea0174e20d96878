import { normaliseName, type MerchantRecord } from '#domain/merchants';
import type { Field } from '#server/core/context';
import type { Store } from '#server/core/database';
import { Catalogue } from './catalogue/catalogue';

/** What the user's ledger says about a merchant. */
export interface Merchant {
  name: string;
  category: string;
  /** Missing for somebody who pays the user. */
  card?: string;
  region: string;
}

/** The merchants a user has had to do with, each as it stood last. */
export const merchantMap: Field = {
  name: 'merchantMap',
  migrations: [
    {
      name: 'merchants-1',
      sql: `CREATE TABLE merchants (
              user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
              key TEXT NOT NULL,
              name TEXT NOT NULL,
              category TEXT NOT NULL,
              card TEXT NOT NULL,
              region TEXT NOT NULL,
              regions TEXT NOT NULL,
              PRIMARY KEY (user_id, key)
            ) STRICT, WITHOUT ROWID;`,
    },
  ],
  routes(routes, { store }) {
    routes.read('GET /api/merchant-icons/map', ({ user }) => ({ merchantMap: readMerchantMap(store, user.id) }));
  },
};

/** Keeps the newest row of a merchant. True when it says anything new: the caller then raises `merchantMap`. */
export function rememberMerchant(store: Store, userId: number, { name, category, card, region }: Merchant): boolean {
  const key = normaliseName(name);
  if (key === '') return false;
  const known = store.prepare('SELECT * FROM merchants WHERE user_id = ? AND key = ?').get(userId, key) as MerchantRow | undefined;
  const merchant = { name, category, card: card ?? known?.card ?? '', region: region || (known?.region ?? '') };
  const regions: string[] = known ? JSON.parse(known.regions) : [];
  const isNewRegion = merchant.region !== '' && !regions.includes(merchant.region);
  const isSame = known && (['name', 'category', 'card', 'region'] as const).every((field) => known[field] === merchant[field]);
  if (isSame && !isNewRegion) return false;
  if (isNewRegion) regions.push(merchant.region);
  store
    .prepare('INSERT OR REPLACE INTO merchants (user_id, key, name, category, card, region, regions) VALUES (?, ?, ?, ?, ?, ?, ?)')
    .run(userId, key, merchant.name, merchant.category, merchant.card, merchant.region, JSON.stringify(regions));
  return true;
}

interface MerchantRow extends Required<Merchant> {
  key: string;
  regions: string;
}

function readMerchantMap(store: Store, userId: number): Record<string, MerchantRecord> {
  const rows = store.prepare('SELECT * FROM merchants WHERE user_id = ? ORDER BY key').all(userId) as MerchantRow[];
  return Object.fromEntries(
    rows.map(({ key, name, category, card, region, regions }) => [
      key,
      {
        name,
        category,
        card,
        region,
        regions: JSON.parse(regions),
        hash: Catalogue.named(name)?.hash ?? null,
        regionHashes: {},
        website: '',
      },
    ]),
  );
}
