import { isRecord, parseJson } from '#domain/json';
import { RESOURCE_NAMES, type ResourceName, type ResourceVersions } from '#domain/resources';
import type { FinancialSummary } from '#domain/summary';

/** The resources that the event stream tells about; the form of connection ids changes with a release only. */
export const supportedResources: readonly ResourceName[] = RESOURCE_NAMES.filter((name) => name !== 'bankConnectionIdentityV1');

interface ResourceChangeEvent {
  schemaVersion: 1;
  resources: unknown[];
  resourceVersions: Record<string, unknown>;
  source?: unknown;
  financialSummary?: unknown;
  /** What the figures were worked out from. */
  figureVersions?: unknown;
}

const schemaVersion = 1;
const longestEvent = 16_384;
const largestAmount = 1e15;

/** Null for anything that is not an event of the known form. */
export function parseEventPayload(data: unknown): ResourceChangeEvent | null {
  if (typeof data !== 'string' || data.length > longestEvent) return null;
  const event = parseJson(data);
  const isKnown =
    isRecord(event) && event.schemaVersion === schemaVersion && Array.isArray(event.resources) && isRecord(event.resourceVersions);
  return isKnown ? (event as unknown as ResourceChangeEvent) : null;
}

/** The distinct names that can be fetched again one by one; the portfolio has a coordinator of its own. */
export function refreshableResources(names: unknown): ResourceName[] {
  const given = new Set(Array.isArray(names) ? names.map((name) => String(name).trim()) : []);
  return supportedResources.filter((name) => name !== 'portfolio' && given.has(name));
}

export function getSafeVersion(value: unknown): number | null {
  const version = value === undefined || value === '' ? Number.NaN : Number(value);
  return Number.isSafeInteger(version) && version >= 0 ? version : null;
}

function getSafeFinancialValue(value: unknown): number | null {
  if (value === undefined || value === null || value === '') return null;
  const amount = Number(value);
  return Number.isFinite(amount) && Math.abs(amount) <= largestAmount ? amount : null;
}

/** False for figures that are older than something the page has already learnt: the answer to an own change may overtake them. */
export function areFiguresCurrent(versions: unknown, known: ResourceVersions): boolean {
  if (!isRecord(versions)) return true;
  return RESOURCE_NAMES.every((name) => (getSafeVersion(versions[name]) ?? Infinity) >= (known[name] ?? 0));
}

/** Null when a figure that must be there is missing or out of range. */
export function normaliseFinancialSummary(value: unknown): FinancialSummary | null {
  if (!isRecord(value)) return null;
  const breakdown = isRecord(value.breakdown) ? value.breakdown : {};
  const mainConfirmationRequired = value.mainConfirmationRequired === true;
  const disposable = getSafeFinancialValue(value.disposable);
  const liabilities = getSafeFinancialValue(breakdown.liabilities);
  if (disposable === null || liabilities === null) return null;
  if (mainConfirmationRequired) {
    return { disposable, mainConfirmationRequired, netWorth: null, netWorthDelta: null, breakdown: { assets: null, liabilities } };
  }

  const netWorth = getSafeFinancialValue(value.netWorth);
  const assets = getSafeFinancialValue(breakdown.assets);
  if (netWorth === null || assets === null) return null;
  const netWorthDelta = getSafeFinancialValue(value.netWorthDelta);
  return { disposable, mainConfirmationRequired, netWorth, netWorthDelta, breakdown: { assets, liabilities } };
}
