import type { FastifyRequest } from 'fastify';
import type { ServerContext } from '#server/core/context';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import type { Routes } from '#server/core/routes';
import { forgetAttempts, limitClient, mayTry } from './attempts';
import { isCode, isUsedCode, requestCode, useCode, WRONG_CODE, type CodeNotice, type CodePurpose } from './codes';
import { hashPassword, isEmail, isPassword, isStrongPassword } from './credentials';
import { endSessions } from './sessions';
import { forgetDevices } from './trustedDevices';
import { findUser, keyOf, type User } from './users';

/** Codes by mail: proof of an address and a forgotten password. Replies never tell whether an address has an account. */
export function recoveryRoutes(routes: Routes, context: ServerContext): void {
  routes.open('POST /verify-email', ({ body }) => {
    const { email, user } = accountOf(context, body);
    // It proves the same as often as it is sent: the answer may have been lost.
    if (!user || !isCode(context, user.id, 'verify-email', email, textOf(body.code))) throw new Refusal(WRONG_CODE);
    context.store.prepare('UPDATE users SET email_verified = 1 WHERE id = ?').run(user.id);
    return { email: user.email, emailVerified: true };
  });

  routes.open('POST /verify-email/resend', async ({ body }, request) => {
    const { email, user } = accountOf(context, body);
    if (user?.emailVerified) return { email, emailVerified: true };
    return { email, ...(await sendTo(context, request, email, user, 'verify-email')) };
  });

  routes.open('POST /forgot-password', async ({ body }, request) => {
    const { email, user } = accountOf(context, body);
    return { email, ...(await sendTo(context, request, email, user, 'reset-password')) };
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
    const code = textOf(body.code);
    const passwordHash =
      user && isCode(context, user.id, 'reset-password', email, code) ? await hashPassword(password, context.passwordWork) : null;
    // Hashing takes a while: the same request may have come a second time, and have been faster.
    if (!user || !passwordHash || !useCode(context, user.id, 'reset-password', email, code)) {
      if (user && (await wasResetWith(context, user.id, email, code, password))) return {};
      throw new Refusal(WRONG_CODE);
    }
    context.store.prepare('UPDATE users SET password_hash = ?, email_verified = 1 WHERE id = ?').run(passwordHash, user.id);
    endSessions(context, user.id);
    forgetDevices(context, user.id);
    forgetAttempts(context, 'sign-in', keyOf(email));
    return {};
  });
}

/** The answer to a reset may be lost, and whoever tries again knows both the code and the password that it has set. */
async function wasResetWith(context: ServerContext, userId: number, email: string, code: string, password: string): Promise<boolean> {
  if (!isUsedCode(context, userId, 'reset-password', email, code) || !mayTry(context, 'sign-in', keyOf(email))) return false;
  return isPassword(password, findUser(context, { id: userId })?.passwordHash, context.passwordWork);
}

function accountOf(context: ServerContext, body: Record<string, unknown>): { email: string; user: User | null } {
  const email = textOf(body.email).trim();
  if (!isEmail(email)) throw new Refusal('Enter a valid email address.');
  return { email, user: findUser(context, { email }) };
}

/** To the address that the account has: what was typed may only look like it. */
function sendTo(
  context: ServerContext,
  request: FastifyRequest,
  email: string,
  user: User | null,
  purpose: CodePurpose,
): Promise<CodeNotice> {
  limitClient(context, request);
  return requestCode(context, purpose, user?.email ?? email, user?.id ?? null);
}
