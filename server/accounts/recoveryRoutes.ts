import type { ServerContext } from '#server/core/context';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import type { Routes } from '#server/core/routes';
import { forgetAttempts } from './attempts';
import { isCode, requestCode, TOO_MANY_CODES, useCode, WRONG_CODE, type CodePurpose } from './codes';
import { hashPassword, isEmail, isStrongPassword } from './credentials';
import { endSessions } from './sessions';
import { forgetDevices } from './trustedDevices';
import { findUser, keyOf, type User } from './users';

/** Codes by mail: proof of an address and a forgotten password. Replies never tell whether an address has an account. */
export function recoveryRoutes(routes: Routes, context: ServerContext): void {
  routes.open('POST /verify-email', ({ body }) => {
    const { email, user } = accountOf(context, body);
    if (!user || !useCode(context, user.id, 'verify-email', email, textOf(body.code))) throw new Refusal(WRONG_CODE);
    context.store.prepare('UPDATE users SET email_verified = 1 WHERE id = ?').run(user.id);
    return { email: user.email, emailVerified: true };
  });

  routes.open('POST /verify-email/resend', ({ body }) => {
    const { email, user } = accountOf(context, body);
    if (user?.emailVerified) return { email, emailVerified: true };
    sendTo(context, email, user, 'verify-email');
    return { email };
  });

  routes.open('POST /forgot-password', ({ body }) => {
    const { email, user } = accountOf(context, body);
    sendTo(context, email, user, 'reset-password');
    return { email };
  });

  routes.open('POST /forgot-password/verify', ({ body }) => {
    const { email, user } = accountOf(context, body);
    if (!user || !isCode(context, user.id, 'reset-password', email, textOf(body.code))) throw new Refusal(WRONG_CODE);
    return { email };
  });

  routes.open('POST /reset-password', async ({ body }) => {
    const { email, user } = accountOf(context, body);
    const password = textOf(body.password);
    if (!isStrongPassword(password)) throw new Refusal('Use 8+ characters with an uppercase letter and a number.');
    if (!user || !useCode(context, user.id, 'reset-password', email, textOf(body.code))) throw new Refusal(WRONG_CODE);
    const passwordHash = await hashPassword(password, context.passwordWork);
    context.store.prepare('UPDATE users SET password_hash = ?, email_verified = 1 WHERE id = ?').run(passwordHash, user.id);
    endSessions(context, user.id);
    forgetDevices(context, user.id);
    forgetAttempts(context, 'sign-in', keyOf(email));
    return {};
  });
}

function accountOf(context: ServerContext, body: Record<string, unknown>): { email: string; user: User | null } {
  const email = textOf(body.email).trim();
  if (!isEmail(email)) throw new Refusal('Enter a valid email address.');
  return { email, user: findUser(context, { email }) };
}

function sendTo(context: ServerContext, email: string, user: User | null, purpose: CodePurpose): void {
  if (!requestCode(context, purpose, email, user?.id ?? null)) throw new Refusal(TOO_MANY_CODES);
}
