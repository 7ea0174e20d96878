import { isSame, mergeChange, mergeRecords } from '#domain/merge';
import { Refusal } from './refusal';

type Named<Value> = Record<string, Value>;
type Merge<Value> = (known?: Value, sent?: Value, present?: Value) => Value | undefined;

export const goneElsewhere = (name: string): Refusal => new Refusal(`${name} was renamed or deleted on another device.`);

/**
 * Takes over a change of things that have names, such as budgets. The page says what it knew before, and only what it
 * sends otherwise counts: the rest stays as other devices have made it since. What they have taken away is never changed.
 */
export function takeOver<Value>(
  known: Named<Value>,
  sent: Named<Value>,
  present: Named<Value>,
  merge: Merge<Value> = mergeChange,
): Named<Value> {
  const isGone = (name: string) => Object.hasOwn(sent, name) && !Object.hasOwn(present, name) && !isSame(known[name], sent[name]);
  const gone = Object.keys(known).find(isGone);
  if (gone !== undefined) throw goneElsewhere(gone);
  return mergeRecords(known, sent, present, merge);
}
