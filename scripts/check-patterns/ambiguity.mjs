/** A letter of each kind that patterns tell apart. */
const LETTERS = [...Array.from({ length: 0x180 }, (_, code) => String.fromCharCode(code)), ...'ΩжИ中あ한€’‐−٣\u0301\u2028🙂'];
/** More copies of a part change nothing about what is ambiguous. */
const MOST_COPIES = 24;

const TOKEN =
  /\((?:\?(?:[:=!]|<[=!]|<\w+>))?|\[\^?(?:\\[^]|[^\]\\])*\]|\\(?:[pP]\{[^}]*\}|u\{[^}]*\}|u[\da-f]{4}|x[\da-f]{2}|k<\w+>|c[a-z]|[^])|[*+?]\??|\{\d+(?:,\d*)?\}\??|[^]/giu;

/**
 * Whether a text can take such a pattern through a loop in two ways, as `(\w+|\s)*` does with every word: each further letter
 * then doubles the time until it is clear that nothing fits.
 */
export function isExponential(source, flags = '') {
  const tokens = source.match(TOKEN) ?? [];
  const letterFlags = flags.replace(/[^iuvs]/g, '');
  const loops = [];
  const nothing = () => ({ isOptional: true, first: [], last: [], steps: [] });

  const letter = (text) => {
    const pattern = new RegExp(`^${text}$`, letterFlags);
    const place = { fits: LETTERS.map((each) => pattern.test(each)) };
    return { isOptional: false, first: [place], last: [place], steps: [] };
  };
  const joined = (one, other) => ({
    isOptional: one.isOptional && other.isOptional,
    first: one.isOptional ? [...one.first, ...other.first] : one.first,
    last: other.isOptional ? [...one.last, ...other.last] : other.last,
    steps: [...one.steps, ...other.steps, ...one.last.flatMap((from) => other.first.map((to) => [from, to]))],
  });
  const either = (one, other) => ({
    isOptional: one.isOptional || other.isOptional,
    first: [...one.first, ...other.first],
    last: [...one.last, ...other.last],
    steps: [...one.steps, ...other.steps],
  });
  const looped = (part) => ({ ...part, steps: [...part.steps, ...part.last.flatMap((from) => part.first.map((to) => [from, to]))] });

  /** Builds a part anew for each copy, as each has places of its own. The last first: none can be without those before it. */
  const repeated = (build, least, most) => {
    const copies = Math.min(Math.max(least, most === Infinity ? 1 : most), MOST_COPIES);
    let whole = nothing();
    for (let copy = copies; copy > 0; copy -= 1) {
      let part = build();
      if (most === Infinity && copy === copies) loops.push((part = looped(part)));
      whole = joined(part, whole);
      if (copy > least) whole.isOptional = true;
    }
    return whole;
  };

  let at = 0;
  const readOptions = () => {
    const options = [readSequence()];
    while (tokens[at] === '|') {
      at += 1;
      options.push(readSequence());
    }
    return () => options.map((build) => build()).reduce(either);
  };
  const readSequence = () => {
    const parts = [];
    while (at < tokens.length && tokens[at] !== '|' && tokens[at] !== ')') parts.push(readPart());
    return () => parts.map((build) => build()).reduce(joined, nothing());
  };
  const readPart = () => {
    const token = tokens[at++];
    let build = () => letter(token);
    if (token.startsWith('(')) {
      const inside = readOptions();
      at += 1;
      const looksAround = /^\(\?<?[=!]/.test(token);
      build = looksAround ? () => (inside(), nothing()) : inside;
    } else if (/^(?:[\^$]|\\[bB1-9]|\\k<.+)$/.test(token)) build = nothing;
    const [, sign, least, comma, most] = /^(?:([*+?])|\{(\d+)(,?)(\d*)\})\??$/.exec(tokens[at] ?? '') ?? [];
    if (!sign && !least) return build;
    at += 1;
    if (sign) return () => repeated(build, sign === '+' ? 1 : 0, sign === '?' ? 1 : Infinity);
    return () => repeated(build, Number(least), comma ? Number(most || Infinity) : Number(least));
  };

  readOptions()();
  return loops.some(isAmbiguous);
}

/** Two ways through a loop part after a common place, read the same letters, and meet again. */
function isAmbiguous({ steps }) {
  const places = [...new Set(steps.flat())];
  const next = new Map(places.map((place) => [place, []]));
  for (const [from, to] of steps) next.get(from).push(to);
  if (places.some((place) => new Set(next.get(place)).size < next.get(place).length)) return true;

  const shared = new Map();
  const fitTogether = (one, other) => {
    const key = places.indexOf(one) * places.length + places.indexOf(other);
    if (!shared.has(key))
      shared.set(
        key,
        one.fits.some((fits, index) => fits && other.fits[index]),
      );
    return shared.get(key);
  };
  const seen = new Set();
  const open = [];
  const visit = (one, other) => {
    const key = places.indexOf(one) * places.length + places.indexOf(other);
    if (seen.has(key) || !fitTogether(one, other)) return;
    seen.add(key);
    open.push([one, other]);
  };
  for (const place of places) for (const one of next.get(place)) for (const other of next.get(place)) if (one !== other) visit(one, other);
  while (open.length > 0) {
    const [one, other] = open.pop();
    for (const after of next.get(one))
      for (const otherAfter of next.get(other)) {
        if (after === otherAfter) return true;
        visit(after, otherAfter);
      }
  }
  return false;
}
