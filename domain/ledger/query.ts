import type { LedgerKind } from './entry';

/** A text of the tool bar's filter: a name, or a kind such as "creditMovement::repayment". */
export type FilterToken = string;

export const NO_FILTER = 'none';
export const ALL_MONTHS = 0;
export const ALL_YEARS = 1;

/** The filter groups in the order in which they are read and sent. */
export const FILTER_GROUPS = [
  'spending',
  'income',
  'creditMovements',
  'loanMovements',
  'restEasy',
  'cardTypes',
  'cards',
  'sinkingFunds',
  'regions',
] as const;

export type FilterGroup = (typeof FILTER_GROUPS)[number];

/** Only groups with a choice are present. */
export type FilterGroups = Partial<Record<FilterGroup, FilterToken[]>>;

export type FilterMode = 'any' | 'all';

/** Which rows are asked for; [0] is all months, [1] all years. */
export interface LedgerQuery {
  months: readonly number[];
  years: readonly number[];
  search?: string;
  searchFields?: readonly string[];
  /** "none", one token or a list of them. */
  filter?: FilterToken | readonly FilterToken[];
  filterMode?: FilterMode;
  filterGroups?: FilterGroups | null;
}

/** Body of POST `/api/transaction/process`. The order of its fields is part of the cache's key. */
export interface ProcessTransactionsQuery {
  month: number[];
  months: number[];
  viewYear: number[];
  viewYears: number[];
  search: string;
  searchFields: string[];
  filter: FilterToken | FilterToken[];
  filterMode: FilterMode;
  filterGroups: FilterGroups | null;
  includeDpaAllocations: boolean;
  currency: string;
}

/** What each ledger's rows offer to choose from. */
export type TransactionFilterOptions = Record<LedgerKind, { categories: string[]; cards: string[]; regions: string[] }>;
