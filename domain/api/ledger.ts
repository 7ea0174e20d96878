import type { DistributionReply, HeatMapReply } from '../ledger/graphs';
import type { ProcessTransactionsQuery } from '../ledger/query';
import type {
  CardBalancesReply,
  FilterPreset,
  PresetsReply,
  ProcessTransactionsReply,
  RestEasyEngineReply,
  TransactionsReply,
} from '../ledger/replies';
import { form, type RouteTable } from './route';

/** Reading the ledger; `ledgerChanges.ts` has what changes it. */
export const ledger = {
  'GET /api/transactions/bootstrap': {
    answers: form<TransactionsReply>(),
    signedBy: ['transactions'],
    keptAs: 'bootstrap.transactions.brokerage-v4',
  },
  /** `listed` is the version of the rows that the page lists itself: while it is the newest, the answer leaves them out. */
  'POST /api/transaction/process': {
    isQuery: true,
    query: form<{ listed?: number }>(),
    body: form<ProcessTransactionsQuery>(),
    answers: form<ProcessTransactionsReply>(),
    signedBy: ['transactions', 'config', 'cards'],
    keptAs: 'transactions.brokerage-v4',
  },
  'GET /api/credit/balances': { answers: form<CardBalancesReply>() },
  'GET /restEasy/engine': { answers: form<RestEasyEngineReply>(), signedBy: ['restEasy'], keptAs: 'computedRestEasy.v2' },

  'POST /charts/heatmap': {
    isQuery: true,
    body: form<{ viewYear: unknown; currency: string }>(),
    answers: form<HeatMapReply>(),
    signedBy: ['transactions', 'config'],
    keptAs: 'heatmap',
  },
  'POST /api/charts/gaussian': {
    isQuery: true,
    body: form<{ viewYear: unknown; includeDpaAllocations: boolean }>(),
    answers: form<DistributionReply>(),
    signedBy: ['transactions', 'config'],
    keptAs: 'gaussian.v2',
  },

  'GET /api/transaction/filter-presets': {
    answers: form<PresetsReply>(),
    signedBy: ['filterPresets'],
    keptAs: 'transactionFilterPresets',
  },
  /** With the id of a preset it replaces that one; a new one that is sent again under its key is still the same. */
  'POST /api/transaction/filter-presets': {
    body: form<{ id?: number | string; key?: string; name: string; filters: object }>(),
    answers: form<PresetsReply & { preset: FilterPreset }>(),
  },
  'POST /delete/transaction/filter-preset': { body: form<{ id: number | string }>(), answers: form<PresetsReply>() },
} satisfies RouteTable;
