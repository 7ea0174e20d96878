/** Of a list: shorter ones are read in no time. */
const LINE = 1000;

const isLong = (value: unknown): value is unknown[] => Array.isArray(value) && value.length > LINE;

/**
 * JSON, with a long list on several lines. No line breaks stand anywhere else, so a page can read the list in parts and
 * answer its user in between.
 */
export function writeReply(reply: object): string {
  if (!Object.values(reply).some(isLong)) return JSON.stringify(reply);
  const members = Object.entries(reply).map(([name, value]) => {
    const text = isLong(value) ? writeLines(value) : JSON.stringify(value);
    return text === undefined ? [] : `${JSON.stringify(name)}:${text}`;
  });
  return `{${members.flat().join()}}`;
}

function writeLines(list: readonly unknown[]): string {
  const lines = Array.from({ length: Math.ceil(list.length / LINE) }, (_, line) => list.slice(line * LINE, (line + 1) * LINE));
  return `[\n${lines.map((records) => JSON.stringify(records).slice(1, -1)).join(',\n')}\n]`;
}
