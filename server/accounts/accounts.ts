import type { Field } from '#server/core/context';
import { deletionMigrations, deletionRoutes } from './deletion';
import { leftDeviceMigrations } from './leftDevices';
import { eventRoutes } from './eventRoutes';
import { profileRoutes } from './profileRoutes';
import { recoveryRoutes } from './recoveryRoutes';
import { signInRoutes } from './signInRoutes';
import { accountMigrations } from './tables';

export const accounts: Field = {
  name: 'accounts',
  migrations: [...accountMigrations, ...deletionMigrations, ...leftDeviceMigrations],
  routes(routes, context) {
    signInRoutes(routes, context);
    recoveryRoutes(routes, context);
    profileRoutes(routes, context);
    deletionRoutes(routes, context);
    eventRoutes(routes, context);
  },
};
