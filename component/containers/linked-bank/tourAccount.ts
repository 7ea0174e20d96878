import { removeStored } from '#core/state/storage';
import { UserState } from '#core/state/userState';
import { contract } from '#domain/api/contract';
import type { BankConnection } from '#domain/banks';

/** A connection that had nothing but this account goes with it. */
function removeAccountFromBankList(list: readonly BankConnection[], accountId: string): BankConnection[] {
  return list.flatMap((connection) => {
    if (!connection.id?.includes(accountId)) return [connection];
    const id = connection.id.filter((each) => each !== accountId);
    return id.length > 0 ? [{ ...connection, id }] : [];
  });
}

/** Takes the product tour's sample account out of the lists, and the reply that was kept of them. */
export function forgetTourAccount(accountId: string): void {
  const { BANKS } = UserState;
  if (accountId)
    for (const list of ['CONNECTED', 'PENDING', 'ATTENTION'] as const) BANKS[list] = removeAccountFromBankList(BANKS[list], accountId);
  removeStored(`cache.${contract['GET /goCardless/getBanks'].keptAs}`);
}
