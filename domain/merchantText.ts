import { formatDay, monthNames, type Day } from './dates';

const month =
  'jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sept?(?:ember)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?';
const year = '(?:\\d{4}|\\d{2})';
const date = '(?:0[1-9]|[12]\\d|3[01])';
const time = '(?:\\d{1,2}:\\d{2}(?::\\d{2})?|kl\\.? \\d{1,2}[.:]\\d{2})';
const days = [
  `\\d{1,2}[ -]?(?:${month})(?:[ -]?${year})?`,
  `\\d{1,2}([/.-])\\d{1,2}\\1${year}`,
  '\\d{4}-\\d{2}-\\d{2}',
  `2\\d(?:0[1-9]|1[0-2])${date}`,
  // Without a year it must not be the name itself, such as "10/10 Optics".
  `(?<=\\w +)${date}/${date}`,
  `${date}\\.\\d{2}\\.?(?= ${time})`,
];
const day = new RegExp(
  `(?<![\\w/.-])(?:on |dato |posc?|atm)?(?:${days.join('|')})(?:[ T]${time}|/\\d{2}\\.\\d{2})?(?: (?:bbp|bcc|clp|cpm))?(?![\\w/])|@\\d{1,2}:\\d{2}(?!\\w)`,
  'gi',
);

/** Whether a bank's text says that day, with the month before it or behind. */
export function saysDay(text: string, said: Day): boolean {
  const found = text.match(day);
  if (!found) return false;
  const [date, month] = formatDay(said).split('/');
  const name = monthNames[Number(month) - 1].slice(0, 3);
  const meant = new RegExp(`^\\D*(?:\\d{4}-)?(?:${date}[/.-]${month}|${month}[/.-]${date}|${date}[ -]?${name})`, 'i');
  return found.some((each) => meant.test(each));
}

/** "3.40 GBP", and "RATE 1.00/GBP" behind it. */
const sum = /(?<!\w|\.|\d,)(?:rate )?\d[\d.,]*[.,]\d{2}(?: ?\/?[a-z]{3})?(?!\w)/gi;
/** They take the money for others, and even a number behind their star is a shop. */
export const TAKERS = 'paypal|klarna|sumup|zettle_?|stripe|google';
const behindTaker = `(?:${TAKERS}) ?\\* ?`;
/** Names one payment or branch, and no merchant: "Ref. JO221C3G2E34JLMT/13874", "JPM99b10924", "WEB ID: 1041866001". */
const reference = new RegExp(
  `(?<!\\w|${behindTaker})(?:ref[. #]{1,2}(?=\\S*\\d)[a-z\\d]{10,}(?:/\\d+)?|(?:(?:web|ppd|ccd|tel) id: ?|#)?(?:(?:\\d+-){1,3}\\d{4,}(?:-\\d+)*|(?=(?:[a-z/]{0,9}\\d){5})[a-z\\d/]+))(?: card \\d{4})?(?!\\w)`,
  'gi',
);
const longNumber = new RegExp(`(?<!\\w|${behindTaker})#?[a-z]?\\d{4,}(?!\\w)`, 'gi');

const ways = [
  'card|checkcard|debit|faster|inst|internet|online|payment|purchase|recurring|standing order|to|transfer|zelle',
  'dauerauftrag|kartenzahlung|lastschrift|sepa|überweisung',
  'achat|carte|cb|paiement|prelevement|prlv|vir|virement',
  'bizum|pago|recibo|tarj|tarjeta|transferencia',
].join('|');
const links = 'a c|a favor de|an|authorized|con|de|emis|en votre faveur|en|enviado|from|on|par|recu|vers|\\d{4,}|\\d\\d/\\d\\d(?:/\\d+)?';
/**
 * How somebody was paid, as banks from Britain to Spain and in the USA write it before the name: "VIR SEPA", "TRANSFERENCIA A FAVOR DE".
 * Behind "to" or "from" the name begins, even "CARD FACTORY" or "DE SILVA".
 */
export const MEANS = new RegExp(`^(?:${ways})(?:(?<!to|from)[ -](?:${ways}|${links}))*[ -](?!-)`, 'i');

/** Nobody's name: only with the words in front does it say what happened, as in "TRANSFER TO SAVINGS" or "DEBIT CARD FEE". */
const ownMoney = /^(?:sav(?:ings?)?|current|checking|chk|credit card|account|fees?|livret|compte|tagesgeld|\w*konto|cuenta)(?!\w)/i;

/**
 * Some banks write the day, the card's number and the sum into the merchant's text, as in "1234 28DEC26 CD , COSTA", where
 * "CD" says how it was paid, as "CARD PAYMENT TO" does, or the payment's own number, as in "UPI-SWIGGY-123456789012-PAYMENT".
 * Without them, every visit to one café reads alike. Of other texts only the gaps and line ends go.
 */
export function tidyMerchantText(text: string): string {
  const line = text.replace(/\s+/g, ' ');
  const means = MEANS.exec(line)?.[0] ?? '';
  const behind = line.slice(means.length);
  // One such word alone may belong to a name, as in "CARD FACTORY".
  const name = /[ -]./.test(means) && !ownMoney.test(behind) ? behind : line;
  if (name === line && line.search(day) < 0 && line.search(reference) < 0) return line;
  const lasting = name
    .replace(/^'/, '')
    .replace(day, ' ')
    .replace(sum, ' ')
    .replace(reference, ' ')
    .replace(longNumber, ' ')
    .replace(/- +-/g, '-')
    .split(',')
    .map((part) => part.replace(/\s+/g, ' ').trim())
    .filter((part) => part && !/^(?:cd?|fp)$/i.test(part))
    .join(', ');
  return /\p{L}/u.test(lasting) ? lasting : line;
}
