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

/** The text of somebody's file. Nearly all are UTF-8, or say that they aren't; the others come from programs of the person's region. */
export function decodeFileText(content: Uint8Array, region: string | null): string {
  const mark = `${content[0]} ${content[1]}`;
  if (mark === '255 254') return new TextDecoder('utf-16le').decode(content);
  if (mark === '254 255') return new TextDecoder('utf-16be').decode(content);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(content);
  } catch {
    const text = new TextDecoder().decode(content);
    // Banks cut long names short, at times in the middle of a letter: the others are fine.
    if (count(text, /[\u0080-\uFFFC]/g) > count(text, /\uFFFD/g)) return text;
  }
  const [encoding] = Object.entries(oldEncodings).find(([, regions]) => regions.includes(region ?? '')) ?? [];
  if (encoding) return new TextDecoder(encoding).decode(content);
  return new TextDecoder('windows-1252').decode(content).replace(/[\u0080-\u009F]/g, (sign) => windowsSigns[sign.charCodeAt(0) - 0x80]);
}

const count = (text: string, letters: RegExp) => text.match(letters)?.length ?? 0;
