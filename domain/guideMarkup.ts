/** What a guide's text may be made of. Anything else is taken out, with all that it holds. */
export const guideTags: ReadonlySet<string> = new Set(
  'h2 h3 h4 p div strong em u s sup sub br ul ol li blockquote pre code kbd a'.split(' '),
);

const longestAddress = 2048;
const guideAddress = /^#docs\/([A-Za-z][A-Za-z0-9-]{0,79})$/;

/** The address of a link if it may be followed, else nothing. */
export function safeAddress(address: unknown): string {
  if (typeof address !== 'string' || address.length > longestAddress || /[\s\\\p{Cc}]/u.test(address)) return '';
  if (guideAddress.test(address)) return address;
  if (!URL.canParse(address)) return '';
  const { protocol, username, password } = new URL(address);
  return ['https:', 'mailto:'].includes(protocol) && !username && !password ? address : '';
}

/** The guide that a link leads to. */
export const guideOf = (address: string): string | null => guideAddress.exec(address)?.[1] ?? null;
