import { isRecord } from './json';

/**
 * Puts into `present` what somebody changed between `known`, which they had read or sent before, and `sent`. What they
 * left alone stays as others have made it since; what both sides changed is as it was sent. Undefined stands for "not
 * there", in the arguments and in the answer.
 */
export function mergeChange<Value>(known: unknown, sent: Value, present: Value): Value {
  if (isSame(known, sent)) return present;
  if (isNameList(sent) && isNameList(present)) return mergeNames(isNameList(known) ? known : [], sent, present) as Value;
  if (isRecord(sent) && isRecord(present)) return mergeRecords(isRecord(known) ? known : {}, sent, present) as Value;
  return sent;
}

/** Entry by entry, each by the same rule unless another is given. */
export function mergeRecords<Value>(
  known: Record<string, Value>,
  sent: Record<string, Value>,
  present: Record<string, Value>,
  merge: (known?: Value, sent?: Value, present?: Value) => Value | undefined = mergeChange,
): Record<string, Value> {
  const entries = mergeOrder(Object.keys(known), Object.keys(sent), Object.keys(present)).map(
    (key) => [key, merge(own(known, key), own(sent, key), own(present, key))] as const,
  );
  return Object.fromEntries(entries.filter((entry): entry is [string, Value] => entry[1] !== undefined));
}

/** For lists that share their names out among them: one that was moved is in its new list only, and one that others deleted in none. */
export function mergeGroups<Group extends string>(
  known: Record<Group, string[]>,
  sent: Record<Group, string[]>,
  present: Record<Group, string[]>,
): Record<Group, string[]> {
  const groups = Object.keys(sent) as Group[];
  const placesOf = (lists: Record<Group, string[]>) => {
    const sets = groups.map((group) => new Set(lists[group]));
    return (name: string) => groups.filter((_, index) => sets[index].has(name)).join();
  };
  const [before, wanted, now] = [placesOf(known), placesOf(sent), placesOf(present)];
  const place = (name: string) => {
    const isDeleted = before(name) !== '' && now(name) === '';
    return (isDeleted || before(name) === wanted(name) ? now(name) : wanted(name)).split(',');
  };
  return Object.fromEntries(
    groups.map((group) => [group, mergeOrder(known[group], sent[group], present[group]).filter((name) => place(name).includes(group))]),
  ) as Record<Group, string[]>;
}

function mergeNames(known: string[], sent: string[], present: string[]): string[] {
  const [before, wanted, now] = [new Set(known), new Set(sent), new Set(present)];
  return mergeOrder(known, sent, present).filter((name) => (before.has(name) === wanted.has(name) ? now : wanted).has(name));
}

/** Every name that was sent or is present, once: in the order sent if that was changed, else as it is at present. */
function mergeOrder(known: string[], sent: string[], present: string[]): string[] {
  const [before, wanted] = [new Set(known), new Set(sent)];
  const isReordered = !isSame(
    [...before].filter((name) => wanted.has(name)),
    [...wanted].filter((name) => before.has(name)),
  );
  const [leading, other] = isReordered ? [wanted, new Set(present)] : [new Set(present), wanted];
  // A name that only the other list has follows the one that it follows there.
  const next = new Map<string | undefined, string>();
  let last: string | undefined;
  for (const name of other) {
    if (!leading.has(name)) next.set(last, name);
    last = name;
  }
  const names: string[] = [];
  for (const name of [undefined, ...leading]) {
    if (name !== undefined) names.push(name);
    for (let follower = next.get(name); follower !== undefined; follower = next.get(follower)) names.push(follower);
  }
  return names;
}

function own<Value>(record: Record<string, Value>, key: string): Value | undefined {
  return Object.hasOwn(record, key) ? record[key] : undefined;
}

function isNameList(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((item) => typeof item === 'string');
}

export function isSame(one: unknown, other: unknown): boolean {
  if (Array.isArray(one) && Array.isArray(other))
    return one.length === other.length && one.every((item, position) => isSame(item, other[position]));
  if (!isRecord(one) || !isRecord(other)) return one === other;
  const keys = Object.keys(one);
  return keys.length === Object.keys(other).length && keys.every((key) => Object.hasOwn(other, key) && isSame(one[key], other[key]));
}
