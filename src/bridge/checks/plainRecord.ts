export type PlainRecord = Record<string, unknown>;

/** An object literal or its copy: no list, date, map or other built-in kind. */
export function isPlainRecord(value: unknown): value is PlainRecord {
  return Object.prototype.toString.call(value) === '[object Object]';
}

export function assertAllowedKeys(record: PlainRecord, allowed: readonly string[], label: string): void {
  if (Object.keys(record).some((key) => !allowed.includes(key))) throw new Error(`${label} contains an unsupported key`);
}
