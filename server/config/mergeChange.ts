import { isRecord } from '#domain/json';
import { isTextList } from '#server/core/input';

/**
 * Puts into the present value what a client has changed since it read an earlier one. In lists both sides' additions
 * and removals count, in the client's order; where both changed one text or switch, the client's counts.
 */
export function mergeChange(known: unknown, sent: unknown, present: unknown): unknown {
  if (JSON.stringify(sent) === JSON.stringify(known)) return present ?? sent;
  if (isTextList(known) && isTextList(sent) && isTextList(present)) {
    const isRemoved = (name: string) => known.includes(name) && !present.includes(name);
    const isAdded = (name: string) => !known.includes(name) && !sent.includes(name);
    return [...sent.filter((name) => !isRemoved(name)), ...present.filter(isAdded)];
  }
  if (isRecord(known) && isRecord(sent) && isRecord(present))
    return Object.fromEntries(Object.entries(sent).map(([name, value]) => [name, mergeChange(known[name], value, present[name])]));
  return sent;
}
