import { sign } from 'node:crypto';
import { DAY_MS, HOUR, MINUTE } from '#server/core/time';
import { BankReadError } from '../aggregator';
import type { BankKeys } from '../keys';
import { ask, limited, quote, refusedKeys, REST_MS, type Answer } from './request';

export const NAME = 'Enable Banking';
const ADDRESS = 'https://api.enablebanking.com';

const KEYS_REFUSED = ['UNAUTHORIZED_ACCESS', 'AUTHORIZATION_NOT_PROVIDED'];
const ENDED = ['EXPIRED_SESSION', 'REVOKED_SESSION', 'CLOSED_SESSION', 'SESSION_DOES_NOT_EXIST'];

/** What is wrong. */
interface Body {
  error?: string;
  message?: string;
  detail?: unknown;
}

export class EnableBankingError extends BankReadError {
  constructor(
    reason: BankReadError['reason'],
    message: string,
    retryAt: Date | null,
    /** Its own word for it. */
    readonly code: string,
    readonly detail: string,
  ) {
    super(reason, message, retryAt);
  }
}

/** Speaks with Enable Banking, and says in Lumeto's terms what went wrong. The key never leaves it. */
export class EnableBankingService {
  constructor(
    private readonly keys: BankKeys,
    private readonly now: () => Date,
  ) {}

  async ask<Reply>(path: string, body?: object, method = body ? 'POST' : 'GET'): Promise<Reply> {
    const asksBank = path.startsWith('accounts/') || path === 'sessions';
    const answer = await ask<Body>(NAME, `${ADDRESS}/${path}`, { method, body, token: this.signToken(), asksBank, now: this.now() });
    if (answer.status >= 300) throw this.explain(answer);
    return answer.body as Reply;
  }

  private signToken(): string {
    const { id, key } = this.keys;
    // This computer's clock may be ahead.
    const issued = Math.floor(this.now().getTime() / 1000) - MINUTE;
    const claims = { iss: 'enablebanking.com', aud: 'api.enablebanking.com', iat: issued, exp: issued + HOUR };
    const text = [{ typ: 'JWT', alg: 'RS256', kid: id }, claims]
      .map((part) => Buffer.from(JSON.stringify(part)).toString('base64url'))
      .join('.');
    try {
      return `${text}.${sign('RSA-SHA256', Buffer.from(text), key).toString('base64url')}`;
    } catch {
      // Half a key, for one.
      throw refusedKeys(NAME);
    }
  }

  private explain({ status, body }: Answer<Body>): BankReadError {
    const { error = '', message, detail } = body;
    if (KEYS_REFUSED.includes(error) || (status === 401 && !error)) return refusedKeys(NAME);
    const after = (ms: number) => new Date(this.now().getTime() + ms);
    if (status === 429) return limited(after(DAY_MS / 4));
    const reason = ENDED.includes(error) ? 'ended' : 'unavailable';
    const words = quote(NAME, message || `Error ${status}`);
    return new EnableBankingError(reason, words, after(REST_MS), error, JSON.stringify(detail ?? ''));
  }
}
