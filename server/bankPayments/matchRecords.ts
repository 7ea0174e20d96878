import { toPence, type Pence } from '#domain/money';
import { pairUp, type Pair } from '#domain/pairing';
import { readCountedDay } from '#server/ledger/opening';
import { findRecord, hasDoubtfulDate, type BankQuestion, type BankRecord } from './bankRecord';
import { findCapitalOf } from './brokerages';
import { askFirst, isOpen, setFate, updateRecord } from './fate';
import { adoptAmount, importRecord, joinSides, link, linkRefund, rowCosts } from './ledgerLinks';
import type { RowChoices } from './ledgerRows';
import { matchers, questionAbout, refundMatchers, type Match, type Matcher } from './matchers';
import { noteRuleUsed } from './payeeRules';
import { followSavings } from './savings';
import { suggest } from './suggest';
import type { Suggestion } from './suggestedRow';
import { readSurroundings, type Surroundings } from './surroundings';
import { attempt, type Work } from './work';

/**
 * Decides about records that are told together: what is in the ledger already is joined with its row, what is doubtful is asked,
 * and all else becomes a row of its own as far as it is clear.
 */
export function matchRecords(work: Work, records: readonly Pick<BankRecord, 'importId'>[]): void {
  const unmatched = applyMatchers(work, records, matchers);
  // What was bought stands in the ledger before something comes off it.
  for (const record of unmatched) if (record.amount < 0) placeUnmatched(work, record);
  const received = unmatched.filter(({ amount }) => amount >= 0);
  for (const record of applyMatchers(work, received, refundMatchers)) placeUnmatched(work, record);
  followSavings(work);
}

/** Each matcher gets what those before it have left. Answers what is left in the end. */
function applyMatchers(work: Work, records: readonly Pick<BankRecord, 'importId'>[], all: readonly Matcher[]): BankRecord[] {
  const at = work.context.now().toISOString();
  const known = new Map<BankRecord, Surroundings>();
  const findMatches = (record: BankRecord, { find }: Matcher) => {
    // It gets no row by itself, and is compared once it is booked.
    if (record.status === 'pending') return [];
    if (!known.has(record)) known.set(record, readSurroundings(work.household, record, at));
    return find(known.get(record)!);
  };
  let open = readOpen(work, records);
  /** Rows that are asked about already, with a payment that they fit better. */
  const asked = new Set<number | undefined>();
  for (const matcher of all) {
    const matched = open
      .map((record) => ({ record, matches: findMatches(record, matcher).filter(({ row, isVague }) => !isVague || !asked.has(row)) }))
      .filter(({ matches }) => matches.length > 0);
    if (!matcher.becomes) {
      for (const { record, matches } of matched) {
        askFirst(work, record, questionAbout(matches, matcher.reason, record));
        for (const { row } of matches) asked.add(row);
      }
      const inQuestion = new Set(matched.map(({ record }) => record));
      open = open.filter((record) => !inQuestion.has(record));
    } else if (joinPartners(work, matched, matcher.becomes)) {
      // They are no longer open, and what is around the others has changed.
      open = readOpen(work, open);
      known.clear();
    }
  }
  return open;
}

function readOpen({ context, userId }: Work, records: readonly Pick<BankRecord, 'importId'>[]): BankRecord[] {
  return records.flatMap(({ importId }) => findRecord(context.store, userId, importId) ?? []).filter(isOpen);
}

/** Gives as many payments as possible a partner of their own. Answers whether there was any. */
function joinPartners(
  work: Work,
  matched: readonly { record: BankRecord; matches: readonly Match[] }[],
  becomes: Matcher['becomes'],
): boolean {
  const pairs = matched
    .filter(({ record }) => !record.asksUser)
    .flatMap(({ record, matches }) => matches.map((match) => ({ record, match, ...partnersOf(record, match, becomes) })));
  for (const { record, match } of pairUp(pairs)) join(work, record, match, becomes);
  return pairs.length > 0;
}

