import { isPlainRecord } from './plainRecord.ts';

interface HeaderRules {
  /** In lower case. */
  allowed: readonly string[];
  /** Begins every message. */
  label: string;
  /** Refuses a value by throwing. */
  check?: (name: string, value: string) => void;
}

/** Headers as the page gave them, trimmed and without the empty ones; names keep their letter case. */
export function readHeaders(headers: unknown, { allowed, label, check }: HeaderRules): Record<string, string> {
  const given = headers || {};
  if (!isPlainRecord(given)) throw new Error(`${label} headers must be an object`);

  const kept: Record<string, string> = {};
  for (const [key, content] of Object.entries(given)) {
    const name = key.trim();
    if (!allowed.includes(name.toLowerCase())) throw new Error(`${label} headers contain an unsupported key`);
    if (Array.isArray(content)) throw new Error(`${label} header values must be strings`);
    const value = String(content ?? '').trim();
    check?.(name.toLowerCase(), value);
    if (value) kept[name] = value;
  }
  return kept;
}
