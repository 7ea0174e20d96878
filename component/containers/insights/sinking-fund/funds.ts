import { FinancialState } from '#core/state/financialState';
import type { LedgerEntry } from '#domain/ledger/entry';
import { toPence } from '#domain/money';
import { remembered } from '#domain/remembered';
import { fundKey, isSafeFundName } from '#domain/sinkingFunds';

/** What the ledger says of a fund. */
export interface SinkingFundStat {
  /** How many rows name it. */
  count: number;
}

export interface Fund {
  name: string;
  target: number;
  deposit: number;
  colour: string;
  stat?: SinkingFundStat;
  /** The ledger names it, so it can't go. */
  isInUse: boolean;
}

const own = <Value>(record: Record<string, Value> | undefined, name: string): Value | undefined =>
  record && Object.hasOwn(record, name) ? record[name] : undefined;

const amountOf = (record: Record<string, number>, name: string): number => Number(own(record, name)) || 0;

/** Few payments name a fund, and each other one that went into the set would take most of the time. */
const usedIn = remembered((rows: readonly LedgerEntry[]) => {
  const names = new Set<string>();
  for (const { sinkingFund } of rows) if (sinkingFund) names.add(sinkingFund);
  return names;
});

/** In the order shown. */
export function listFunds(): Fund[] {
  const { NAMES, GOALS, DEPOSITS, COLOUR, STATS } = FinancialState.SINKING_FUND;
  const used = usedIn(FinancialState.TRANSACTION.LIST);
  const names = new Set(Object.keys({ ...GOALS, ...DEPOSITS }));
  return [...new Set([...NAMES.filter((name) => names.has(name)), ...names])].map((name) => {
    const stat = own(STATS, name) as SinkingFundStat | undefined;
    return {
      name,
      target: amountOf(GOALS, name),
      deposit: amountOf(DEPOSITS, name),
      colour: own(COLOUR, name) ?? '',
      stat,
      isInUse: used.has(name) || (stat?.count ?? 0) > 0,
    };
  });
}

export function findFund(name: string): Fund | undefined {
  return listFunds().find((fund) => fund.name === name);
}

/** How full it is, from 0 to 1. */
export function progressOf({ target, deposit }: Pick<Fund, 'target' | 'deposit'>): number {
  return toPence(target) > 0 ? Math.min(1, Math.max(0, deposit / target)) : 0;
}

/** Why a fund can't have this name; `own` is the one that it has. */
export function nameProblem(name: string, ownName?: string): string | undefined {
  if (!isSafeFundName(name)) return 'Enter a safe sinking fund name.';
  const isTaken = Object.keys(FinancialState.SINKING_FUND.GOALS).some((other) => other !== ownName && fundKey(other) === fundKey(name));
  return isTaken ? 'A sinking fund with this name already exists.' : undefined;
}
