import { pause } from '../motion/motion';

/** Characters that are read in a millisecond or two. */
const partLength = 250_000;
const longestStandMs = 6;

/**
 * Reads a reply's JSON. The server writes long lists on several lines, so that a big ledger can be read in parts: the
 * window would stand still for as long as one text takes.
 */
export async function readReply(text: string): Promise<unknown> {
  const opening = text.length > partLength ? /"(\w+)":\[\n/.exec(text) : null;
  const end = opening ? text.indexOf('\n]', opening.index) : -1;
  if (!opening || end < 0) return JSON.parse(text);
  const start = opening.index + opening[0].length;
  const list: unknown[] = [];
  let since = performance.now();
  for (let place = start; place < end;) {
    const lineEnd = text.indexOf(',\n', place + partLength);
    const next = lineEnd < 0 || lineEnd > end ? end : lineEnd;
    for (const record of JSON.parse(`[${text.slice(place, next)}]`)) list.push(record);
    place = next + 2;
    if (performance.now() - since < longestStandMs) continue;
    await pause();
    since = performance.now();
  }
  const reply = (await readReply(text.slice(0, start - 1) + text.slice(end + 1))) as Record<string, unknown>;
  return { ...reply, [opening[1]]: list };
}
