import { currencies, isRegion } from '#domain/currencies';
import { readConfig } from '#server/accounts/config';
import type { Field } from '#server/core/context';
import { describePortfolio, readAccounts } from './portfolio';
import { brokerageMigrations } from './tables';

export const brokerage: Field = {
  name: 'brokerage',
  migrations: brokerageMigrations,
  routes(routes, { store }) {
    routes.read('/api/portfolio', ({ user }) => {
      const { region } = readConfig(store, user.id);
      return { portfolio: describePortfolio(readAccounts(store, user.id), isRegion(region) ? currencies[region].CODE : 'GBP') };
    });
  },
};
