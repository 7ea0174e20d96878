import type { CardLists, UserConfig } from '../config';
import { form, type RouteTable } from './route';

export const config = {
  'GET /api/config': { answers: form<{ config: UserConfig }>(), signedBy: ['config'], keptAs: 'bootstrap.config' },
  /** `before` is what the page knew: the server then changes only what the page changed. */
  'POST /insert/config': { body: form<{ feature_flag: UserConfig; before?: UserConfig }>() },

  'GET /api/cards': { answers: form<{ cards: CardLists }>(), signedBy: ['cards'], keptAs: 'bootstrap.cards' },
  'POST /insert/card': { body: form<{ cards: CardLists }>() },

  'POST /insert/bug-report': { isComing: true },
  'GET /api/reviews/mine': { isComing: true },
  'POST /api/reviews/mine': { isComing: true },
} satisfies RouteTable;
