import { isRecord } from '#domain/json';

/** One line of the user's record of changes, made complete. */
export interface RecentChangeEntry {
  id: string;
  /** None where the change has no single amount. */
  amount: number | null;
  entityType: string;
  operation: string;
  /** What kind of thing was changed, for people. */
  eyebrow: string;
  /** Its name. */
  title: string;
  meta: string;
  timestamp: string;
  metadata: Record<string, unknown>;
}

const text = (value: unknown) => String(value ?? '');
/** How titles begin; the badge says the same. */
const verb = /^(?:added|deleted|edited|refinanced|funded|took from|returned to)(?:\s+|$)/i;

/** "rest_easy" → "Rest Easy". */
export function formatWords(words: string): string {
  const parts = words.replaceAll('_', ' ').split(/\s+/).filter(Boolean);
  return parts.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(' ');
}

/** Numbers and texts that hold one; null, false and empty texts count as nothing. NaN for anything else. */
export function readMoney(value: unknown): number {
  if (value === undefined || value === true || typeof value === 'object') return value === null ? 0 : Number.NaN;
  return Number(value);
}

/** "Added spending: Tesco" names a kind and a merchant. */
function parseTitle(given: string): Pick<RecentChangeEntry, 'eyebrow' | 'title'> {
  const title = given.trim() || 'Updated money data';
  const [, head, name] = /^([^:]+):\s*(.+)$/s.exec(title) ?? [];
  if (!name) return { eyebrow: '', title };
  return { eyebrow: formatWords(head.replaceAll('_', ' ').trim().replace(verb, '')), title: name.trim() };
}

/** Null when it is no entry at all. */
export function normaliseEntry(raw: unknown): RecentChangeEntry | null {
  if (!isRecord(raw)) return null;
  const amount = raw.amount === null ? Number.NaN : readMoney(raw.amount);
  const entityType = text(raw.entityType);
  const { eyebrow, title } = parseTitle(text(raw.title));
  return {
    id: text(raw.id),
    amount: Number.isFinite(amount) ? amount : null,
    entityType,
    operation: text(raw.operation),
    eyebrow: eyebrow || formatWords(entityType),
    title,
    meta: text(raw.summary),
    timestamp: text(raw.timestamp),
    metadata: isRecord(raw.metadata) ? raw.metadata : {},
  };
}

const operations: Record<string, string> = {
  created: 'Added',
  updated: 'Edited',
  target_updated: 'Edited',
  funded: 'Added',
  bulk_updated: 'Bulk Edited',
};

export function getOperationLabel({ operation }: RecentChangeEntry): string {
  const name = operation.toLowerCase() || 'updated';
  return operations[name] ?? formatWords(name);
}

/** Which colour the entry's badge has. */
export function getEntryTone({ operation, entityType }: RecentChangeEntry): string {
  const [done, kind] = [operation.toLowerCase(), entityType.toLowerCase()];
  if (done.includes('bulk')) return 'bulk';
  if (done.includes('updated') || done.includes('refinanced')) return 'edit';
  if (done.includes('deleted') || done === 'taken') return 'outflow';
  if (kind === 'rest_easy') return 'reserve';
  // Red is for what has gone: a payment that was entered is no loss.
  return done === 'funded' || kind === 'income' ? 'inflow' : 'neutral';
}
