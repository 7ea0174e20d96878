import { longestMappingTitle, type MappingContent, type SavedMapping } from '#domain/savedMapping';
import type { Migration, Store } from '#server/core/database';
import { isTextList, recordOf, textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';

const largestMapping = 512 * 1024;

export const mappingsMigration: Migration = {
  name: 'saved-mappings-1',
  sql: `CREATE TABLE saved_mappings (
          id INTEGER PRIMARY KEY AUTOINCREMENT,
          user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
          title TEXT NOT NULL,
          saved_at TEXT NOT NULL,
          mapping TEXT NOT NULL
        ) STRICT;
        CREATE INDEX saved_mappings_by_user ON saved_mappings (user_id);`,
};

/** A new mapping whose answer was lost comes again, and is still the same one. */
export const mappingKeysMigration: Migration = {
  name: 'saved-mappings-2',
  sql: `ALTER TABLE saved_mappings ADD COLUMN save_key TEXT;
        CREATE UNIQUE INDEX saved_mappings_by_key ON saved_mappings (user_id, save_key);`,
};

/** The newest first. */
export function readMappings(store: Store, userId: number): SavedMapping[] {
  const rows = store
    .prepare('SELECT id, title, saved_at, mapping FROM saved_mappings WHERE user_id = ? ORDER BY saved_at DESC, id DESC')
    .all(userId) as { id: number; title: string; saved_at: string; mapping: string }[];
  return rows.map(({ id, title, saved_at, mapping }) => ({ ...JSON.parse(mapping), id: String(id), title, savedAt: saved_at }));
}

/** Answers its id. */
export function saveMapping(store: Store, userId: number, body: Record<string, unknown>, now: Date): string {
  const title = textOf(body.title).trim();
  if (!title || title.length > longestMappingTitle) throw new Refusal(`Name the mapping with up to ${longestMappingTitle} characters.`);
  const mapping = JSON.stringify(parseMapping(body.mapping));
  if (mapping.length > largestMapping) throw new Refusal('It is too large. Take fewer values out of its columns.');
  const values = [title, now.toISOString(), mapping];
  if (body.id === undefined) {
    const add = store.prepare(
      `INSERT INTO saved_mappings (title, saved_at, mapping, user_id, save_key) VALUES (?, ?, ?, ?, ?)
       ON CONFLICT (user_id, save_key) DO UPDATE SET title = excluded.title, saved_at = excluded.saved_at, mapping = excluded.mapping
       RETURNING id`,
    );
    return String(add.pluck().get(...values, userId, textOf(body.key).slice(0, 80) || null));
  }
  const id = textOf(body.id);
  const known = store.prepare('SELECT title, saved_at, mapping FROM saved_mappings WHERE id = ? AND user_id = ?').get(id, userId) as
    | { title: string; saved_at: string; mapping: string }
    | undefined;
  // A save that got no answer comes again, and finds itself.
  const isSame = known?.title === title && known.mapping === mapping;
  if (known && !isSame && textOf(body.savedAt) !== '' && body.savedAt !== known.saved_at)
    throw new Refusal('It was changed on another device meanwhile. Save it as a new map.');
  const replace = store.prepare('UPDATE saved_mappings SET title = ?, saved_at = ?, mapping = ? WHERE id = ? AND user_id = ?');
  if (!replace.run(...values, id, userId).changes) throw new Refusal('It was deleted meanwhile. Save it as a new map.');
  return id;
}

export function deleteMapping(store: Store, userId: number, id: unknown): void {
  const { changes } = store.prepare('DELETE FROM saved_mappings WHERE id = ? AND user_id = ?').run(textOf(id), userId);
  if (!changes) throw new Refusal('This mapping no longer exists.');
}

/** Only what belongs to a mapping is kept, each part in its type. */
function parseMapping(value: unknown): MappingContent {
  const mapping = recordOf(value);
  return {
    version: 1,
    csvFileName: text(mapping.csvFileName),
    headers: list(mapping.headers, ({ id, label, position }) => ({ id: text(id), label: text(label), position: place(position) })),
    connections: list(mapping.connections, ({ source, target }) => ({ source: text(source), target: text(target) })),
    labelBlocks: list(mapping.labelBlocks, (block) => ({
      id: text(block.id),
      text: text(block.text),
      value: text(block.value),
      values: texts(block.values),
      collapsed: block.collapsed === true,
      autoAlignTarget: text(block.autoAlignTarget),
      position: place(block.position),
    })),
    conditionBlocks: list(mapping.conditionBlocks, (block) => ({
      id: text(block.id),
      collapsed: block.collapsed === true,
      position: place(block.position),
      conditions: list(block.conditions, ({ id, value, from, to }) => ({
        id: text(id),
        value: text(value),
        from: text(from),
        to: text(to),
      })),
    })),
    leftOut: list(mapping.leftOut, ({ column, values, areNames }) => ({
      column: text(column),
      values: texts(values),
      ...(areNames === true && { areNames }),
    })),
  };
}

const unreadable = () => new Refusal('The mapping could not be read.');

function text(value: unknown): string {
  if (typeof value !== 'string') throw unreadable();
  return value;
}

function texts(value: unknown): string[] {
  if (!isTextList(value)) throw unreadable();
  return value;
}

function list<Item>(value: unknown, parse: (item: Record<string, unknown>) => Item): Item[] {
  if (!Array.isArray(value)) throw unreadable();
  return value.map((item) => parse(recordOf(item)));
}

function place(value: unknown): { x: number; y: number } {
  const { x, y } = recordOf(value);
  if (!Number.isFinite(x) || !Number.isFinite(y)) throw unreadable();
  return { x: x as number, y: y as number };
}
