import { randomUUID } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import type { BankKeys } from '#server/banks/keys';
import { playService, type Answer } from './jsonService';

const DAY = 24 * 3_600_000;
const READINGS_A_DAY = 4;

/** What one account shows, as the service passes it on. */
export interface StandInAccount {
  details: object;
  balances: object[];
  booked: object[];
  pending?: object[];
}

interface Requisition {
  id: string;
  status: string;
  accounts: string[];
  redirect: string;
  [field: string]: unknown;
}

/** Answers as GoCardless does, as far as Lumeto asks; what the banks show, and how far a user has come, is up to the test. */
export class StandInGoCardless {
  readonly keys: BankKeys = { service: 'GoCardless', id: randomUUID(), key: 'd1'.repeat(64) };
  readonly institutions = [{ id: 'MONZO_MONZGB2L', name: 'Monzo', transaction_total_days: '730', max_access_valid_for_days: '90' }];
  readonly accounts = new Map<string, StandInAccount>();
  readonly requisitions = new Map<string, Requisition>();
  /** What accounts answer in the place of their data. */
  trouble: Answer | null = null;
  asked: string[] = [];
  private readonly readings = new Map<string, number[]>();
  isOffline = false;

  private constructor(private readonly now: () => number) {}

  static async open(now: () => number): Promise<StandInGoCardless> {
    const standIn = new StandInGoCardless(now);
    await playService('https://bankaccountdata.gocardless.com/api/v2', (request, body) =>
      standIn.isOffline ? null : standIn.answer(request, body),
    );
    return standIn;
  }

  private answer({ method, url = '', headers }: IncomingMessage, body: Record<string, unknown>): Answer {
    const [path = ''] = url.split('?');
    this.asked.push(`${method} ${url}`);
    if (path === '/token/new/') {
      const isKnown = body.secret_id === this.keys.id && body.secret_key === this.keys.key;
      return isKnown ? [200, { access: 'token', access_expires: 86_400 }] : [401, { summary: 'Authentication failed' }];
    }
    if (headers.authorization !== 'Bearer token') return [401, { summary: 'Invalid token', detail: 'Token is invalid or expired' }];
    const [, kind, id = '', scope = ''] = path.split('/');
    if (kind === 'institutions') return [200, id ? this.institutions.find((each) => each.id === id)! : this.institutions];
    if (kind === 'agreements') return [200, { id: 'agreement', accepted: new Date(this.now()).toISOString(), access_valid_for_days: 90 }];
    if (kind === 'accounts') return this.trouble ?? this.read(id, scope);
    if (method === 'POST') return [201, this.ask(body)];
    const requisition = this.requisitions.get(id);
    if (method === 'DELETE') this.requisitions.delete(id);
    return requisition ? [200, requisition] : [404, { summary: 'Not found.', detail: 'Not found.' }];
  }

  private ask(body: Record<string, unknown>): Requisition {
    const id = randomUUID();
    const link = `https://ob.gocardless.com/ob-psd2/start/${id}`;
    const created = new Date(this.now()).toISOString();
    const requisition = { ...body, id, link, created, agreement: 'agreement', status: 'CR', accounts: [], redirect: String(body.redirect) };
    this.requisitions.set(id, requisition);
    return requisition;
  }

  private read(id: string, scope: string): Answer {
    const account = this.accounts.get(id);
    if (!account) return [404, { summary: 'Not found.', detail: 'Not found.' }];
    const today = (this.readings.get(id + scope) ?? []).filter((time) => time > this.now() - DAY);
    if (today.length >= READINGS_A_DAY) {
      const seconds = Math.ceil((today[0]! + DAY - this.now()) / 1000);
      const detail = `The rate limit for this resource is 4/day. Please try again in ${seconds} seconds`;
      return [429, { summary: 'Rate limit exceeded', detail, status_code: 429 }];
    }
    this.readings.set(id + scope, [...today, this.now()]);
    const { details, balances, booked, pending = [] } = account;
    return [200, { details: { account: details }, balances: { balances }, transactions: { transactions: { booked, pending } } }[scope]!];
  }
}
