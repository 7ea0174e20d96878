import { isRecord } from '#domain/json';
import { FILTER_GROUPS } from '#domain/ledger/query';
import type { FilterPreset } from '#domain/ledger/replies';
import type { Field } from '#server/core/context';
import type { Store } from '#server/core/database';
import { isTextList, textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';

const LONGEST_NAME = 80;
const LARGEST_FILTERS = 64 * 1024;

/** Saved scopes and filters of the ledger. */
export const filterPresets: Field = {
  name: 'filterPresets',
  migrations: [
    {
      name: 'filter-presets-1',
      sql: `CREATE TABLE filter_presets (
              id INTEGER PRIMARY KEY AUTOINCREMENT,
              user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
              name TEXT NOT NULL,
              filters TEXT NOT NULL
            ) STRICT;
            CREATE INDEX filter_presets_by_user ON filter_presets (user_id);`,
    },
    {
      // A new preset whose answer was lost comes again, and is still the same one.
      name: 'filter-presets-2',
      sql: `ALTER TABLE filter_presets ADD COLUMN save_key TEXT;
            CREATE UNIQUE INDEX filter_presets_by_key ON filter_presets (user_id, save_key);`,
    },
  ],
  routes(routes, { store }) {
    routes.read('GET /api/transaction/filter-presets', ({ user }) => ({ presets: readPresets(store, user.id) }));

    routes.write('POST /api/transaction/filter-presets', ({ user, body }, raise) => {
      const name = textOf(body.name).trim();
      if (name === '' || name.length > LONGEST_NAME) throw new Refusal('Name the preset with up to 80 characters.');
      const filters = parseFilters(body.filters);
      const id =
        body.id === undefined ? addPreset(store, user.id, textOf(body.key).slice(0, 80) || null) : ownPreset(store, user.id, body.id);
      store.prepare('UPDATE filter_presets SET name = ?, filters = ? WHERE id = ?').run(name, filters, id);
      raise('filterPresets');
      const presets = readPresets(store, user.id);
      return { presets, preset: presets.find((preset) => preset.id === id)! };
    });

    routes.write('POST /delete/transaction/filter-preset', ({ user, body }, raise) => {
      store.prepare('DELETE FROM filter_presets WHERE id = ?').run(ownPreset(store, user.id, body.id));
      raise('filterPresets');
      return { presets: readPresets(store, user.id) };
    });
  },
};

function readPresets(store: Store, userId: number): FilterPreset[] {
  const rows = store.prepare('SELECT id, name, filters FROM filter_presets WHERE user_id = ? ORDER BY id').all(userId) as {
    id: number;
    name: string;
    filters: string;
  }[];
  return rows.map((row) => ({ ...row, filters: JSON.parse(row.filters) }));
}

/** Presets name what they filter by, so they follow when it gets another name. Answers whether any did. */
export function renameFilter(store: Store, userId: number, from: string, to: string): boolean {
  const follow = (tokens: string[]) => tokens.map((token) => (token === from ? to : token));
  let isRenamed = false;
  for (const { id, filters: stored } of readPresets(store, userId)) {
    const { filters, ...view } = stored as { filters: { groups: Record<string, string[]> } };
    if (!Object.values(filters.groups).some((tokens) => tokens.includes(from))) continue;
    const groups = Object.fromEntries(Object.entries(filters.groups).map(([group, tokens]) => [group, follow(tokens)]));
    const renamed = JSON.stringify({ ...view, filters: { ...filters, groups } });
    store.prepare('UPDATE filter_presets SET filters = ? WHERE id = ?').run(renamed, id);
    isRenamed = true;
  }
  return isRenamed;
}

function addPreset(store: Store, userId: number, key: string | null): number {
  const add = store.prepare(
    `INSERT INTO filter_presets (user_id, name, filters, save_key) VALUES (?, '', '', ?)
     ON CONFLICT (user_id, save_key) DO UPDATE SET save_key = excluded.save_key RETURNING id`,
  );
  return add.pluck().get(userId, key) as number;
}

/** Clients hold the id as text. */
function ownPreset(store: Store, userId: number, id: unknown): number {
  const own = store.prepare('SELECT id FROM filter_presets WHERE id = ? AND user_id = ?').pluck().get(Number(id), userId);
  if (own === undefined) throw new Refusal('This preset no longer exists.');
  return own as number;
}

function parseFilters(value: unknown): string {
  const { date, filters, search } = isRecord(value) ? value : {};
  const isWhole =
    isRecord(date) &&
    [date.months, date.years].every((list) => Array.isArray(list) && list.every(Number.isInteger)) &&
    isRecord(filters) &&
    isRecord(filters.groups) &&
    Object.entries(filters.groups).every(([group, tokens]) => (FILTER_GROUPS as readonly string[]).includes(group) && isTextList(tokens)) &&
    isRecord(search) &&
    isTextList(search.fields) &&
    typeof search.query === 'string';
  const text = JSON.stringify({ date, filters, search });
  if (!isWhole || text.length > LARGEST_FILTERS) throw new Refusal('These filters could not be read.');
  return text;
}
