import { attachAccounts, configureCard } from '#server/banks/accounts';
import type { BankAggregator } from '#server/banks/aggregator';
import type { BankConnection } from '#server/banks/storedConnections';
import { syncDueAccounts } from '#server/banks/sync';
import type { ServerContext } from '#server/core/context';

interface LinkedAccount {
  /** Of the connection; unless the test says otherwise, also of the bank and of the account there. */
  id: string;
  institutionId?: string;
  bank: string;
  sourceId?: string;
  number?: string;
  name?: string;
  card?: string | null;
  timeZone?: string;
  currency?: string;
}

/** An account of a bank that has just been linked; gives the id under which Lumeto knows it. */
export function linkAccount(context: ServerContext, userId: number, { id, bank, card, ...account }: LinkedAccount): string {
  const { store } = context;
  const { institutionId = id, sourceId = id, number = sourceId, name = 'Current account', timeZone, currency = 'GBP' } = account;
  store
    .prepare("INSERT INTO bank_connections VALUES (?, ?, ?, ?, 'connected', 'connected', ?, '', NULL, NULL, '')")
    .run(id, userId, institutionId, bank, id);
  const connection = { id, userId, institutionId, name: bank } as BankConnection;
  attachAccounts(context, connection, [{ id: sourceId, number, name, currency, timeZone }]);
  const accountId = store
    .prepare('SELECT id FROM bank_accounts WHERE user_id = ? AND source_id = ?')
    .pluck()
    .get(userId, sourceId) as string;
  if (card) configureCard(store, userId, accountId, card);
  return accountId;
}

/** Reads every account now, whenever its bank was asked last. */
export async function syncAccounts(context: ServerContext, readAccount: BankAggregator['readAccount']): Promise<void> {
  context.store.prepare("UPDATE bank_accounts SET next_sync_at = ''").run();
  await syncDueAccounts(context, { readAccount, knows: (_consentId) => true } as BankAggregator, () => undefined);
}
