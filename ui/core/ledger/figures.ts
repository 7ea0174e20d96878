import { contract } from '#domain/api/contract';
import { isOldBill, owedOnCard } from '#domain/ledger/cardDebt';
import { isAmountOwed, type LedgerEntry } from '#domain/ledger/entry';
import { cashOf, kindRules, movesCash, newDebtOf } from '#domain/ledger/kinds';
import { fromPence, toPence, type Pence } from '#domain/money';
import type { FinancialSummary } from '#domain/summary';
import { EventBus } from '../eventBus';
import type { Answer } from '../service/apiClient';
import { LumetoService } from '../service/lumetoService';
import { applyFinancialSummary, FinancialState } from '../state/financialState';
import { isChanging, readFresh } from '../state/fresh';
import { moveFundDeposit } from '../state/knownLists';
import { UserState } from '../state/userState';
import { applyCardBalanceDeltas, sumPositiveBalances } from './creditActions';

/*
 * The user's overall figures have one owner: a change of the ledger moves them at once, and what the server says of them
 * comes in here, never older than the last change.
 */

declare module '../eventBus' {
  interface Topics {
    /** The server's word on the figures is in the stores. */
    'Financial:ServerSummaryUpdated': void;
  }
}

type Figure = 'SERVER_DISPOSABLE' | 'SERVER_ASSETS' | 'SERVER_NET_WORTH' | 'SERVER_LIABILITIES';

/** What the figures follow from. */
const sources = contract['GET /api/financial/summary'].signedBy;

let questions = 0;
/** The question whose answer is shown. */
let shown = 0;

/** Brings the server's word on the figures. Rejects when there is none. */
export async function refreshFigures(
  ask: () => Promise<Answer<FinancialSummary>> = () => new LumetoService().getFinancialSummary(),
): Promise<void> {
  let question = 0;
  const summary = await readFresh(sources, () => {
    question = questions += 1;
    return ask();
  });
  if (summary?.success !== true) throw new Error(summary?.message ?? 'The server sent no summary.');
  // Changes made elsewhere are known only to the later of two answers.
  if (question > shown) show(summary, question);
}

let confirmation: Promise<void> | null = null;

/** Checks the figures after a change of the page's own. One question is enough for many: it waits until all are through. */
export function confirmFigures(): void {
  confirmation ??= refreshFigures()
    .catch((failure) => console.warn('The figures could not be confirmed', failure))
    .finally(() => (confirmation = null));
}

/** Takes figures that came along with news. False while a change is under way: they may date from before it. */
export function showFiguresOfNews(summary: FinancialSummary): boolean {
  if (isChanging(sources)) return false;
  show(summary, (questions += 1));
  return true;
}

function show(summary: Partial<FinancialSummary>, question: number): void {
  shown = question;
  applyFinancialSummary(summary);
  EventBus.emit('Financial:ServerSummaryUpdated');
}

/** Moves every figure as the server will once it has the same rows. */
export function moveFigures(taken: readonly LedgerEntry[], put: readonly LedgerEntry[]): void {
  const sums: Sums = { cash: 0, reserve: 0, funds: new Map(), debts: new Map() };
  for (const row of taken) addRow(row, -1, sums);
  for (const row of put) addRow(row, 1, sums);
  const { cash, reserve, funds, debts } = sums;
  move(cash, 'SERVER_DISPOSABLE', 'SERVER_ASSETS', 'SERVER_NET_WORTH');
  move(reserve, 'SERVER_ASSETS', 'SERVER_NET_WORTH');
  for (const [fund, pence] of funds) {
    moveFundDeposit(fund, -pence);
    // What the fund holds was never free to spend.
    move(pence, 'SERVER_DISPOSABLE');
  }
  const changes = [...debts].map(([card, pence]) => ({ card, delta: fromPence(movedDebt(card, taken, put) ?? pence) }));
  if (changes.length > 0) moveCardBalances(changes);
}

/** Money goes into the user's funds, or comes back when negative: what they hold isn't free to spend. */
export function moveIntoFunds(pence: Pence): void {
  move(-pence, 'SERVER_DISPOSABLE');
}

/** What thousands of rows may come to together. */
interface Sums {
  cash: Pence;
  reserve: Pence;
  funds: Map<string, Pence>;
  /** What is owed more on each credit card, if each row counts for itself. */
  debts: Map<string, Pence>;
}

function addRow(row: LedgerEntry, direction: 1 | -1, sums: Sums): void {
  const { card = '', sinkingFund } = row;
  const { account } = kindRules[row.ledger];
  const amount = toPence(row.amount) * direction;
  const isOwed = UserState.CARDS.CREDIT.includes(card);
  if (movesCash(row, isOwed)) sums.cash += cashOf(row) * direction;
  if (account === 'reserve') sums.reserve += amount;
  if (sinkingFund) sums.funds.set(sinkingFund, (sums.funds.get(sinkingFund) ?? 0) + amount);
  if (isOwed) sums.debts.set(card, (sums.debts.get(card) ?? 0) + newDebtOf(row) * direction);
}

/** A figure that the server keeps to itself stays unknown. */
function move(pence: Pence, ...figures: Figure[]): void {
  for (const figure of figures) {
    const before = FinancialState[figure];
    if (before !== null) FinancialState[figure] = fromPence(toPence(before) + pence);
  }
}

/** What is owed more on a card where its other rows say what the changed ones mean there; null where none does. */
function movedDebt(card: string, taken: readonly LedgerEntry[], put: readonly LedgerEntry[]): Pence | null {
  const [before, now] = [taken, put].map((rows) => rows.filter((row) => row.card === card));
  const telling = FinancialState.TRANSACTION.LIST.filter((row) => row.card === card && (isAmountOwed(row) || isOldBill(row)));
  if (telling.length === 0 && !before.some((row) => isAmountOwed(row) || isOldBill(row))) return null;
  // An amount owed that stays says it alone, and thousands of rows may change at once.
  const isChanged = [...before, ...now].some(isAmountOwed);
  const told = isChanged ? [] : telling.filter(isAmountOwed);
  const come = new Set(put);
  const others = told.length > 0 ? told : FinancialState.TRANSACTION.LIST.filter((row) => row.card === card && !come.has(row));
  return owedOnCard([...others, ...now]) - owedOnCard([...others, ...before]);
}

/** A card in the user's favour owes nothing, so debts don't simply add up. */
function moveCardBalances(changes: readonly { card: string; delta: number }[]): void {
  const { CREDIT } = FinancialState;
  const debtBefore = sumPositiveBalances(CREDIT.CARD_BALANCES);
  CREDIT.CARD_BALANCES = applyCardBalanceDeltas(CREDIT.CARD_BALANCES, UserState.CARDS.CREDIT, changes);
  const pence = toPence(sumPositiveBalances(CREDIT.CARD_BALANCES)) - toPence(debtBefore);
  move(pence, 'SERVER_LIABILITIES');
  move(-pence, 'SERVER_NET_WORTH');
  EventBus.emit('Transaction:RefreshCreditBalances');
}
