/** Remembers what was worked out from a source, such as a list that is replaced when it changes, for as long as that lives. */
export function remembered<Source extends object, Result>(work: (source: Source) => Result): (source: Source) => Result {
  const results = new WeakMap<Source, { value: Result }>();
  return (source) => {
    const known = results.get(source);
    if (known) return known.value;
    const value = work(source);
    results.set(source, { value });
    return value;
  };
}
