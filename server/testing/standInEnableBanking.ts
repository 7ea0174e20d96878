import { generateKeyPairSync, randomUUID, verify } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import type { BankKeys } from '#server/banks/keys';
import { playService, type Answer } from './jsonService';

const PAGE = 2;

/** What one account shows, as the service passes it on. */
export interface StandInAccount {
  details: object;
  balances: object[];
  transactions: { booking_date?: string | null; [field: string]: unknown }[];
}

interface Question {
  state: string;
  redirect_url: string;
  access: { valid_until: string };
  aspsp: { name: string; country: string };
}

/** Answers as Enable Banking does, as far as Lumeto asks; what the banks show, and what their customer says, is up to the test. */
export class StandInEnableBanking {
  private readonly pair = generateKeyPairSync('rsa', { modulusLength: 2048 });
  readonly keys: BankKeys = {
    service: 'Enable Banking',
    id: randomUUID(),
    key: this.pair.privateKey.export({ type: 'pkcs8', format: 'pem' }) as string,
  };
  readonly application = { active: true, redirect_urls: ['https://example.org/bank', 'https://localhost/lumeto'] };
  readonly banks = [
    { name: 'Nordea', country: 'FI', psu_types: ['business', 'personal'], maximum_consent_validity: 180 * 86_400 },
    { name: 'Nordea Corporate', country: 'FI', psu_types: ['business'], maximum_consent_validity: 180 * 86_400 },
  ];
  readonly accounts = new Map<string, StandInAccount>();
  /** How far back the banks go. */
  earliest = '';
  /** What accounts answer in the place of their data. */
  trouble: Answer | null = null;
  readonly questions: Question[] = [];
  /** Each with the code that it came from. */
  readonly sessions = new Map<string, string>();
  isOffline = false;

  static async open(now: () => number): Promise<StandInEnableBanking> {
    const standIn = new StandInEnableBanking();
    await playService('https://api.enablebanking.com', (request, body) =>
      standIn.isOffline ? null : standIn.answer(request, body, now()),
    );
    return standIn;
  }

  /** The customer says yes; tells where their browser ends. */
  agree({ state, redirect_url: address } = this.questions.at(-1)!): string {
    return `${address}?${new URLSearchParams({ state, code: randomUUID() })}`;
  }

  private answer({ method, url = '', headers }: IncomingMessage, body: Record<string, unknown>, now: number): Answer {
    const { pathname, searchParams } = new URL(url, 'http://localhost');
    const [, kind, id = '', scope] = pathname.split('/');
    if (!this.isSigned(headers.authorization, now)) return [401, { message: 'Unauthorized', error: 'UNAUTHORIZED_ACCESS' }];
    if (kind === 'application') return [200, this.application];
    if (kind === 'aspsps') return [200, { aspsps: this.banks.filter(({ country }) => country === searchParams.get('country')) }];
    if (kind === 'auth') return this.ask(body as unknown as Question, now);
    if (kind === 'accounts') return this.trouble ?? this.read(id, scope === 'balances', searchParams);
    if (method === 'DELETE') return this.sessions.delete(id) ? [200, { message: 'OK' }] : [404, { error: 'SESSION_DOES_NOT_EXIST' }];
    const code = String(body.code);
    if ([...this.sessions.values()].includes(code)) return [422, { message: 'Session is already authorized', error: 'ALREADY_AUTHORIZED' }];
    const session = randomUUID();
    this.sessions.set(session, code);
    // Each session has names of its own for them.
    const accounts = [...this.accounts].map(([name, { details }]) => ({
      uid: `${session}_${name}`,
      identification_hash: `hash of ${name}`,
      ...details,
    }));
    return [200, { session_id: session, access: this.questions.at(-1)!.access, accounts }];
  }

  private isSigned(authorization = '', now: number): boolean {
    const [head = '', claims = '', signature = ''] = authorization.replace('Bearer ', '').split('.');
    const read = (part: string) => JSON.parse(Buffer.from(part, 'base64url').toString() || '{}');
    const { iss, aud, iat, exp } = read(claims);
    const isInTime = iat <= now / 1000 && exp > now / 1000 && exp - iat <= 86_400;
    return (
      read(head).kid === this.keys.id &&
      `${iss} ${aud}` === 'enablebanking.com api.enablebanking.com' &&
      isInTime &&
      verify('RSA-SHA256', Buffer.from(`${head}.${claims}`), this.pair.publicKey, Buffer.from(signature, 'base64url'))
    );
  }

  private ask(question: Question, now: number): Answer {
    const bank = this.banks.find(({ name }) => name === question.aspsp.name);
    const lasts = (Date.parse(question.access.valid_until) - now) / 1000;
    if (!bank || lasts > bank.maximum_consent_validity)
      return [422, { message: 'Wrong request parameters', error: 'WRONG_REQUEST_PARAMETERS' }];
    if (!this.application.redirect_urls.includes(question.redirect_url)) return [422, { error: 'REDIRECT_URI_NOT_ALLOWED' }];
    this.questions.push(question);
    return [200, { url: `https://tilisy.enablebanking.com/ais/start?sessionid=${this.questions.length}` }];
  }

  private read(id: string, isBalance: boolean, query: URLSearchParams): Answer {
    const [session = '', name = ''] = id.split('_');
    const account = this.accounts.get(name);
    if (!this.sessions.has(session)) return [401, { error: 'CLOSED_SESSION' }];
    if (!account) return [404, { error: 'ACCOUNT_DOES_NOT_EXIST' }];
    if (isBalance) return [200, { balances: account.balances }];
    const since = query.get('date_from') ?? '';
    if (since < this.earliest)
      return [422, { error: 'WRONG_TRANSACTIONS_PERIOD', detail: `Earliest allowed date_from is ${this.earliest}` }];
    const start = Number(query.get('continuation_key') ?? 0);
    const shown = account.transactions.filter(({ booking_date: day }) => !day || day >= since);
    const next = start + PAGE < shown.length ? { continuation_key: String(start + PAGE) } : {};
    return [200, { transactions: shown.slice(start, start + PAGE), ...next }];
  }
}
