import { randomInt } from 'node:crypto';
import type { ServerContext } from '#server/core/context';
import type { Mail } from '#server/core/mail';
import { Refusal } from '#server/core/refusal';
import { isSameText, keyedHash } from '#server/core/secrets';
import { HOUR, MINUTE, secondsNow } from '#server/core/time';
import { forgetLastAttempt, secondsToWait } from './attempts';
import { keyOf } from './users';

export type CodePurpose = 'verify-email' | 'reset-password' | 'change-email';

const CODE_SECONDS = 15 * MINUTE;
/** There are only 100,000 codes. */
const TRIES = 5;

/** A mail server may answer and refuse each mail all the same: addresses without an account have to fail then, too. */
const REFUSED_SECONDS = 10 * MINUTE;
const refusedUntil = new WeakMap<Mail, number>();

const MESSAGES: Record<CodePurpose, { subject: string; line: string }> = {
  'verify-email': { subject: 'Your Lumeto verification code', line: 'Enter this code in Lumeto to verify your email address:' },
  'reset-password': { subject: 'Your Lumeto password reset code', line: 'Enter this code in Lumeto to choose a new password:' },
  'change-email': {
    subject: 'Confirm your new Lumeto email address',
    line: 'Enter this code in Lumeto to confirm this address for your account:',
  },
};

export const WRONG_CODE = 'That code is not correct or has expired. Request a new one if it keeps failing.';

/** What a reply says about the code it asked for: nothing, as a rule. */
export interface CodeNotice {
  message?: string;
  isCodeMailed?: false;
}

/**
 * Sends a new code, and an earlier one for the same purpose stops working.
 * Nobody gets one for an address without an account, which has to look the same
 * from outside. Refuses when too many were asked for, and when the mail fails.
 */
export async function requestCode(context: ServerContext, purpose: CodePurpose, email: string, userId: number | null): Promise<CodeNotice> {
  const { mail, store } = context;
  const who = `${purpose}:${keyOf(email)}`;
  const wait = secondsToWait(context, 'code', who);
  if (wait > 0) {
    const last = mail.folder ? `The last code is in the newest file in ${mail.folder}` : 'A code was sent a short while ago';
    throw new Refusal(`${last}. You can ask for another in ${inWords(wait)}.`, {
      code: 'CODE_SENT',
      ...(mail.folder ? { isCodeMailed: false } : {}),
    });
  }
  const code = String(randomInt(100_000)).padStart(5, '0');
  try {
    if (userId === null) {
      await mail.check?.();
      if (secondsNow(context) < (refusedUntil.get(mail) ?? 0)) throw new Error('the last mail was refused');
    } else {
      await mail.send({ to: email, ...messageWith(purpose, code) });
      refusedUntil.delete(mail);
    }
  } catch (error) {
    if (userId !== null) refusedUntil.set(mail, secondsNow(context) + REFUSED_SECONDS);
    forgetLastAttempt(context, 'code', who);
    console.error('A code could not be sent:', error instanceof Error ? error.message : 'unknown reason');
    throw new Refusal('The code could not be sent. Please try again in a few minutes.');
  }
  // Only now, so that a mail that fails leaves the code before it good.
  if (userId !== null)
    store
      .prepare(
        `INSERT OR REPLACE INTO codes (user_id, purpose, email_key, code_hash, tries_left, expires_at)
         SELECT id, ?, ?, ?, ?, ? FROM users WHERE id = ?`,
      )
      .run(purpose, keyOf(email), hashOf(context, userId, purpose, email, code), TRIES, secondsNow(context) + CODE_SECONDS, userId);
  return mail.folder
    ? { message: `No mail server is set up yet: the code is in the newest file in ${mail.folder}`, isCodeMailed: false }
    : {};
}

/** For replies that have more to say than what became of the code. */
export async function tryToSendCode(...request: Parameters<typeof requestCode>): Promise<CodeNotice> {
  return requestCode(...request).catch((refusal: unknown) => {
    if (refusal instanceof Refusal) return { message: refusal.message, isCodeMailed: false };
    throw refusal;
  });
}

function messageWith(purpose: CodePurpose, code: string): { subject: string; text: string } {
  const { subject, line } = MESSAGES[purpose];
  return { subject, text: `${line}\n\n${code}\n\nIt works for 15 minutes. If you did not ask for it, you can ignore this message.` };
}

function inWords(seconds: number): string {
  const [count, unit] =
    seconds <= 90 ? [seconds, 'second'] : seconds <= 90 * MINUTE ? [seconds / MINUTE, 'minute'] : [seconds / HOUR, 'hour'];
  const whole = Math.ceil(Number(count));
  return `${whole} ${unit}${whole === 1 ? '' : 's'}`;
}

export function hasLiveCode(context: ServerContext, userId: number, purpose: CodePurpose): boolean {
  const live = context.store.prepare('SELECT 1 FROM codes WHERE user_id = ? AND purpose = ? AND tries_left > 0 AND expires_at > ?');
  return live.get(userId, purpose, secondsNow(context)) !== undefined;
}

/** A wrong code costs one of its tries; a right one stays good until it is used up. */
export function isCode(context: ServerContext, userId: number, purpose: CodePurpose, email: string, code: string): boolean {
  return fits(context, userId, purpose, email, code, false);
}

/** Tells whoever sends a request again, its answer lost, from whoever guesses. It opens nothing by itself. */
export function isUsedCode(context: ServerContext, userId: number, purpose: CodePurpose, email: string, code: string): boolean {
  return fits(context, userId, purpose, email, code, true);
}

function fits(context: ServerContext, userId: number, purpose: CodePurpose, email: string, code: string, isUsed: boolean): boolean {
  const row = context.store
    .prepare(
      `SELECT code_hash FROM codes
       WHERE user_id = ? AND purpose = ? AND email_key = ? AND is_used = ? AND tries_left > 0 AND expires_at > ?`,
    )
    .get(userId, purpose, keyOf(email), Number(isUsed), secondsNow(context)) as { code_hash: string } | undefined;
  if (!row) return false;
  if (isSameText(row.code_hash, hashOf(context, userId, purpose, email, code))) return true;
  context.store.prepare('UPDATE codes SET tries_left = tries_left - 1 WHERE user_id = ? AND purpose = ?').run(userId, purpose);
  return false;
}

export function useCode(context: ServerContext, userId: number, purpose: CodePurpose, email: string, code: string): boolean {
  if (!isCode(context, userId, purpose, email, code)) return false;
  context.store.prepare('UPDATE codes SET is_used = 1 WHERE user_id = ? AND purpose = ?').run(userId, purpose);
  return true;
}

function hashOf(context: ServerContext, userId: number, purpose: CodePurpose, email: string, code: string): string {
  return keyedHash(context.secret, 'code', userId, purpose, keyOf(email), code);
}
