import { DAY_MS } from '#server/core/time';
import { BankReadError } from '../aggregator';
import type { BankKeys } from '../keys';
import { ask, limited, quote, refusedKeys, REST_MS, type Answer } from './request';

export const NAME = 'GoCardless';
const ADDRESS = 'https://bankaccountdata.gocardless.com/api/v2';

/** What is asked for, or what is wrong. */
interface Body {
  summary?: string;
  detail?: string;
  type?: string;
}

/** Speaks with GoCardless, and says in Lumeto's terms what went wrong. Neither keys nor tokens ever leave it. */
export class GoCardlessService {
  private token: { value: string; until: number } | null = null;

  constructor(
    private readonly keys: BankKeys,
    private readonly now: () => Date,
  ) {}

  async ask<Reply>(path: string, body?: object, method = body ? 'POST' : 'GET'): Promise<Reply> {
    let answer = await this.send(path, method, body, await this.signIn());
    if (isAboutToken(answer)) {
      this.token = null;
      answer = await this.send(path, method, body, await this.signIn());
    }
    if (answer.status >= 300) throw this.explain(answer);
    return answer.body as Reply;
  }

  private async signIn(): Promise<string> {
    const now = this.now().getTime();
    if (this.token && this.token.until > now) return this.token.value;
    const { id, key } = this.keys;
    const answer = await this.send('token/new/', 'POST', { secret_id: id, secret_key: key });
    if (answer.status === 400 || answer.status === 401) throw refusedKeys(NAME);
    if (answer.status >= 300) throw this.explain(answer);
    const { access, access_expires: seconds } = answer.body as { access: string; access_expires: number };
    this.token = { value: access, until: now + (seconds - 60) * 1000 };
    return access;
  }

  private send(path: string, method: string, body?: object, token?: string): Promise<Answer<Body>> {
    return ask(NAME, `${ADDRESS}/${path}`, { method, body, token, asksBank: path.startsWith('accounts/'), now: this.now() });
  }

  private explain(answer: Answer<Body>): BankReadError {
    if (isAboutToken(answer)) return refusedKeys(NAME);
    const { status, headers, body } = answer;
    const { summary = '', detail = '', type = '' } = body;
    const words = quote(NAME, detail || summary || `Error ${status}`);
    const after = (ms: number) => new Date(this.now().getTime() + Math.min(ms, DAY_MS));
    if (status === 429) {
      const seconds = /in (\d+) seconds/.exec(detail)?.[1] ?? headers.get('http_x_ratelimit_account_success_reset');
      return limited(after(seconds ? Number(seconds) * 1000 : DAY_MS / 4));
    }
    // Without a word it is some other server that knows nothing.
    const isOver =
      (status === 404 && detail !== '') || (status < 500 && /expired|revoked|inactive|suspended/i.test(`${summary} ${detail} ${type}`));
    return isOver ? new BankReadError('ended', words) : new BankReadError('unavailable', words, after(REST_MS));
  }
}

function isAboutToken({ status, body }: Answer<Body>): boolean {
  return status === 401 && /token/i.test(`${body.summary} ${body.detail}`);
}
