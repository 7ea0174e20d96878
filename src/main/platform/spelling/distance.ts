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

/** For each byte, its letter without capital and accent. */
const plain = Uint8Array.from({ length: 256 }, (_each, code) => String.fromCharCode(code).toLowerCase().normalize('NFD').charCodeAt(0));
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
    const letter = plain[typed[row - 1]!]!;
    const before = row > 1 ? plain[typed[row - 2]!]! : 0;
    const added = letter === before ? COST.doubled : COST.added;
    let least = (costs[at] = row * COST.added + COST.first);
    for (let column = 1; column <= length; column += 1) {
      const wanted = plain[text[start + column - 1]!]!;
      const wantedBefore = column > 1 ? plain[text[start + column - 2]!]! : 0;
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

/** For each pair of plain letters, as bytes. */
function letterCosts(): Float64Array {
  const pairs = new Float64Array(1 << 16).fill(COST.wrong);
  const set = (letters: string, cost: number): void => {
    const [one, other] = Buffer.from(letters);
    if (other !== undefined) pairs[(one! << 8) | other] = pairs[(other << 8) | one!] = cost;
  };
  KEYBOARD.forEach((keys, row) =>
    [...keys].forEach((key, place) => {
      const below = KEYBOARD[row + 1] ?? '';
      for (const near of [keys[place + 1], below[place], below[place - 1]]) set(key + (near ?? ''), COST.neighbour);
    }),
  );
  for (const letters of SOUND_ALIKE) set(letters, COST.neighbour);
  for (const one of 'aeiouy') for (const other of 'aeiouy') set(one + other, COST.wrongVowel);
  for (let letter = 0; letter < 256; letter += 1) pairs[(letter << 8) | letter] = 0;
  return pairs;
}
