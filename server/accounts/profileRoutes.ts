import type { FastifyRequest } from 'fastify';
import { mergeChange } from '#domain/merge';
import type { AccountProfile } from '#domain/session';
import type { ServerContext } from '#server/core/context';
import { recordOf, textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import type { Routes } from '#server/core/routes';
import { MINUTE, secondsNow } from '#server/core/time';
import { forgetAttempts, mayTry } from './attempts';
import { requestCode, useCode, WRONG_CODE } from './codes';
import { hashPassword, isEmail, isPassword, isStrongPassword, isUsername } from './credentials';
import { loginPayload } from './loginPayload';
import { endSessions } from './sessions';
import { forgetDevices } from './trustedDevices';
import { findUser, keyOf, type User } from './users';

/** How long a proven address may wait for the rest of the form to be saved. */
const PROOF_SECONDS = 30 * MINUTE;

/** The client shows this text in a place of its own. */
const EMAIL_IN_USE = 'That email address is already in use.';

export function profileRoutes(routes: Routes, context: ServerContext): void {
  const { store } = context;

  routes.read('GET /account', ({ user: session }) => {
    const user = userOf(context, session.id);
    return { ...loginPayload(context, user, session), ...profile(user) };
  });

  routes.task('POST /account', async ({ user: session, body }, request) => {
    let user = userOf(context, session.id);
    const { username, email } = mergeChange(
      recordOf(body.before),
      { username: textOf(body.username).trim(), email: textOf(body.email).trim() },
      { username: user.username, email: user.email },
    );
    const change = { username, email, newPassword: textOf(body.newPassword) };
    let before: User;
    let passwordHash: string | null;
    do {
      before = user;
      checkChange(context, before, change);
      passwordHash = await newPasswordHash(context, before, change, textOf(body.currentPassword));
      // Hashing takes a while: somebody may have taken name or address meanwhile, or changed the password that was checked.
      user = userOf(context, session.id);
    } while (user.passwordHash !== before.passwordHash);
    checkChange(context, user, change);
    store
      .prepare('UPDATE users SET username = ?, username_key = ?, email = ?, email_key = ?, password_hash = ? WHERE id = ?')
      .run(change.username, keyOf(change.username), change.email, keyOf(change.email), passwordHash ?? user.passwordHash, user.id);
    store.prepare('DELETE FROM proven_addresses WHERE user_id = ?').run(user.id);
    if (passwordHash) endOtherAccess(context, session, request);
    return profile(userOf(context, user.id));
  });

  routes.task('POST /account/email-verification', async ({ user, body }) => {
    const email = freeEmail(context, user.id, body);
    if (!context.verifiesEmail) {
      rememberProof(context, user.id, email);
      return { email, emailVerified: true, requiresEmailVerification: false };
    }
    const notice = await requestCode(context, 'change-email', email, user.id);
    return { email, emailVerified: false, requiresEmailVerification: true, ...notice };
  });

  routes.task('POST /account/email-verification/verify', async ({ user, body }) => {
    const email = freeEmail(context, user.id, body);
    // Once it is proven, the answer may have been lost.
    if (!isProven(context, user.id, email)) {
      if (!useCode(context, user.id, 'change-email', email, textOf(body.code))) throw new Refusal(WRONG_CODE);
      rememberProof(context, user.id, email);
    }
    return { email, emailVerified: true, requiresEmailVerification: false };
  });
}

interface ProfileChange {
  username: string;
  email: string;
  newPassword: string;
}

function checkChange(context: ServerContext, user: User, change: ProfileChange): void {
  if (!isUsername(change.username))
    throw new Refusal('Name must be 3-30 characters and can only use letters, numbers, underscores, or hyphens.');
  if (!isEmail(change.email)) throw new Refusal('Enter a valid email address.');
  if (isOthers(findUser(context, { email: change.email }), user.id)) throw new Refusal(EMAIL_IN_USE);
  if (isOthers(findUser(context, { username: change.username }), user.id)) throw new Refusal('That username is already in use.');
  if (changesEmail(user, change) && !isProven(context, user.id, change.email))
    throw new Refusal('Verify this email address before saving account changes.');
}

/** Checks the present password where the change needs it; null when the password stays. */
async function newPasswordHash(context: ServerContext, user: User, change: ProfileChange, currentPassword: string): Promise<string | null> {
  if (!change.newPassword && !changesEmail(user, change)) return null;
  if (!(await isOwnPassword(context, user, currentPassword))) {
    // Whoever saves a second time, the first answer lost, has the new password in force already.
    if (change.newPassword && (await isOwnPassword(context, user, change.newPassword))) return null;
    throw new Refusal('The current password is not correct.');
  }
  if (!change.newPassword) return null;
  if (!isStrongPassword(change.newPassword))
    throw new Refusal('Password must be at least 8 characters and include one uppercase letter and one number.');
  if (change.newPassword === currentPassword) throw new Refusal('Choose a new password that differs from the old one.');
  return hashPassword(change.newPassword, context.passwordWork);
}

export async function requirePassword(context: ServerContext, user: User, password: string, refusal: string): Promise<void> {
  if (!(await isOwnPassword(context, user, password))) throw new Refusal(refusal);
}

/** Each call counts as a try. */
async function isOwnPassword(context: ServerContext, user: User, password: string): Promise<boolean> {
  if (!mayTry(context, 'password', user.id)) throw new Refusal('Too many attempts. Please wait a few minutes and try again.');
  const isRight = await isPassword(password, user.passwordHash, context.passwordWork);
  if (isRight) forgetAttempts(context, 'password', user.id);
  return isRight;
}

function endOtherAccess(context: ServerContext, session: { id: number; sessionId: number }, request: FastifyRequest): void {
  endSessions(context, session.id, session.sessionId);
  forgetDevices(context, session.id, request);
}

function freeEmail(context: ServerContext, userId: number, body: { email: unknown }): string {
  const email = textOf(body.email).trim().toLowerCase();
  if (!isEmail(email)) throw new Refusal('Enter a valid email address.');
  if (isOthers(findUser(context, { email }), userId)) throw new Refusal(EMAIL_IN_USE);
  return email;
}

function rememberProof(context: ServerContext, userId: number, email: string): void {
  context.store
    .prepare('INSERT OR REPLACE INTO proven_addresses (user_id, email_key, expires_at) VALUES (?, ?, ?)')
    .run(userId, keyOf(email), secondsNow(context) + PROOF_SECONDS);
}

function isProven(context: ServerContext, userId: number, email: string): boolean {
  return (
    context.store
      .prepare('SELECT 1 FROM proven_addresses WHERE user_id = ? AND email_key = ? AND expires_at > ?')
      .get(userId, keyOf(email), secondsNow(context)) !== undefined
  );
}

function changesEmail(user: User, change: ProfileChange): boolean {
  return keyOf(change.email) !== keyOf(user.email);
}

function isOthers(found: User | null, userId: number): boolean {
  return found !== null && found.id !== userId;
}

function userOf(context: ServerContext, id: number): User {
  const user = findUser(context, { id });
  if (!user) throw new Refusal('Unauthorized', { status: 401 });
  return user;
}

function profile(user: User): AccountProfile {
  return { username: user.username, email: user.email, userId: user.id, createdAt: user.createdAt, lastLogin: user.lastLoginAt };
}
