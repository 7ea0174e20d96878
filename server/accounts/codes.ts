import { randomInt } from 'node:crypto';
import type { ServerContext } from '#server/core/context';
import { post } from '#server/core/mail';
import { isSameText, keyedHash } from '#server/core/secrets';
import { MINUTE, secondsNow } from '#server/core/time';
import { mayTry } from './attempts';
import { keyOf } from './users';

export type CodePurpose = 'verify-email' | 'reset-password' | 'change-email';

const CODE_SECONDS = 15 * MINUTE;
/** There are only 100,000 codes. */
const TRIES = 5;

const MESSAGES: Record<CodePurpose, { subject: string; line: string }> = {
  'verify-email': { subject: 'Your Lumeto verification code', line: 'Enter this code in Lumeto to verify your email address:' },
  'reset-password': { subject: 'Your Lumeto password reset code', line: 'Enter this code in Lumeto to choose a new password:' },
  'change-email': {
    subject: 'Confirm your new Lumeto email address',
    line: 'Enter this code in Lumeto to confirm this address for your account:',
  },
};

export const WRONG_CODE = 'That code is not correct or has expired. Request a new one if it keeps failing.';
export const TOO_MANY_CODES = 'A code was sent a short while ago. Please wait before requesting another.';

/**
 * Sends a new code, and an earlier one for the same purpose stops working.
 * Answers false when too many were asked for. Nobody gets one for an address
 * without an account, which has to look the same from outside.
 */
export function requestCode(context: ServerContext, purpose: CodePurpose, email: string, userId: number | null): boolean {
  if (!mayTry(context, 'code', `${purpose}:${keyOf(email)}`)) return false;
  if (userId === null) return true;
  const code = String(randomInt(100_000)).padStart(5, '0');
  context.store
    .prepare(
      `INSERT OR REPLACE INTO codes (user_id, purpose, email_key, code_hash, tries_left, expires_at)
       VALUES (?, ?, ?, ?, ?, ?)`,
    )
    .run(userId, purpose, keyOf(email), hashOf(context, userId, purpose, email, code), TRIES, secondsNow(context) + CODE_SECONDS);
  const { subject, line } = MESSAGES[purpose];
  post(context.mail, {
    to: email,
    subject,
    text: `${line}\n\n${code}\n\nIt works for 15 minutes. If you did not ask for it, you can ignore this message.`,
  });
  return true;
}

export function hasLiveCode(context: ServerContext, userId: number, purpose: CodePurpose): boolean {
  const live = context.store.prepare('SELECT 1 FROM codes WHERE user_id = ? AND purpose = ? AND tries_left > 0 AND expires_at > ?');
  return live.get(userId, purpose, secondsNow(context)) !== undefined;
}

/** A wrong code costs one of its tries; a right one stays good until it is used up. */
export function isCode(context: ServerContext, userId: number, purpose: CodePurpose, email: string, code: string): boolean {
  const row = context.store
    .prepare(
      `SELECT code_hash FROM codes
       WHERE user_id = ? AND purpose = ? AND email_key = ? AND tries_left > 0 AND expires_at > ?`,
    )
    .get(userId, purpose, keyOf(email), secondsNow(context)) as { code_hash: string } | undefined;
  if (!row) return false;
  if (isSameText(row.code_hash, hashOf(context, userId, purpose, email, code))) return true;
  context.store.prepare('UPDATE codes SET tries_left = tries_left - 1 WHERE user_id = ? AND purpose = ?').run(userId, purpose);
  return false;
}

export function useCode(context: ServerContext, userId: number, purpose: CodePurpose, email: string, code: string): boolean {
  if (!isCode(context, userId, purpose, email, code)) return false;
  context.store.prepare('DELETE FROM codes WHERE user_id = ? AND purpose = ?').run(userId, purpose);
  return true;
}

function hashOf(context: ServerContext, userId: number, purpose: CodePurpose, email: string, code: string): string {
  return keyedHash(context.secret, 'code', userId, purpose, keyOf(email), code);
}
