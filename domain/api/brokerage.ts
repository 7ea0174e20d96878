import type {
  BrokerageActivityReply,
  BrokerageActivityReviewRequest,
  BrokerageConnectionsReply,
  BrokerageOption,
  CapitalAccount,
  CapitalConfirmationRequest,
  HeldAtOpening,
  SyncEstimate,
} from '../brokerages';
import type { BrokerageRecord } from '../ledger/entry';
import type { PortfolioReply } from '../portfolio';
import { form, type RouteTable } from './route';

export const brokerage = {
  'GET /api/portfolio': { answers: form<PortfolioReply>(), signedBy: ['portfolio'], keptAs: 'bootstrap.portfolio' },

  'GET /api/snaptrade/brokerages': { answers: form<{ brokerages: readonly BrokerageOption[] }>() },
  'GET /api/snaptrade/connections': { answers: form<BrokerageConnectionsReply>() },
  /** Without a brokerage the user chooses one in the portal. */
  'POST /api/snaptrade/connections/portal': { body: form<{ broker?: string }>(), answers: form<{ portalUrl: string }>() },
  'POST /api/snaptrade/connections/{id}/reconnect': { body: form<object>(), answers: form<{ portalUrl: string }>() },
  'DELETE /api/snaptrade/connections/{id}': {},

  'GET /api/snaptrade/sync': { query: form<{ view: 'estimate' }>(), answers: form<{ estimate: SyncEstimate }>() },
  'POST /api/snaptrade/sync': { isUnserved: true },
  'GET /api/snaptrade/capital': { answers: form<{ accounts: CapitalAccount[]; atOpening: HeldAtOpening[] }>() },
  'POST /api/snaptrade/capital': { body: form<CapitalConfirmationRequest>() },

  'GET /api/snaptrade/activity': {
    query: form<{ cursor?: string; history?: true }>(),
    answers: form<BrokerageActivityReply>(),
  },
  'GET /api/snaptrade/activity/{id}/details': { answers: form<{ brokerage: BrokerageRecord }>() },
  'POST /api/snaptrade/activity/{id}/review': { body: form<BrokerageActivityReviewRequest>() },
} satisfies RouteTable;
