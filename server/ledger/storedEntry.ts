import { addMonths, formatDay, type Day } from '#domain/dates';
import { splitPence } from '#domain/instalments';
import {
  type BankImportStamp,
  type BrokerageRecord,
  type CreditAction,
  type InOpening,
  type LedgerEntry,
  type LedgerKind,
} from '#domain/ledger/entry';
import { fromPence, type Pence } from '#domain/money';

/** A ledger row as it is stored. */
export interface StoredEntry {
  id: number;
  ledger: LedgerKind;
  day: Day;
  pence: Pence;
  name: string;
  category: string;
  card: string;
  region: string;
  description: string | null;
  sinkingFund: string | null;
  action: CreditAction | null;
  loanId: number | null;
  overpaidPence: Pence | null;
  /** Who entered a loan payment; of an amount owed the bank account that tells it, or `manual` once one follows somebody's word. */
  source: string | null;
  paymentRail: string | null;
  spreadId: number | null;
  spreadPart: number | null;
  inOpening: InOpening | null;
  brokerage: string | null;
}

/** A purchase paid off over months; its id is that of its first row. */
export interface Spread {
  id: number;
  parts: number;
  firstDay: Day;
  lastDay: Day;
  pence: Pence;
}

export interface NewEntry {
  ledger: LedgerKind;
  day: Day;
  pence: Pence;
  name: string;
  category?: string;
  card?: string;
  region?: string;
  description?: string | null;
  sinkingFund?: string | null;
  action?: CreditAction;
  loanId?: number;
  overpaidPence?: Pence;
  source?: string;
  paymentRail?: string;
  inOpening?: InOpening;
  brokerage?: BrokerageRecord;
  bankImport?: BankImportStamp;
}

export function toStoredEntry(entry: NewEntry): Omit<StoredEntry, 'id'> {
  return {
    ledger: entry.ledger,
    day: entry.day,
    pence: entry.pence,
    name: entry.name,
    category: entry.category ?? '',
    card: entry.card ?? '',
    region: entry.region ?? '',
    description: entry.description || null,
    sinkingFund: entry.sinkingFund || null,
    action: entry.action ?? null,
    loanId: entry.loanId ?? null,
    overpaidPence: entry.overpaidPence ?? null,
    source: entry.source ?? null,
    paymentRail: entry.paymentRail ?? null,
    spreadId: null,
    spreadPart: null,
    inOpening: entry.inOpening ?? null,
    brokerage: entry.brokerage ? JSON.stringify(entry.brokerage) : null,
  };
}

/** One row a month. */
export function instalmentsOf(entry: NewEntry, parts: number): NewEntry[] {
  return splitPence(BigInt(entry.pence), parts).map((pence, index) => ({
    ...entry,
    day: addMonths(entry.day, index),
    pence: Number(pence),
  }));
}

export function spreadOf(entry: NewEntry, parts: number, id: number): Spread {
  return { id, parts, firstDay: entry.day, lastDay: addMonths(entry.day, parts - 1), pence: entry.pence };
}

/** The row as it crosses the API, without what is empty: a big ledger is sent as a whole. */
export function toLedgerEntry(row: StoredEntry, spread?: Spread, stamp?: BankImportStamp): LedgerEntry {
  const entry: LedgerEntry = {
    id: row.id,
    ledger: row.ledger,
    date: formatDay(row.day),
    amount: fromPence(row.pence),
    name: row.name,
    category: row.category,
  };
  if (row.card) entry.card = row.card;
  if (row.region) entry.region = row.region;
  if (row.description) entry.description = row.description;
  if (row.sinkingFund) entry.sinkingFund = row.sinkingFund;
  if (row.action) entry.action = row.action;
  if (row.loanId) {
    const overpaid = row.overpaidPence ?? 0;
    entry.loanId = row.loanId;
    entry.overpaymentAmount = fromPence(overpaid);
    entry.scheduledAmount = fromPence(row.pence - overpaid);
    entry.source = row.source ?? 'manual';
    entry.paymentRail = row.paymentRail ?? 'unknown';
  }
  if (spread)
    entry.dpa = {
      isDpa: true,
      specific: row.spreadPart ?? 1,
      installments: spread.parts,
      start: formatDay(spread.firstDay),
      end: formatDay(spread.lastDay),
      total: fromPence(spread.pence),
      parentId: spread.id,
    };
  if (row.inOpening) entry.inOpening = row.inOpening;
  if (row.brokerage) entry.brokerage = JSON.parse(row.brokerage) as BrokerageRecord;
  if (stamp) entry.lumetoBankTransaction = stamp;
  return entry;
}
