import { pause } from '../motion/motion';

const longestStandMs = 6;

/**
 * Reads a reply's JSON. The server writes long lists on several lines, and each is read by itself: the window would stand
 * still for as long as one text takes.
 */
export async function readReply(lines: readonly string[]): Promise<unknown> {
  if (lines.length === 1) return JSON.parse(lines[0]);
  const lists = new Map<string, unknown[]>();
  let list: unknown[] | null = null;
  let others = '';
  let since = performance.now();
  for (const line of lines) {
    if (list && !line.startsWith(']')) {
      for (const record of JSON.parse(`[${line.endsWith(',') ? line.slice(0, -1) : line}]`)) list.push(record);
    } else {
      others += line;
      const [, name] = /"(\w+)":\[$/.exec(line) ?? [];
      list = name ? [] : null;
      if (list) lists.set(name, list);
    }
    if (performance.now() - since < longestStandMs) continue;
    await pause();
    since = performance.now();
  }
  const reply = JSON.parse(others);
  return lists.size > 0 ? { ...reply, ...Object.fromEntries(lists) } : reply;
}
