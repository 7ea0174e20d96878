import type { SinkingFundsReply } from '../sinkingFunds';
import { form, type RouteTable } from './route';

type FundChoices = Pick<SinkingFundsReply['sinkingFunds'], 'GOALS' | 'DEPOSITS' | 'COLOUR'>;

export const sinkingFunds = {
  'GET /api/sinking-funds': { answers: form<SinkingFundsReply>(), signedBy: ['sinkingFunds'], keptAs: 'bootstrap.sinkingFunds' },
  'POST /insert/sinkingFund': { body: form<{ funds: FundChoices; before?: FundChoices }>() },
  'POST /insert/sinkingFund/edit': {
    body: form<{ originalName: string; name: string; target: number; colour: string; before?: FundChoices }>(),
    answers: form<SinkingFundsReply>(),
  },
} satisfies RouteTable;
