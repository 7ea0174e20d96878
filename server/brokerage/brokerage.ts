import type { Field } from '#server/core/context';
import { currencyOf } from './accountCurrency';
import { rateMigrations } from './exchangeRates';
import { describePortfolio, readAccounts } from './portfolio';
import { brokerageMigrations } from './tables';

export const brokerage: Field = {
  name: 'brokerage',
  migrations: [...brokerageMigrations, ...rateMigrations],
  routes(routes, { store }) {
    routes.read('GET /api/portfolio', ({ user }) => ({
      portfolio: describePortfolio(readAccounts(store, user.id), currencyOf(store, user.id)),
    }));
  },
};
