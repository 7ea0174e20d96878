import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';

const MAX_PASSWORD_BYTES = 4096;
const MAX_EMAIL_CHARACTERS = 254;

/** About a tenth of a second and 32 MB a guess. */
const COST = { N: 2 ** 15, r: 8, p: 3 };
const MAX_MEMORY = 256 * COST.N * COST.r;

export function isEmail(text: string): boolean {
  return text.length <= MAX_EMAIL_CHARACTERS && /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);
}

export function isUsername(text: string): boolean {
  return /^[A-Za-z0-9_-]{3,30}$/.test(text);
}

export function isStrongPassword(text: string): boolean {
  return text.length >= 8 && /[A-Z]/.test(text) && /[0-9]/.test(text) && Buffer.byteLength(text) <= MAX_PASSWORD_BYTES;
}

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const key = await derive(password, salt, COST);
  return ['scrypt', COST.N, COST.r, COST.p, salt.toString('base64'), key.toString('base64')].join('$');
}

/** Without a hash it takes as long as with one, so that the time tells nobody which addresses have accounts. */
export async function isPassword(password: string, hash: string | undefined): Promise<boolean> {
  if (Buffer.byteLength(password) > MAX_PASSWORD_BYTES) return false;
  const [, N, r, p, salt = '', expected = ''] = (hash ?? '').split('$');
  const cost = hash ? { N: Number(N), r: Number(r), p: Number(p) } : COST;
  const key = await derive(password, Buffer.from(salt, 'base64'), cost);
  return hash !== undefined && timingSafeEqual(key, Buffer.from(expected, 'base64'));
}

function derive(password: string, salt: Buffer, cost: { N: number; r: number; p: number }): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    scrypt(password, salt, 32, { ...cost, maxmem: MAX_MEMORY }, (error, key) => (error ? reject(error) : resolve(key)));
  });
}
