import type { CardLists, UserConfig } from '../config';
import { form, type RouteTable } from './route';

/** With `before`, what the page last read or sent, the server changes only what the page changed. So it is with all lists saved whole. */
export const config = {
  'GET /api/config': { answers: form<{ config: UserConfig }>(), signedBy: ['config'], keptAs: 'bootstrap.config' },
  'POST /insert/config': { body: form<{ feature_flag: UserConfig; before?: UserConfig }>() },

  'GET /api/cards': { answers: form<{ cards: CardLists }>(), signedBy: ['cards'], keptAs: 'bootstrap.cards' },
  'POST /insert/card': { body: form<{ cards: CardLists; before?: CardLists }>() },

  'POST /insert/bug-report': { isComing: true },
  'GET /api/reviews/mine': { isComing: true },
  'POST /api/reviews/mine': { isComing: true },
} satisfies RouteTable;
