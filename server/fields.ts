import { accounts } from './accounts/accounts';
import type { Field } from './core/context';

/** Everything the server offers, in the order its tables are made. */
export const fields: readonly Field[] = [accounts];
