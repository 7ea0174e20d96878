import type { FastifyReply, FastifyRequest } from 'fastify';
import type { SignedIn } from '#domain/session';
import type { ServerContext } from '#server/core/context';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import type { Routes } from '#server/core/routes';
import { forgetAttempts, mayTry } from './attempts';
import { hasLiveCode, requestCode } from './codes';
import { expireCookie } from './cookies';
import { hashPassword, isEmail, isPassword, isStrongPassword, isUsername } from './credentials';
import { isLeaving } from './deletion';
import { loginPayload } from './loginPayload';
import { endSessionOf, startSession } from './sessions';
import { endTrustOf, forgetDevice, forgetTrust, prolongTrust, trustDevice, trustedUserOf } from './trustedDevices';
import { addUser, findUser, keyOf, type User } from './users';

export function signInRoutes(routes: Routes, context: ServerContext): void {
  routes.open('POST /auth', async ({ body }, request, reply) => {
    const device = textOf(body.hwid);
    if (!('password' in body)) {
      const user = trustedUser(context, body, request);
      if (!user) {
        forgetTrust(context, request, reply);
        throw new Refusal('Access denied');
      }
      requireVerifiedAddress(context, user);
      prolongTrust(context, user.id, request, reply);
      return enter(context, user, request, reply);
    }

    const user = await passwordUser(context, textOf(body.email), textOf(body.password), request.ip);
    requireVerifiedAddress(context, user);
    if (body.isTrustedDevice === true) trustDevice(context, user.id, device, request, reply);
    else forgetTrust(context, request, reply);
    return enter(context, user, request, reply);
  });

  routes.open('POST /create', async ({ body }, request, reply) => {
    const [username, email, password] = [textOf(body.username).trim(), textOf(body.email).trim(), textOf(body.password)];
    if (!isUsername(username))
      throw new Refusal('Name must be 3-30 characters and can only include letters, numbers, underscores, or hyphens.');
    if (!isEmail(email)) throw new Refusal('Enter a valid email address.', { code: 1 });
    if (!isStrongPassword(password)) throw new Refusal('Use 8+ characters with an uppercase letter and a number.', { code: 2 });
    const passwordHash = await hashPassword(password, context.passwordWork);
    if (findUser(context, { email })) throw new Refusal('That email address is already in use.', { code: 3 });
    if (findUser(context, { username })) throw new Refusal('That username is already in use.', { code: 4 });

    const user = addUser(context, { username, email, passwordHash, emailVerified: !context.verifiesEmail });
    if (!context.verifiesEmail) return enter(context, user, request, reply);
    requestCode(context, 'verify-email', email, user.id);
    return { requiresEmailVerification: true, email };
  });

  // The client forgets its user on any answer, so nothing here may refuse: a trust left behind would sign in again.
  routes.open('POST /delete/logout', ({ body }, request, reply) => {
    const userId = endSessionOf(context, request);
    if (userId !== null) forgetDevice(context, userId, textOf(body.hwid));
    endTrustOf(context, request);
    for (const name of ['lumeto_auth', 'lumeto_trust_token', 'lumeto_trust_user'] as const) expireCookie(reply, name);
    return {};
  });
}

function enter(context: ServerContext, user: User, request: FastifyRequest, reply: FastifyReply): SignedIn {
  const session = startSession(context, user.id, request, reply);
  context.store.prepare('UPDATE users SET last_login_at = ? WHERE id = ?').run(context.now().toISOString(), user.id);
  context.days.note(user.id);
  return { ...loginPayload(context, user, session), firstLogin: user.lastLoginAt === null };
}

async function passwordUser(context: ServerContext, email: string, password: string, client: string): Promise<User> {
  if (!mayTry(context, 'client', client) || !mayTry(context, 'sign-in', keyOf(email)))
    throw new Refusal('Too many sign-in attempts. Please wait a few minutes and try again.');
  const before = findUser(context, { email });
  const isRight = await isPassword(password, before?.passwordHash, context.passwordWork);
  const user = findUser(context, { email });
  if (!isRight || !user || isLeaving(context, user.id) || user.passwordHash !== before?.passwordHash) throw new Refusal('Access denied');
  forgetAttempts(context, 'sign-in', keyOf(email));
  return user;
}

/** The name and id that the client remembers only say whom it expects; the cookie is the proof. */
function trustedUser(context: ServerContext, body: Record<string, unknown>, request: FastifyRequest): User | null {
  const userId = trustedUserOf(context, textOf(body.hwid), request);
  const user = userId === null ? null : findUser(context, { id: userId });
  if (!user) return null;
  const expectsOther =
    (body.userId !== undefined && String(body.userId) !== String(user.id)) ||
    (body.username !== undefined && keyOf(textOf(body.username)) !== keyOf(user.username));
  return expectsOther ? null : user;
}

function requireVerifiedAddress(context: ServerContext, user: User): void {
  if (user.emailVerified) return;
  if (!hasLiveCode(context, user.id, 'verify-email')) requestCode(context, 'verify-email', user.email, user.id);
  throw new Refusal('Verify your email address before signing in with the 5-digit code from your email.', {
    code: 'EMAIL_NOT_VERIFIED',
    requiresEmailVerification: true,
    email: user.email,
  });
}
