import type { Field } from '#server/core/context';
import { eventRoutes } from './eventRoutes';
import { profileRoutes } from './profileRoutes';
import { recoveryRoutes } from './recoveryRoutes';
import { signInRoutes } from './signInRoutes';
import { accountMigrations } from './tables';

export const accounts: Field = {
  name: 'accounts',
  migrations: accountMigrations,
  routes(routes, context) {
    signInRoutes(routes, context);
    recoveryRoutes(routes, context);
    profileRoutes(routes, context);
    eventRoutes(routes, context);
  },
};
