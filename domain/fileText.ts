/** What older programs of a region write in; elsewhere that is Windows-1252. */
const oldEncodings: Readonly<Record<string, readonly string[]>> = {
  'windows-1250': ['Croatia', 'Czechia', 'Czech Republic', 'Hungary', 'Poland', 'Romania', 'Serbia', 'Slovakia', 'Slovenia'],
  'windows-1251': ['Bulgaria', 'Kazakhstan', 'Russia', 'Ukraine'],
  'windows-1253': ['Cyprus', 'Greece'],
  'windows-1254': ['Turkey'],
  'windows-1255': ['Israel'],
  'windows-1257': ['Estonia', 'Latvia', 'Lithuania'],
  shift_jis: ['Japan'],
  gbk: ['China'],
  big5: ['Hong Kong'],
  'euc-kr': ['South Korea'],
};

/** From 0x80 to 0x9F; Node takes them for control characters. */
const windowsSigns = '€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008DŽ\u008F\u0090‘’“”•–—˜™š›œ\u009DžŸ';

/**
 * The text of somebody's file. Nearly all are UTF-8, or say that they aren't; the others mostly come from programs of the
 * person's region. Letters that can't be read are marked by U+FFFD.
 */
export function decodeFileText(content: Uint8Array, region: string | null): string {
  const mark = `${content[0]} ${content[1]}`;
  if (mark === '255 254') return new TextDecoder('utf-16le').decode(content);
  if (mark === '254 255') return new TextDecoder('utf-16be').decode(content);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(content);
  } catch {
    return decodeOldText(content, region);
  }
}

function decodeOldText(content: Uint8Array, region: string | null): string {
  const marked = new TextDecoder().decode(content);
  // Banks cut long names short, at times in the middle of a letter: the others are fine.
  if (count(marked, /[\u0080-\uFFFC]/g) > count(marked, /\uFFFD/g)) return marked;
  const [encoding] = Object.entries(oldEncodings).find(([, regions]) => regions.includes(region ?? '')) ?? [];
  const usual = decode(content, encoding ?? 'windows-1252');
  const [, other] = otherPrograms.find(([signs]) => signs.test(usual)) ?? [];
  const text = other ? decode(content, other) : usual;
  return misreadWords.test(text) ? marked : text;
}

/** Whose letters look so in other regions: spreadsheets of a Mac write "Café" as "CafŽ", Polish banks "Płatność" as "P³atnoœæ". */
const otherPrograms: readonly [signs: RegExp, encoding: string][] = [
  [/\p{Ll}[ŒŠŽ]/u, 'macintosh'],
  [/\p{L}[£¥³¹¼¾¿]\p{L}|¯\p{L}/u, 'windows-1250'],
];
/** What no word has: certain signs and capitals behind a letter, or accents alone. Files from DOS and in other scripts look so. */
const misreadWords = /[\u0080-\u009F]|\p{L}[„‚ƒ†‡ˆ‰]|\p{Ll}[ŒŚŠŽŸ]|Ÿ\p{Ll}|[À-ž]{5}/u;

function decode(content: Uint8Array, encoding: string): string {
  const text = new TextDecoder(encoding).decode(content);
  if (encoding !== 'windows-1252') return text;
  return text.replace(/[\u0080-\u009F]/g, (sign) => windowsSigns[sign.charCodeAt(0) - 0x80]);
}

const count = (text: string, letters: RegExp) => text.match(letters)?.length ?? 0;
