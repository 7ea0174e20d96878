/** Console messages that are kept, and sent with a report. */
const limit = 250;
const longestText = 400;

const levels = ['log', 'info', 'warn', 'error', 'debug'] as const;

/** Without its message, which may name anything: what it says stands at its places in the scripts. */
interface KeptError {
  name: string;
  /** "session-4f1.js:12:3045" */
  places: string[];
}

export interface DiagnosticEntry {
  at: string;
  level: (typeof levels)[number];
  source: 'console' | 'window.error' | 'window.unhandledrejection';
  /** Its first words, which are ours: whatever they speak of is printed beside them. */
  text: string;
  errors: KeptError[];
}

const place = /[\w.-]+\.(?:js|ts):\d+:\d+/g;

const entries: DiagnosticEntry[] = [];
const sessionStartedAt = new Date().toISOString();

/** What the page has printed since it started, the newest last. */
export const DiagnosticsStore = { entries: entries as readonly DiagnosticEntry[], sessionStartedAt };

function keepErrors(values: readonly unknown[]): KeptError[] {
  return values
    .slice(0, 8)
    .filter((value) => value instanceof Error)
    .map(({ name, stack }) => ({
      name: /^[A-Z]\w{0,40}Error$/.test(name) ? name : 'Error',
      places: Array.from(String(stack ?? '').matchAll(place), ([found]) => found).slice(0, 12),
    }));
}

function record(level: DiagnosticEntry['level'], source: DiagnosticEntry['source'], values: readonly unknown[]): void {
  try {
    const text = typeof values[0] === 'string' ? values[0].slice(0, longestText) : '';
    entries.push({ at: new Date().toISOString(), level, source, text, errors: keepErrors(values) });
    if (entries.length > limit) entries.shift();
  } catch {
    // Some objects throw as soon as one looks at them. Whoever prints them must not notice.
  }
}

/** Listens to the console and to uncaught errors from now on. */
export function startDiagnostics(): void {
  for (const level of levels) {
    const print = console[level].bind(console);
    console[level] = (...values: unknown[]) => {
      record(level, 'console', values);
      print(...values);
    };
  }
  window.addEventListener('error', ({ error }) => record('error', 'window.error', [error]));
  window.addEventListener('unhandledrejection', ({ reason }) => record('error', 'window.unhandledrejection', [reason]));
}
