const month =
  'jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sept?(?:ember)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?';
const year = '(?:\\d{4}|\\d{2})';
const date = '(?:0[1-9]|[12]\\d|3[01])';
const day = new RegExp(
  `(?<![\\w/.-])(?:on )?(?:\\d{1,2}[ -]?(?:${month})(?:[ -]?${year})?|\\d{1,2}([/.-])\\d{1,2}\\1${year}|\\d{4}-\\d{2}-\\d{2}|${date}/${date}$)(?: \\d{1,2}:\\d{2}(?::\\d{2})?)?(?![\\w/])`,
  'gi',
);
/** "3.40 GBP", and "RATE 1.00/GBP" behind it. */
const sum = /(?<!\w)(?:rate )?\d+\.\d{2}(?: ?\/?[a-z]{3})?(?!\w)/gi;
const longNumber = /(?<!\w)\d{4,}(?!\w)/g;

/**
 * Some banks write the day, the card's number and the sum into the merchant's text, as in "1234 28DEC26 CD , COSTA".
 * Without them, every visit to one café reads alike. Other texts stay as they are.
 */
export function tidyMerchantText(text: string): string {
  if (text.search(day) < 0) return text;
  const lasting = text
    .replace(day, ' ')
    .replace(sum, ' ')
    .replace(longNumber, ' ')
    .split(',')
    .map((part) => part.replace(/\s+/g, ' ').trim())
    .filter(Boolean)
    .join(', ')
    .replace(/^['\s]+/, '');
  return /\p{L}/u.test(lasting) ? lasting : text;
}
