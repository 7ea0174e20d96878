/** Open groups, each with its place among the rows and the number of its own. */
const groups = new Map<string, { place: number; size: number }>();
const details = new Set<string>();

/** What names a group even after rows have joined or left it. */
function identityOf({ dataset }: HTMLElement): string {
  const kind = dataset.index?.replace(/\d+$/, '');
  return [kind, dataset.name?.trim().toLowerCase()].join(' ');
}

/**
 * Remembers what the reader opened: rows leave the page when they are scrolled
 * away, and are written anew when they change.
 */
export const OpenRows = {
  isGroupOpen: (group: HTMLElement): boolean => groups.has(identityOf(group)),

  noteGroup(group: HTMLElement, place: number): void {
    groups.set(identityOf(group), { place, size: Number(group.dataset.transactionGroupSize) || 1 });
  },

  forgetGroup(group: HTMLElement): void {
    groups.delete(identityOf(group));
  },

  areDetailsOpen: (key: string): boolean => details.has(key),

  noteDetails(key: string, isOpen: boolean): void {
    if (isOpen) details.add(key);
    else details.delete(key);
  },

  /** How many numbers the open groups above a place take up beside their own. */
  numbersBefore(place: number): number {
    return [...groups.values()].filter((group) => group.place < place).reduce((sum, { size }) => sum + size - 1, 0);
  },

  forgetAll(): void {
    groups.clear();
    details.clear();
  },
};
