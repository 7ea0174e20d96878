/** Two that may belong together, and how far they are apart. */
export interface Pair {
  one: unknown;
  other: unknown;
  distance: number;
}

/**
 * Gives each a partner of its own, the nearest first. Then they move up until as many as possible have one: of a month's
 * equal fares the nearest may be the next day's.
 */
export function pairUp<Candidate extends Pair>(pairs: readonly Candidate[]): Candidate[] {
  const options = new Map<unknown, Candidate[]>();
  const joined = new Map<unknown, Candidate>();
  const holders = new Map<unknown, unknown>();
  const join = (pair: Candidate) => {
    joined.set(pair.one, pair);
    holders.set(pair.other, pair.one);
  };
  for (const pair of pairs.toSorted((first, second) => first.distance - second.distance)) {
    const known = options.get(pair.one);
    if (known) known.push(pair);
    else options.set(pair.one, [pair]);
    if (!joined.has(pair.one) && !holders.has(pair.other)) join(pair);
  }
  const moveUp = (one: unknown, tried: Set<unknown>): boolean =>
    options.get(one)!.some((pair) => {
      if (tried.has(pair.other)) return false;
      tried.add(pair.other);
      if (holders.has(pair.other) && !moveUp(holders.get(pair.other), tried)) return false;
      join(pair);
      return true;
    });
  for (const one of options.keys()) if (!joined.has(one)) moveUp(one, new Set());
  return [...joined.values()];
}
