import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { emailRegex, passwordRegex, usernameRegex } from '#domain/credentials';

const MAX_PASSWORD_BYTES = 4096;
const MAX_EMAIL_CHARACTERS = 254;

export function isEmail(text: string): boolean {
  return text.length <= MAX_EMAIL_CHARACTERS && emailRegex.test(text);
}

export function isUsername(text: string): boolean {
  return usernameRegex.test(text);
}

export function isStrongPassword(text: string): boolean {
  return passwordRegex.test(text) && Buffer.byteLength(text) <= MAX_PASSWORD_BYTES;
}

export async function hashPassword(password: string, work: number): Promise<string> {
  const salt = randomBytes(16);
  const key = await derive(password, salt, work);
  return ['scrypt', work, salt.toString('base64'), key.toString('base64')].join('$');
}

/** Without a hash it takes as long as with one, so that the time tells nobody which addresses have accounts. */
export async function isPassword(password: string, hash: string | undefined, work: number): Promise<boolean> {
  if (Buffer.byteLength(password) > MAX_PASSWORD_BYTES) return false;
  const [, usedWork = work, salt = '', expected = ''] = hash?.split('$') ?? [];
  const key = await derive(password, Buffer.from(salt, 'base64'), Number(usedWork));
  const wanted = Buffer.from(expected, 'base64');
  return wanted.length === key.length && timingSafeEqual(key, wanted);
}

function derive(password: string, salt: Buffer, work: number): Promise<Buffer> {
  const cost = { N: 2 ** work, r: 8, p: 3 };
  return new Promise((resolve, reject) => {
    scrypt(password, salt, 32, { ...cost, maxmem: 256 * cost.N * cost.r }, (error, key) => (error ? reject(error) : resolve(key)));
  });
}
