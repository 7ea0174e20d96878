import { isRecord } from './json';

export const QEM_BATCH_MAX_EVENTS = 50;

/** Short identifiers, switches and rounded numbers: nothing that could hold a sentence, a name or an address. */
type QemProperties = Record<string, string | number | boolean>;

/** Something that happened in the workspace, as the API server takes it. */
export interface QemEvent {
  app_version: string;
  container: string;
  environment: string;
  event_id: string;
  event_name: string;
  platform: string;
  properties: QemProperties;
  screen: string;
  session_id: string;
  timestamp: string;
  user_id_hash: string;
}

export interface QemBatch {
  app_version: string;
  environment: string;
  events: QemEvent[];
  platform: string;
  session_id: string;
  user_id_hash: string;
}

const LONGEST_ID = 120;
const LONGEST_EVENT_NAME = 80;
const MOST_PROPERTIES = 30;

const switches = new Set(['is_internal', 'visible_to_user']);
const sensitiveNames = new Set(
  `amount balance merchant merchant_name bank bank_name account account_name category category_name budget budget_name debt loan loan_name
   report report_score score email ip token access_token refresh_token bank_connection_id transaction transaction_description description
   provider_payload raw body response stack screenshot dom_text`.split(/\s+/),
);

/** The value as a short identifier; empty when it doesn't make one. */
export function safeId(value: unknown, limit = LONGEST_ID): string {
  const id = String(value || '')
    .trim()
    .toLowerCase()
    .replace(/\s+/g, '_')
    .slice(0, limit);
  return /^[a-z0-9][a-z0-9_.:-]{0,119}$/.test(id) ? id : '';
}

export function safeEventName(value: unknown): string {
  return safeId(value, LONGEST_EVENT_NAME);
}

export function isUserHash(value: unknown): value is string {
  return typeof value === 'string' && /^[0-9a-f]{64}$/i.test(value);
}

/** What may be told of the given properties; the rest is left out. */
export function sanitiseProperties(given: Record<string, unknown>): QemProperties {
  const kept: QemProperties = {};
  for (const [key, value] of Object.entries(given).slice(0, MOST_PROPERTIES)) {
    const name = safeId(key);
    if (!name || sensitiveNames.has(name.replace(/[^a-z0-9]/g, '_'))) continue;
    const safe = safeValue(name, value);
    if (safe !== undefined) kept[name] = safe;
  }
  return kept;
}

function safeValue(name: string, value: unknown): string | number | boolean | undefined {
  if (typeof value === 'boolean') return value;
  if (switches.has(name)) return undefined;
  if (typeof value === 'string') return safeId(value) || undefined;
  const rounded = typeof value === 'number' ? Math.round(value * 100) / 100 : NaN;
  return Number.isFinite(rounded) ? rounded : undefined;
}

/** An event as it came in, without anything that the application wouldn't have sent; null when it is none. */
export function readQemEvent(value: unknown): QemEvent | null {
  if (!isRecord(value) || !isUserHash(value.user_id_hash)) return null;
  const event_id = safeId(value.event_id);
  const event_name = safeEventName(value.event_name);
  const time = new Date(String(value.timestamp));
  if (!event_id || !event_name || Number.isNaN(time.getTime())) return null;
  return {
    app_version: safeId(value.app_version),
    container: safeEventName(value.container),
    environment: safeId(value.environment),
    event_id,
    event_name,
    platform: safeId(value.platform),
    properties: sanitiseProperties(isRecord(value.properties) ? value.properties : {}),
    screen: safeEventName(value.screen),
    session_id: safeId(value.session_id),
    timestamp: time.toISOString(),
    user_id_hash: value.user_id_hash.toLowerCase(),
  };
}
