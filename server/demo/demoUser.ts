import { dayOf, monthIndexOfDay } from '#domain/dates';
import { addTrust, TRUST_SECONDS } from '#server/accounts/trustedDevices';
import { addUser, findUser } from '#server/accounts/users';
import type { ServerContext } from '#server/core/context';
import { noteSeen } from '#server/reports/monthlyReports';
import { settings } from '#settings';
import { linkDemoAccount } from './demoBrokerage';
import { seedDemo } from './seed';

const NAME = 'Demo';

/** A user with two years of data, or with so many ledger rows, and the cookies by which this computer signs in as them. */
export function openDemoUser(context: ServerContext, rows?: number): object[] {
  const known = findUser(context, { username: NAME });
  if (known?.passwordHash) throw new Error(`The name ${NAME} belongs to somebody here. Run the demo with a data folder of its own.`);
  const user = known ?? addDemoUser(context, rows);
  const token = addTrust(context, user.id, null);
  const attributes = { domain: settings.apiHost, path: '/', hostOnly: true, secure: true, httpOnly: true, sameSite: 'none' };
  const expires = Math.floor(Date.now() / 1000) + TRUST_SECONDS;
  return [
    { name: 'lumeto_trust_token', value: token, ...attributes, expires },
    { name: 'lumeto_trust_user', value: String(user.id), ...attributes, expires },
  ];
}

function addDemoUser(context: ServerContext, rows: number | undefined): { id: number } {
  const user = addUser(context, { username: NAME, email: 'demo@example.org', passwordHash: '', emailVerified: true });
  context.store.prepare('UPDATE users SET has_onboarded = 1, has_seen_intro = 1 WHERE id = ?').run(user.id);
  seedDemo(context, user.id, { rows });
  linkDemoAccount(context, user.id);
  // The demo begins with the workspace, not with a report that opens over it.
  noteSeen(context, user.id, monthIndexOfDay(dayOf(context.now())) - 1);
  return user;
}