function partnersOf({ importId, amount }: BankRecord, { row, record, distance }: Match, becomes: Matcher['becomes']): Pair {
  // Money may come back for a purchase more than once.
  if (becomes === 'refund') return { one: importId, other: importId, distance };
  // Two accounts may each have found the other's record. With the money that left named first, that is one pair.
  const [one, other] = record && amount > 0 ? [record.importId, importId] : [importId, record?.importId ?? row];
  return { one, other, distance };
}

function join(work: Work, record: BankRecord, { row, record: other }: Match, becomes: Matcher['becomes']): void {
  const isJoined = attempt(work, () => {
    if (becomes === 'side') joinSides(work, record, other!, 'automatic');
    else if (becomes === 'refund') linkRefund(work, record, row!, 'automatic');
    else linkTyped(work, record, row!);
  });
  if (!isJoined) updateRecord(work, record, { asksUser: 1 });
}

/** What was typed while the payment was pending may be no longer what it cost. */
function linkTyped(work: Work, record: BankRecord, row: number): void {
  const { pendingAmount, amount } = record;
  link(work, record, row, { source: 'automatic', isTyped: true });
  if (pendingAmount !== amount && rowCosts(work, record, pendingAmount)) adoptAmount(work, record);
}

/** Nothing else is about the same money: it may get a row of its own. */
function placeUnmatched(work: Work, record: BankRecord): void {
  const suggestion = suggest(work.household, record);
  const importsByItself = work.household.accounts.get(record.accountId)?.importsByItself === true;
  if (record.status === 'pending') {
    const isReady = (suggestion.isSure || importsByItself) && !record.asksUser;
    return setFate(work, record, { is: 'open', isReady });
  }
  if (hasDoubtfulDate(record)) return askFirst(work, record, aboutItsDay);
  if (mayBeInOpening(work, record)) updateRecord(work, record, { asksUser: 1, opening: 'unsure' });
  if (record.asksUser) return setFate(work, record, { is: 'open' });
  placeBooked(work, record, suggestion, importsByItself);
}

/** It was paid by the day on which the opening balance was counted, and its bank shows it only now that it is booked. */
function mayBeInOpening({ context, userId, household }: Work, { accountId, valuedOn, bookedOn, pendingOn }: BankRecord): boolean {
  const isDebit = household.debitCards.includes(household.accounts.get(accountId)?.card ?? '');
  if (!isDebit || pendingOn !== null || valuedOn === bookedOn) return false;
  const countedOn = readCountedDay(context.store, userId) ?? 0;
  return valuedOn <= countedOn && bookedOn > countedOn;
}

/** Nothing else is in question: the review asks for the day by itself. */
const aboutItsDay: BankQuestion = { records: [], entries: [], reasons: [] };

function placeBooked(work: Work, record: BankRecord, suggestion: Suggestion, importsByItself: boolean): void {
  const { rule, isSure, isOwnMove = false } = suggestion;
  const capital = findCapitalOf(work.household, record);
  const isClear = isSure && capital !== 'asked';
  // Where the user has called the payee a brokerage, and nothing else, that may take some days to tell of it.
  const isLeftToBrokerage = capital === 'counted' || (capital === 'awaited' && !isClear && rule?.brokerageAccountId !== undefined);
  // Money on its way to another account of the user's waits for that account's bank to tell of it.
  const mayImport = isClear && importsByItself && !isOwnMove && !isLeftToBrokerage;
  const isImported = mayImport && attempt(work, () => importRecord(work, record, choicesOf(record, suggestion), 'automatic'));
  if (isLeftToBrokerage) setFate(work, record, { is: 'leftOut' });
  else if (!isImported) setFate(work, record, { is: 'open', isReady: isOwnMove || (isClear && !importsByItself) });
  if (rule && (isLeftToBrokerage || isImported)) noteRuleUsed(work.context.store, rule.id, work.context.now().toISOString());
}

/** The row that the suggestion describes. */
function choicesOf(record: BankRecord, { classification }: Suggestion): RowChoices {
  const { merchant, loanRepayment, ...said } = classification;
  const pence: Pence = Math.abs(record.amount);
  if (!loanRepayment) return { ...said, name: merchant, pence };
  const { loanId, overpaymentAmount, paymentRail } = loanRepayment;
  return { ...said, name: merchant, pence, loanId, overpaidPence: toPence(overpaymentAmount), paymentRail };
}
