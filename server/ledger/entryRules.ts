import type { CardLists } from '#domain/config';
import { parseDay, type Day } from '#domain/dates';
import { BASELINE } from '#domain/ledger/entry';
import { longestMerchantName } from '#domain/merchants';
import { toPence, type Pence } from '#domain/money';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';

/*
 * What holds for every row, whether it is entered or changed. Each rule takes a value as it was sent and gives it as it
 * is stored.
 */

const HIGHEST_PENCE = 1_000_000_000_000;
const LONGEST_DESCRIPTION = 2000;

export function readAmount(value: unknown): Pence {
  const pence = typeof value === 'number' ? toPence(value) : NaN;
  if (!(pence > 0)) throw new Refusal('Enter an amount above zero.');
  if (pence > HIGHEST_PENCE) throw new Refusal('This amount is too large for the ledger.');
  return pence;
}

/** An account may be overdrawn, or empty, and a credit card in the user's favour. */
export function readBalance(value: unknown): Pence {
  if (value === 0) return 0;
  return typeof value === 'number' && value < 0 ? -readAmount(-value) : readAmount(value);
}

export function readDay(value: unknown): Day {
  const day = parseDay(value);
  if (day === null) throw new Refusal('Enter a date that exists.');
  return day;
}

/** `what` says in the message what is missing: "merchant". */
export function readName(value: unknown, what: string): string {
  const name = textOf(value).trim();
  if (name === '') throw new Refusal(`Enter the ${what}.`);
  if (name.length > longestMerchantName) throw new Refusal(`The ${what} can have ${longestMerchantName} characters at the most.`);
  return name;
}

export function readCategory(value: unknown): string {
  const category = readName(value, 'category');
  if (category.toLowerCase() === BASELINE) throw new Refusal('This category belongs to the opening balance alone.');
  return category;
}

export function readDescription(value: unknown): string {
  const description = textOf(value).trim();
  if (description.length > LONGEST_DESCRIPTION)
    throw new Refusal(`The description can have ${LONGEST_DESCRIPTION.toLocaleString('en-GB')} characters at the most.`);
  return description;
}

/** A card on the user's lists. */
export function readCard({ CREDIT, DEBIT }: CardLists, value: unknown): { card: string; isCredit: boolean } {
  const card = textOf(value).trim();
  const isCredit = CREDIT.includes(card);
  if (!isCredit && !DEBIT.includes(card)) throw new Refusal('This card is no longer in your settings. Choose another one.');
  return { card, isCredit };
}

export function readCreditCard(cards: CardLists, value: unknown): ReturnType<typeof readCard> {
  const found = readCard(cards, value);
  if (!found.isCredit) throw new Refusal('Choose a credit card: only those have a balance to repay.');
  return found;
}

/** The credit card onto which money came back; empty for money in hand, whatever card the account has. */
export function readReceivingCard({ CREDIT }: CardLists, value: unknown): string {
  const card = textOf(value).trim();
  return CREDIT.includes(card) ? card : '';
}

/** The fund that pays, or null. What it holds is checked by taking the money out. */
export function readFund(value: unknown, isCredit: boolean): string | null {
  const fund = textOf(value) || null;
  if (fund !== null && isCredit) throw new Refusal('Sinking funds can only be used with debit cards.');
  return fund;
}

export const readMoney = ({ date, amount }: Record<string, unknown>) => ({ day: readDay(date), pence: readAmount(amount) });

/** What purchases and income have in common; `what` names the other side in a refusal. */
export function readPayment(request: Record<string, unknown>, what: string) {
  const region = textOf(request.region).trim();
  return { ...readMoney(request), name: readName(request.name, what), category: readCategory(request.category), region };
}
