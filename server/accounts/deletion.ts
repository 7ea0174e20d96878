import type { ServerContext } from '#server/core/context';
import { eraseDeleted, type Migration } from '#server/core/database';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { repeat } from '#server/core/repeat';
import type { Routes } from '#server/core/routes';
import { randomToken, tokenHash } from '#server/core/secrets';
import { forgetUsage } from '#server/usage/usageEvents';
import { expireCookie } from './cookies';
import { noteLeftDevices } from './leftDevices';
import { requirePassword } from './profileRoutes';
import { endSessions } from './sessions';
import { forgetDevices } from './trustedDevices';
import { findUser, type User } from './users';

const RETRY_MS = 60_000;

export const deletionMigrations: Migration[] = [
  {
    name: 'accounts-2-deletions',
    // The receipt outlives the user, whose id is all that is left of them.
    sql: `CREATE TABLE account_deletions (
            user_id INTEGER PRIMARY KEY,
            receipt_hash TEXT NOT NULL UNIQUE,
            is_finished INTEGER NOT NULL DEFAULT 0
          ) STRICT;`,
  },
];

/** Deleting an account starts at once and can't be called back; it ends when banks and brokerages have let go. */
export function deletionRoutes(routes: Routes, context: ServerContext): void {
  const { store } = context;

  routes.task('POST /account/delete', async ({ user: session, body }, _request, reply) => {
    if (textOf(body.confirmation).trim() !== 'DELETE') throw new Refusal('Type DELETE to confirm deletion.');
    await requirePassword(context, findUser(context, session) as User, textOf(body.currentPassword), 'The password is not correct.');
    const receipt = randomToken();
    store.prepare('INSERT OR REPLACE INTO account_deletions (user_id, receipt_hash) VALUES (?, ?)').run(session.id, tokenHash(receipt));
    noteLeftDevices(context, session.id);
    endSessions(context, session.id);
    forgetDevices(context, session.id);
    for (const name of ['lumeto_auth', 'lumeto_trust_token', 'lumeto_trust_user'] as const) expireCookie(reply, name);
    if (await finish(context, session.id)) return { message: 'Account deleted.' };
    return {
      accountDeletionPending: true,
      deletionReceiptToken: receipt,
      message: 'Your account is being deleted. A bank or brokerage has yet to confirm that access has ended.',
    };
  });

  // Whoever asks has no session any more.
  routes.open('POST /account/deletion-status', ({ body }) => {
    const deletion = store
      .prepare('SELECT is_finished FROM account_deletions WHERE receipt_hash = ?')
      .pluck()
      .get(tokenHash(textOf(body.deletionReceiptToken)));
    if (deletion === undefined) throw new Refusal('This deletion is not known.');
    return { message: deletion ? 'Your account has been deleted.' : 'Your account is still being deleted. This continues automatically.' };
  });

  repeat(routes.server, RETRY_MS, async () => {
    const open = store.prepare('SELECT user_id FROM account_deletions WHERE is_finished = 0').pluck().all() as number[];
    for (const userId of open) await finish(context, userId);
  });
}

/** An account on its way out lets nobody in. */
export function isLeaving({ store }: ServerContext, userId: number): boolean {
  return store.prepare('SELECT 1 FROM account_deletions WHERE user_id = ?').get(userId) !== undefined;
}

async function finish(context: ServerContext, userId: number): Promise<boolean> {
  try {
    for (const letGo of context.farewells) await letGo(userId);
    const user = findUser(context, { id: userId });
    if (user) await context.mail.forget?.(user.email);
  } catch (error) {
    console.error('An account could not be deleted yet; it is tried again:', error);
    return false;
  }
  const { store } = context;
  store.transaction(() => {
    forgetUsage(context, userId);
    // What counts the attempts of an address names it.
    store
      .prepare(
        `DELETE FROM attempts WHERE key = 'password:' || @id
           OR EXISTS (SELECT 1 FROM users WHERE id = @id AND substr(key, -length(email_key) - 1) = ':' || email_key)`,
      )
      .run({ id: userId });
    store.prepare('DELETE FROM users WHERE id = ?').run(userId);
    for (const table of ['resource_versions', 'user_days']) store.prepare(`DELETE FROM ${table} WHERE user_id = ?`).run(userId);
    store.prepare('UPDATE account_deletions SET is_finished = 1 WHERE user_id = ?').run(userId);
  })();
  try {
    eraseDeleted(store);
  } catch (error) {
    console.error('What was deleted could not be overwritten on the disk:', error);
  }
  return true;
}
