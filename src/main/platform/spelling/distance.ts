/** What a slip of the pen or the finger costs; likely ones are cheap. */
const COST = {
  missing: 1,
  added: 1,
  /** "accomodate", "untill" */
  doubled: 0.6,
  /** "dont" */
  apostrophe: 0.3,
  swapped: 0.7,
  wrong: 1.1,
  wrongVowel: 0.8,
  neighbour: 0.95,
  /** Nearly everybody gets the first letter right. */
  first: 0.5,
};
const LONGEST_WORD = 40;
const WIDTH = LONGEST_WORD + 1;
const APOSTROPHE = "'".charCodeAt(0);
const KEYBOARD = ['qwertyuiop', 'asdfghjkl', 'zxcvbnm'];
const SOUND_ALIKE = ['cs', 'ck', 'sz', 'gj', 'fv', 'td', 'mn'];

const wrongLetter = letterCosts();
const costs = new Float64Array(WIDTH * WIDTH);

/**
 * How far the typed letters are from a word: the cheapest way from one to the other, or Infinity once it is beyond the
 * limit. The word stands in a longer text, from `start` to `end`. Capitals and accents make no difference.
 */
export function distance(typed: Uint8Array, text: Uint8Array, start: number, end: number, limit: number): number {
  const length = end - start;
  if (typed.length > LONGEST_WORD || length > LONGEST_WORD) return Infinity;
  for (let column = 1; column <= length; column += 1) costs[column] = column * COST.missing + COST.first;
  for (let row = 1; row <= typed.length; row += 1) {
    const at = row * WIDTH;
    const letter = typed[row - 1]!;
    const before = row > 1 ? typed[row - 2]! : 0;
    const added = letter === before ? COST.doubled : COST.added;
    let least = (costs[at] = row * COST.added + COST.first);
    for (let column = 1; column <= length; column += 1) {
      const wanted = text[start + column - 1]!;
      const wantedBefore = column > 1 ? text[start + column - 2]! : 0;
      const wrong = wrongLetter[(letter << 8) | wanted]!;
      let cost = costs[at - WIDTH + column - 1]! + wrong;
      if (wrong > 0) {
        if (row === 1 && column === 1) cost += COST.first;
        if (letter === wantedBefore && before === wanted) cost = Math.min(cost, costs[at - 2 * WIDTH + column - 2]! + COST.swapped);
      }
      const missing = wanted === APOSTROPHE ? COST.apostrophe : wanted === wantedBefore ? COST.doubled : COST.missing;
      cost = Math.min(cost, costs[at - WIDTH + column]! + added, costs[at + column - 1]! + missing);
      costs[at + column] = cost;
      if (cost < least) least = cost;
    }
    if (least > limit) return Infinity;
  }
  return costs[typed.length * WIDTH + length]!;
}

/** For each pair of letters, as bytes. */
function letterCosts(): Float64Array {
  const pairs = new Map<string, number>();
  const set = (one: string | undefined, other: string, cost: number): void => {
    if (one) pairs.set(one + other, cost).set(other + one, cost);
  };
  KEYBOARD.forEach((keys, row) =>
    [...keys].forEach((key, place) => {
      for (const near of [keys[place + 1], KEYBOARD[row + 1]?.[place], KEYBOARD[row + 1]?.[place - 1]]) set(near, key, COST.neighbour);
    }),
  );
  for (const [one, other] of SOUND_ALIKE) set(one, other!, COST.neighbour);
  for (const one of 'aeiouy') for (const other of 'aeiouy') set(one, other, COST.wrongVowel);

  const plain = Array.from({ length: 256 }, (_each, code) => String.fromCharCode(code).toLowerCase().normalize('NFD').charAt(0));
  return Float64Array.from({ length: 1 << 16 }, (_each, index) => {
    const [one, other] = [plain[index >> 8]!, plain[index & 0xff]!];
    return one === other ? 0 : (pairs.get(one + other) ?? COST.wrong);
  });
}
