/**
 * Writes a Hunspell dictionary out: every word it accepts, with all its beginnings and endings.
 * A word that must not be suggested comes with `isCoarse`.
 */
export function* writeOut(affixes, words) {
  const { rules, coarseFlag } = readAffixes(affixes);
  for (const line of words.split('\n').slice(1)) {
    const [word, flags = ''] = line.trim().split('/');
    // Numbers, and the pieces that only numbers are put together from.
    if (!word || /\d/.test(word)) continue;
    const own = [...flags].flatMap((flag) => rules.get(flag) ?? []);
    const isCoarse = flags.includes(coarseFlag);
    for (const form of formsOf(word, own)) yield { word: form, isCoarse };
  }
}

function formsOf(word, rules) {
  const prefixes = rules.filter(({ isPrefix }) => isPrefix);
  const suffixes = rules.filter(({ isPrefix }) => !isPrefix);
  const ending = suffixes.filter((rule) => rule.fits(word)).map((rule) => ({ rule, form: rule.apply(word) }));
  const beginning = prefixes.filter((rule) => rule.fits(word)).map((rule) => rule.apply(word));
  const both = ending.flatMap(({ rule, form }) =>
    prefixes.filter((prefix) => rule.combines && prefix.combines && prefix.fits(form)).map((prefix) => prefix.apply(form)),
  );
  return new Set([word, ...ending.map(({ form }) => form), ...beginning, ...both]);
}

/** "SFX D   y     ied        [^aeiou]y": the flag D lets "marry" become "married". */
function readAffixes(text) {
  const rules = new Map();
  const combining = new Set();
  let coarseFlag = '';
  for (const line of text.split('\n')) {
    const [kind, flag, first, second, condition] = line.trim().split(/\s+/);
    if (kind === 'NOSUGGEST') coarseFlag = flag;
    if (kind !== 'PFX' && kind !== 'SFX') continue;
    if (condition) rules.set(flag, [...(rules.get(flag) ?? []), affixRule(kind === 'PFX', combining.has(flag), first, second, condition)]);
    else if (first === 'Y') combining.add(flag);
  }
  return { rules, coarseFlag };
}

function affixRule(isPrefix, combines, taken, added, condition) {
  const shortened = taken === '0' ? 0 : taken.length;
  const place = new RegExp(isPrefix ? `^${condition}` : `${condition}$`);
  return {
    isPrefix,
    combines,
    fits: (word) => place.test(word),
    apply: (word) => (isPrefix ? added + word.slice(shortened) : word.slice(0, word.length - shortened) + added),
  };
}
