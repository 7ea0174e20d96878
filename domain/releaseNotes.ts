import { isRecord } from './json';

/** All that release notes are written in. */
export const releaseNoteTags = [
  'p',
  'h3',
  'h4',
  'strong',
  'em',
  'u',
  's',
  'a',
  'br',
  'ul',
  'ol',
  'li',
  'blockquote',
  'pre',
  'code',
  'dl',
  'div',
  'dt',
  'dd',
] as const;

export type ReleaseNoteNode =
  | { text: string }
  | { tag: (typeof releaseNoteTags)[number]; children?: readonly ReleaseNoteNode[]; href?: string };

export interface ReleaseEntry {
  version: string;
  title: string;
  /** Year, month and day, as in 2026-12-30. */
  releasedAt: string;
  /** Nodes; each is judged when it is drawn, and left out if it isn't one. */
  details: readonly unknown[];
}

export interface ReleaseHistory {
  schemaVersion: 1;
  entries: readonly ReleaseEntry[];
}

const mostReleases = 200;
const longestDocument = 524_288;

/** Without the "v" before it; empty for anything but a version. */
export function normaliseVersion(value: unknown): string {
  const version = String(value ?? '')
    .trim()
    .replace(/^v(?=\d)/i, '');
  return /^\d+\.\d+\.\d+(?:[-+][A-Za-z\d.-]+)?$/.test(version) ? version : '';
}

const naturalOrder = new Intl.Collator('en', { numeric: true });

function numbersOf(version: string): number[] {
  return version.split(/[-+]/, 1)[0].split('.').map(Number);
}

/** Below zero when the first is the older one. A pre-release is older than its release. */
function compareVersions(one: string, other: string): number {
  const others = numbersOf(other);
  const difference = numbersOf(one)
    .map((number, index) => number - others[index])
    .find(Boolean);
  if (difference) return difference;
  const isPreRelease = one.includes('-');
  if (isPreRelease === other.includes('-')) return naturalOrder.compare(one, other);
  return isPreRelease ? -1 : 1;
}

function readRelease(value: unknown): ReleaseEntry {
  const { version, title, releasedAt, details } = isRecord(value) ? value : {};
  const normalised = normaliseVersion(version);
  const isDated = typeof releasedAt === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(releasedAt);
  if (!normalised || typeof title !== 'string' || !isDated || !Array.isArray(details)) throw new Error('Invalid release.');
  return { version: normalised, title, releasedAt, details };
}

/** The releases, newest first. Throws for a document with any fault: half a history would mislead. */
export function readReleaseHistory(document: unknown): ReleaseEntry[] {
  const entries = isRecord(document) && document.schemaVersion === 1 ? document.entries : null;
  if (!Array.isArray(entries) || entries.length > mostReleases || JSON.stringify(document).length > longestDocument) {
    throw new Error('Invalid release history.');
  }
  const releases = entries.map(readRelease);
  if (new Set(releases.map(({ version }) => version)).size < releases.length) throw new Error('Invalid release.');
  return releases.sort((one, other) => compareVersions(other.version, one.version));
}
