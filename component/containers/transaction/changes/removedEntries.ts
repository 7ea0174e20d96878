export interface RemovedEntry<Entry> {
  entry: Entry;
  /** Where it stood in its list. */
  index: number;
}

/** Takes the first match out of a list, or with `all` every one. */
export function takeEntries<Entry>(list: Entry[], matches: (entry: Entry) => boolean, all = false): RemovedEntry<Entry>[] {
  const found: RemovedEntry<Entry>[] = [];
  for (const [index, entry] of list.entries()) {
    if (!matches(entry)) continue;
    found.push({ entry, index });
    if (!all) break;
  }
  for (const { index } of found.toReversed()) list.splice(index, 1);
  return found;
}

/** Puts entries back where they stood, or at the end of a list that has become shorter. */
export function restoreRemovedEntries<Entry>(list: Entry[], removed: readonly RemovedEntry<Entry>[]): void {
  for (const { entry, index } of removed) list.splice(index, 0, entry);
}
