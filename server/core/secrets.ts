import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';

const SECRET_BYTES = 32;

/** The server's own key, readable by its user only. With a new one in the place of a damaged one everybody signs in anew. */
export function openSecret(file: string): Buffer {
  const known = existsSync(file) ? Buffer.from(readFileSync(file, 'utf8').trim(), 'hex') : null;
  if (known?.length === SECRET_BYTES) return known;
  const created = randomBytes(SECRET_BYTES);
  // Written beside and renamed, so that a full disk or a crash leaves no half a key.
  writeFileSync(`${file}.new`, created.toString('hex'), { mode: 0o600, flush: true });
  renameSync(`${file}.new`, file);
  return created;
}

/** A hash that can't be guessed back without the key, however short the value is. */
export function keyedHash(secret: Buffer, ...parts: (string | number)[]): string {
  return createHmac('sha256', secret).update(JSON.stringify(parts)).digest('hex');
}

export function randomToken(): string {
  return randomBytes(32).toString('base64url');
}

/** Enough for random tokens: there is nothing to guess. */
export function tokenHash(token: string): string {
  return createHash('sha256').update(token).digest('hex');
}

export function isSameText(one: string, other: string): boolean {
  return timingSafeEqual(createHash('sha256').update(one).digest(), createHash('sha256').update(other).digest());
}
