import type { MerchantRecord } from '../merchants';
import { form, type RouteTable } from './route';

export const merchants = {
  'GET /api/merchant-icons/map': {
    answers: form<{ merchantMap: Record<string, MerchantRecord> }>(),
    signedBy: ['merchantMap'],
    keptAs: 'bootstrap.merchantMap',
  },
  'POST /api/merchant-icons/resolve-aliases': { isComing: true, isQuery: true },
  'POST /search/lookup': { isComing: true, isQuery: true },
  'POST /merchant-icons/report': { isComing: true },
} satisfies RouteTable;
