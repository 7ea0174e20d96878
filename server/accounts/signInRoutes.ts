import type { FastifyReply, FastifyRequest } from 'fastify';
import type { SignedIn } from '#domain/session';
import type { ServerContext } from '#server/core/context';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { repeat } from '#server/core/repeat';
import type { Routes } from '#server/core/routes';
import { forgetAttempts, limitClient, mayTry } from './attempts';
import { hasLiveCode, tryToSendCode, type CodeNotice } from './codes';
import { expireCookie } from './cookies';
import { hashPassword, isEmail, isPassword, isStrongPassword, isUsername } from './credentials';
import { isLeaving } from './deletion';
import { ACCOUNT_DELETED, isLeftDevice } from './leftDevices';
import { loginPayload } from './loginPayload';
import { endSessionOf, startSession } from './sessions';
import { endTrustOf, forgetDevice, forgetTrust, prolongTrust, trustDevice, trustedUserOf } from './trustedDevices';
import { addUser, findUser, keyOf, type User } from './users';

const SIGN_OUT_RETRY_MS = 2000;

export function signInRoutes(routes: Routes, context: ServerContext): void {
  routes.open('POST /auth', async ({ body }, request, reply) => {
    const device = textOf(body.hwid);
    if (!('password' in body)) {
      const user = trustedUser(context, body, request);
      if (!user) {
        forgetTrust(context, request, reply);
        throw new Refusal('Access denied', isLeftDevice(context, request) ? { code: ACCOUNT_DELETED } : {});
      }
      await requireVerifiedAddress(context, user);
      prolongTrust(context, user.id, request, reply);
      return enter(context, user, request, reply);
    }

    const user = await passwordUser(context, textOf(body.email), textOf(body.password), request.ip);
    await requireVerifiedAddress(context, user);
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
    limitClient(context, request);
    const passwordHash = await hashPassword(password, context.passwordWork);
    const earlier = await sameSignUp(context, { username, email, password });
    if (earlier) return admit(context, earlier, request, reply);

    if (findUser(context, { email })) throw new Refusal('That email address is already in use.', { code: 3 });
    const namesake = findUser(context, { username });
    if (namesake && !wasNeverUsed(namesake)) throw new Refusal('That username is already in use.', { code: 4 });
    // Somebody mistyped their address, and could never prove it.
    if (namesake) context.store.prepare('DELETE FROM users WHERE id = ?').run(namesake.id);
    const user = addUser(context, { username, email, passwordHash, emailVerified: !context.verifiesEmail });
    return admit(context, user, request, reply);
  });

  const unwritten = new Set<() => void>();
  const write = (signOut: () => void) => {
    signOut();
    unwritten.delete(signOut);
  };
  // A client that is killed at once may still have its cookies: what couldn't be written is tried until it is.
  repeat(routes.server, SIGN_OUT_RETRY_MS, () => unwritten.forEach(write));

  // Whatever happens, the client keeps nothing that could sign it in again.
  routes.open('POST /delete/logout', ({ body }, request, reply) => {
    for (const name of ['lumeto_auth', 'lumeto_trust_token', 'lumeto_trust_user'] as const) expireCookie(reply, name);
    const signOut = context.store.transaction(() => {
      const userId = endSessionOf(context, request);
      if (userId !== null) forgetDevice(context, userId, textOf(body.hwid));
      endTrustOf(context, request);
    });
    unwritten.add(signOut);
    try {
      write(signOut);
    } catch (error) {
      console.error('A session has lost its cookies, but could not be ended yet; it is tried again:', error);
    }
    return {};
  });
}

/** The answer to a sign-up may be lost, and whoever tries again means the same account. */
async function sameSignUp(context: ServerContext, given: { username: string; email: string; password: string }): Promise<User | null> {
  const user = findUser(context, given);
  if (!user || keyOf(user.username) !== keyOf(given.username) || isLeaving(context, user.id)) return null;
  if (!mayTry(context, 'sign-in', keyOf(given.email))) return null;
  return (await isPassword(given.password, user.passwordHash, context.passwordWork)) ? user : null;
}

function wasNeverUsed({ emailVerified, lastLoginAt }: User): boolean {
  return !emailVerified && lastLoginAt === null;
}

async function admit(context: ServerContext, user: User, request: FastifyRequest, reply: FastifyReply) {
  // Whoever signs up takes the place of somebody that this device may still be trusted with, though their account has gone.
  forgetTrust(context, request, reply);
  if (user.emailVerified) return enter(context, user, request, reply);
  return { requiresEmailVerification: true as const, email: user.email, ...(await sendMissingCode(context, user)) };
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

async function requireVerifiedAddress(context: ServerContext, user: User): Promise<void> {
  if (user.emailVerified) return;
  const message = 'Verify your email address before signing in with the 5-digit code from your email.';
  const notice = { message, ...(await sendMissingCode(context, user)) };
  throw new Refusal(notice.message, { ...notice, code: 'EMAIL_NOT_VERIFIED', requiresEmailVerification: true, email: user.email });
}

async function sendMissingCode(context: ServerContext, user: User): Promise<CodeNotice> {
  return hasLiveCode(context, user.id, 'verify-email') ? {} : tryToSendCode(context, 'verify-email', user.email, user.id);
}
