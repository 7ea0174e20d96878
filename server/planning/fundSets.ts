import { isRecord } from '#domain/json';
import { mergeChange } from '#domain/merge';
import { toPence, type Pence } from '#domain/money';
import { fundKey, isSafeFundName } from '#domain/sinkingFunds';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { takeOver } from '#server/core/takeOver';

const HIGHEST_PENCE = 1_000_000_000_000;

/** What a user decides about a fund. */
export interface FundChoice {
  target: Pence;
  /** What is put aside so far. */
  deposit: Pence;
  colour: string;
}

/** By name. */
export type FundSet = Record<string, FundChoice>;

export function parseFunds(value: unknown): FundSet {
  if (!isRecord(value) || !isRecord(value.GOALS)) throw new Refusal('The sinking funds could not be read.');
  const { GOALS, DEPOSITS, COLOUR } = value;
  const [deposits, colours] = [isRecord(DEPOSITS) ? DEPOSITS : {}, isRecord(COLOUR) ? COLOUR : {}];
  return Object.fromEntries(
    Object.entries(GOALS).map(([name, target]) => {
      checkName(name);
      const deposit = Object.hasOwn(deposits, name) ? parseAmount(deposits[name]) : 0;
      return [name, { target: parseAmount(target), deposit, colour: parseColour(colours[name]) }];
    }),
  );
}

/** What a client knew and sent, by the names that its funds have now. One that it deletes or adds is meant by its own name. */
export function underNewNames(known: FundSet, sent: FundSet, nameNow: (name: string) => string): [known: FundSet, sent: FundSet] {
  const isHeld = (name: string) => Object.hasOwn(known, name) || Object.hasOwn(sent, name);
  const follow = (funds: FundSet): FundSet =>
    Object.fromEntries(
      Object.entries(funds).map(([name, choice]) => {
        const isKept = Object.hasOwn(known, name) && Object.hasOwn(sent, name);
        return [isKept && !isHeld(nameNow(name)) ? nameNow(name) : name, choice];
      }),
    );
  return [follow(known), follow(sent)];
}

/**
 * What a client changed since it knew the set, put into the present one. Money that several devices put aside or took
 * adds up: no device knows what the others did.
 */
export function mergeFunds(known: FundSet, sent: FundSet, present: FundSet): FundSet {
  const merged = takeOver(known, sent, present, (before, wanted, now) => {
    const choice = mergeChange(before, wanted, now);
    if (!choice || !wanted) return choice;
    return { ...choice, deposit: (now?.deposit ?? 0) + wanted.deposit - (before?.deposit ?? 0) };
  });
  for (const [name, { deposit }] of Object.entries(merged))
    if (deposit < 0)
      throw new Refusal(`${name} does not hold that much any more. Look at what it holds now, then choose a smaller amount.`);
  return merged;
}

export function checkNames(names: string[]): void {
  if (new Set(names.map(fundKey)).size < names.length) throw new Refusal('A sinking fund with this name already exists.');
}

export function checkName(name: string): void {
  if (!isSafeFundName(name)) throw new Refusal('Enter a safe sinking fund name.');
}

export function parseAmount(value: unknown): Pence {
  const pence = typeof value === 'number' ? toPence(value) : NaN;
  if (!(pence >= 0 && pence <= HIGHEST_PENCE)) throw new Refusal('Enter an amount of zero or more.');
  return pence;
}

export function parseColour(value: unknown): string {
  if (!/^#[0-9a-f]{6}$/i.test(textOf(value))) throw new Refusal('Choose a valid hex colour.');
  return textOf(value).toLowerCase();
}
