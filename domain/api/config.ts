import type { BugReport } from '../bugReports';
import type { CardLists, UserConfig } from '../config';
import type { AppReview } from '../reviews';
import { form, type RouteTable } from './route';

/** With `before`, what the page last read or sent, the server changes only what the page changed. So it is with all lists saved whole. */
export const config = {
  'GET /api/config': { answers: form<{ config: UserConfig }>(), signedBy: ['config'], keptAs: 'bootstrap.config' },
  'POST /insert/config': { body: form<{ feature_flag: UserConfig; before?: UserConfig }>() },

  'GET /api/cards': { answers: form<{ cards: CardLists }>(), signedBy: ['cards'], keptAs: 'bootstrap.cards' },
  'POST /insert/card': { body: form<{ cards: CardLists; before?: CardLists }>() },

  'POST /insert/bug-report': { body: form<BugReport>() },
  'GET /api/reviews/mine': { answers: form<{ review: AppReview | null; shouldPrompt: boolean }>() },
  'POST /api/reviews/mine': {
    body: form<Omit<AppReview, 'status'> & { consentToPublish: true }>(),
    answers: form<{ review: Pick<AppReview, 'status'> }>(),
  },
} satisfies RouteTable;
