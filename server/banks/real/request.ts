import { BankReadError } from '../aggregator';

/** Somebody waits for these answers. */
const PATIENCE_MS = 10_000;
/** Here the service asks the bank first. */
const BANK_PATIENCE_MS = 60_000;

/** After several failures in a row a service may shut an account out, until its owner renews access. */
export const REST_MS = 3 * 3_600_000;

export interface Answer<Body> {
  status: number;
  headers: Headers;
  body: Body;
}

interface Question {
  method: string;
  body: object | undefined;
  token?: string | undefined;
  asksBank?: boolean;
  now: Date;
}

/** Asks an aggregator. No message tells what with. */
export async function ask<Body>(service: string, url: string, { method, body, token, asksBank, now }: Question): Promise<Answer<Body>> {
  try {
    const reply = await fetch(url, {
      method,
      headers: {
        accept: 'application/json',
        ...(body ? { 'content-type': 'application/json' } : {}),
        ...(token ? { authorization: `Bearer ${token}` } : {}),
      },
      body: body ? JSON.stringify(body) : null,
      signal: AbortSignal.timeout(asksBank ? BANK_PATIENCE_MS : PATIENCE_MS),
    });
    const told = (await reply.json().catch(() => null)) as Body | null;
    if (reply.ok && !told && method !== 'DELETE') throw unreadable(service);
    return { status: reply.status, headers: reply.headers, body: told ?? ({} as Body) };
  } catch (error) {
    if (error instanceof BankReadError) throw error;
    if (asksBank && (error as Error).name === 'TimeoutError')
      throw new BankReadError('unavailable', 'The bank doesn’t answer at present.', new Date(now.getTime() + REST_MS));
    throw new BankReadError('unasked', `${service} can’t be reached. Is this computer online?`);
  }
}

export function refusedKeys(service: string): BankReadError {
  return new BankReadError('unasked', `${service} doesn’t accept the keys for banks: check them, and start Lumeto again.`);
}

/** A service's own words, for what Lumeto has none for. It calls banks by the law's name for them. */
export function quote(service: string, words: string): string {
  return `${service} says: “${words.replaceAll('ASPSP', 'the bank').replace(/\.$/, '')}”.`;
}

export function limited(retryAt: Date): BankReadError {
  return new BankReadError('limited', 'The bank has answered as often as it does in a day.', retryAt);
}

/** What came in the place of a list says nothing: an account must not look empty then. */
export function listIn<Item>(service: string, told: readonly Item[] | null | undefined): readonly Item[] {
  if (Array.isArray(told)) return told;
  throw unreadable(service);
}

function unreadable(service: string): BankReadError {
  return new BankReadError('unavailable', `${service} has given an answer that Lumeto can’t read.`);
}

/** What the service no longer knows is no failure where it is to end, or may have ended. */
export function unlessEnded(error: unknown): null {
  if (error instanceof BankReadError && error.reason === 'ended') return null;
  throw error;
}
