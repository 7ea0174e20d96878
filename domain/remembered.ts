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

const mostTexts = 10_000;

/** The same of texts: names are compared with each other thousands of times, and are mostly the same few. */
export function rememberedText<Result>(read: (text: string) => Result): (text: string) => Result {
  const results = new Map<string, { value: Result }>();
  return (text) => {
    const known = results.get(text);
    if (known) return known.value;
    if (results.size === mostTexts) results.clear();
    const value = read(text);
    results.set(text, { value });
    return value;
  };
}
