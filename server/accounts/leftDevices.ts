import type { FastifyRequest } from 'fastify';
import type { ServerContext } from '#server/core/context';
import type { Migration } from '#server/core/database';
import { tokenHash } from '#server/core/secrets';
import { readCookie } from './cookies';

export const leftDeviceMigrations: Migration[] = [
  {
    name: 'accounts-4-left-devices',
    // Hashes of random tokens: they say nothing of anybody.
    sql: 'CREATE TABLE left_devices (token_hash TEXT PRIMARY KEY) STRICT, WITHOUT ROWID;',
  },
];

/** What a device is told that was signed in to an account when it was deleted elsewhere: it still holds the ledger. */
export const ACCOUNT_DELETED = 'ACCOUNT_DELETED';

/** Before the account's sessions end. */
export function noteLeftDevices({ store }: ServerContext, userId: number): void {
  for (const table of ['sessions', 'trusted_devices'])
    store.prepare(`INSERT OR IGNORE INTO left_devices SELECT token_hash FROM ${table} WHERE user_id = ?`).run(userId);
}

export function isLeftDevice({ store }: ServerContext, request: FastifyRequest): boolean {
  const find = store.prepare('SELECT 1 FROM left_devices WHERE token_hash = ?');
  return (['lumeto_auth', 'lumeto_trust_token'] as const).some((name) => find.get(tokenHash(readCookie(request, name))) !== undefined);
}
