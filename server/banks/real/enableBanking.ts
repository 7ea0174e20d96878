import { currencies } from '#domain/currencies';
import { addDays, daysBetween, formatIsoDay, parseIsoDay, type Day } from '#domain/dates';
import type { ServerContext } from '#server/core/context';
import type { Migration } from '#server/core/database';
import { keyedHash, randomToken } from '#server/core/secrets';
import { DAY_MS, MINUTE } from '#server/core/time';
import { apiOrigin } from '#settings';
import { BankReadError, type AccountReading, type BankAggregator, type Consent, type KnownAccount } from '../aggregator';
import { countryOf } from './countries';
import { EnableBankingError, NAME, type EnableBankingService } from './enableBankingService';
import { toBalance, toGranted, toTransaction, type EnableAccount, type EnableBalance, type EnablePayment } from './enableBankingRecords';
import { ofOneBank, toReading } from './records';
import { listIn, unlessEnded } from './request';

/** A question nobody answers for a day is withdrawn. */
const QUESTION_MS = DAY_MS;
/** For so long a bank's page waits for its customer. */
const PAGE_MS = 10 * MINUTE * 1000;
/** Clocks differ, and one second too many is refused. */
const MARGIN_MS = 10 * MINUTE * 1000;
const USUAL_ACCESS = 90 * (DAY_MS / 1000);
const MOST_PAGES = 100;
const SPENT = ['ALREADY_AUTHORIZED', 'EXPIRED_AUTHORIZATION_CODE', 'WRONG_AUTHORIZATION_CODE'];

export const enableBankingMigrations: Migration[] = [
  {
    name: 'enable-banking-1',
    sql: `CREATE TABLE enable_banking_consents (
            id TEXT PRIMARY KEY,
            institution_id TEXT NOT NULL,
            currency TEXT NOT NULL,
            session_id TEXT,
            accounts TEXT NOT NULL DEFAULT '[]',
            ends_at INTEGER NOT NULL
          ) STRICT;`,
  },
];

interface Bank {
  name: string;
  country: string;
  psu_types: string[];
  /** In seconds. */
  maximum_consent_validity?: number;
}

interface Session {
  session_id: string;
  access: { valid_until: string };
  accounts: EnableAccount[];
}

interface ConsentRow {
  institution_id: string;
  currency: string;
  session_id: string | null;
  accounts: string;
  ends_at: number;
}

interface BankPage {
  url: string;
  /** Where the customer's browser ends. */
  returnsTo: string;
}

/** Real banks, for whoever has an application of their own at Enable Banking. Its answer comes back by the user's hand. */
export class EnableBanking implements BankAggregator {
  private readonly pages = new Map<string, BankPage & { until: number }>();
  /** Of an account how many of the days that are asked for its bank refuses. The refusal may count as a reading. */
  private readonly refusedDays = new Map<string, number>();
  private answering: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly context: Pick<ServerContext, 'store' | 'secret' | 'now'>,
    private readonly service: EnableBankingService,
  ) {}

  async institutions(region: string): Promise<readonly { id: string; name: string }[] | null> {
    const country = countryOf(region);
    const banks = country ? await this.readBanks(country) : [];
    const offered = banks.map(({ name }) => ({ id: `${name} ${country}`, name }));
    return offered.length > 0 ? offered.toSorted((one, other) => one.name.localeCompare(other.name)) : null;
  }

  async requestConsent(institutionId: string, { region }: { region: string }): Promise<{ id: string; link: string }> {
    const id = randomToken();
    await this.findBankPage(id, institutionId);
    const { store } = this.context;
    store.prepare('DELETE FROM enable_banking_consents WHERE session_id IS NULL AND ends_at <= ?').run(this.time());
    store
      .prepare('INSERT INTO enable_banking_consents (id, institution_id, currency, ends_at) VALUES (?, ?, ?, ?)')
      .run(id, institutionId, currencies[region]?.CODE ?? 'EUR', this.time() + QUESTION_MS);
    return { id, link: `${apiOrigin}/consent/link/${id}` };
  }

  /** What the user is asked for on Lumeto's own page; null for an address that was never given out, or has run out. */
  question(id: string): { bank: string; isLinked: boolean } | null {
    const row = this.find(id);
    return row ? { bank: row.institution_id.slice(0, -3), isLinked: row.session_id !== null } : null;
  }

  async findBankPage(id: string, institutionId = this.find(id)?.institution_id ?? ''): Promise<BankPage> {
    const known = this.pages.get(id);
    if (known && known.until > this.time()) return known;
    const [name, country] = [institutionId.slice(0, -3), institutionId.slice(-2)];
    const { active, redirect_urls: addresses } = await this.service.ask<{ active?: boolean; redirect_urls: string[] }>('application');
    if (active === false)
      throw refusal('Enable Banking waits until you have linked an account of yours there: choose “Activate by linking accounts”.');
    // On this computer nobody else hears the answer.
    const returnsTo = listIn(NAME, addresses).find((address) => /^https:\/\/(?:localhost|127\.0\.0\.1)\b/.test(address)) ?? addresses[0];
    if (!returnsTo) throw refusal('Your application at Enable Banking needs “https://localhost/lumeto” as redirect URL.');
    const bank = (await this.readBanks(country)).find((each) => each.name === name);
    const access = (bank?.maximum_consent_validity ?? USUAL_ACCESS) * 1000 - MARGIN_MS;
    const { url } = await this.service.ask<{ url: string }>('auth', {
      access: { valid_until: new Date(this.time() + access).toISOString() },
      aspsp: { name, country },
      state: this.stateOf(id),
      redirect_url: returnsTo,
      psu_type: 'personal',
    });
    const page = { url, returnsTo, until: this.time() + PAGE_MS };
    this.pages.set(id, page);
    return page;
  }

  /** Takes the address where the customer's browser has ended, and says what is wrong with it. One after the other: a second click changes nothing. */
  async answer(id: string, address: string): Promise<string> {
    const answer = this.answering.then(() => this.take(id, address));
    this.answering = answer.catch(() => undefined);
    return answer;
  }

  private async take(id: string, address: string): Promise<string> {
    const question = this.question(id);
    if (!question || question.isLinked) return '';
    const { bank } = question;
    // Some browsers copy it without its beginning.
    const told = new URLSearchParams(address.trim().replace(/^[^?]*\?/, ''));
    const [code, error] = [told.get('code'), told.get('error')];
    if (!code && !error) return 'This is another address. The one that is needed has “code=” in it: copy it from its beginning to its end.';
    if (told.get('state') !== this.stateOf(id))
      return `This address is from another time, or for another bank. Open ${bank} here, and take the address where that ends.`;
    if (!code) {
      this.pages.delete(id);
      return `${bank} has given no access: “${(told.get('error_description') || error || '').slice(0, 200)}”. Open it again if you want to link it after all.`;
    }
    try {
      return await this.keep(id, await this.service.ask<Session>('sessions', { code }));
    } catch (failure) {
      if (!(failure instanceof BankReadError)) throw failure;
      if (!(failure instanceof EnableBankingError) || !SPENT.includes(failure.code)) return failure.message;
      this.pages.delete(id);
      return `This address was used before, or is too old. Open ${bank} again, and take the address where that ends.`;
    }
  }

  private async keep(id: string, { session_id: session, access, accounts }: Session): Promise<string> {
    const row = this.find(id);
    const granted = ofOneBank(
      listIn(NAME, accounts).flatMap((account) => toGranted(account, row?.currency ?? '')),
      row?.institution_id.slice(-2),
    );
    if (row && granted.length > 0) {
      this.context.store
        .prepare('UPDATE enable_banking_consents SET session_id = ?, accounts = ?, ends_at = ? WHERE id = ?')
        .run(session, JSON.stringify(granted), Date.parse(access.valid_until), id);
      return '';
    }
    await this.service.ask(`sessions/${session}`, undefined, 'DELETE').catch(unlessEnded);
    return row
      ? 'None of these accounts is linked in your application at Enable Banking. Link them there first, and open the bank again.'
      : '';
  }

  async readConsent(id: string): Promise<Consent> {
    const row = this.find(id);
    if (!row) return { state: 'ended' };
    if (!row.session_id) return { state: 'pending' };
    return { state: 'granted', endsAt: new Date(row.ends_at), accounts: JSON.parse(row.accounts) };
  }

  knows(id: string): boolean {
    return this.context.store.prepare('SELECT 1 FROM enable_banking_consents WHERE id = ?').get(id) !== undefined;
  }

  async endConsent(id: string): Promise<void> {
    const session = this.find(id)?.session_id;
    if (session) await this.service.ask(`sessions/${session}`, undefined, 'DELETE').catch(unlessEnded);
    this.context.store.prepare('DELETE FROM enable_banking_consents WHERE id = ?').run(id);
    this.pages.delete(id);
  }

  async readAccount(id: string, since: Day, account: KnownAccount): Promise<AccountReading> {
    // Banks count today in.
    const start = () => addDays(since, this.refusedDays.get(id) ?? 1);
    const payments = await this.readPayments(id, start()).catch((error: unknown) => {
      if (!(error instanceof EnableBankingError) || error.code !== 'WRONG_TRANSACTIONS_PERIOD') throw error;
      const first = parseIsoDay(/\d{4}-\d\d-\d\d/.exec(error.detail)?.[0] ?? '') ?? addDays(since, 31);
      this.refusedDays.set(id, daysBetween(since, first));
      return this.readPayments(id, start());
    });
    // Payments are worth having without it.
    const reply = await this.service.ask<{ balances: EnableBalance[] }>(`accounts/${id}/balances`).catch(() => null);
    const ofStatus = (wanted: string) => payments.filter(({ status }) => status === wanted).map(toTransaction);
    return toReading(start(), account, (reply?.balances ?? []).map(toBalance), ofStatus('BOOK'), ofStatus('PDNG'));
  }

  private async readPayments(id: string, since: Day): Promise<EnablePayment[]> {
    const payments: EnablePayment[] = [];
    let key: string | null | undefined;
    // Also an empty page may have a next one.
    for (let page = 0; page < MOST_PAGES; page += 1) {
      const query = new URLSearchParams({ date_from: formatIsoDay(since), ...(key ? { continuation_key: key } : {}) });
      const reply = await this.service.ask<{ transactions: EnablePayment[]; continuation_key?: string | null }>(
        `accounts/${id}/transactions?${query}`,
      );
      payments.push(...listIn(NAME, reply.transactions));
      key = reply.continuation_key;
      if (!key) return payments;
    }
    throw new BankReadError('unavailable', 'The bank shows payments without an end.');
  }

  private async readBanks(country: string): Promise<Bank[]> {
    const { aspsps } = await this.service.ask<{ aspsps: Bank[] }>(`aspsps?country=${country}`);
    return listIn(NAME, aspsps).filter(({ psu_types: kinds }) => kinds.includes('personal'));
  }

  /** Comes back with the answer, and tells which question it belongs to; the page's own address stays here. */
  private stateOf(id: string): string {
    return keyedHash(this.context.secret, 'bank-answer', id);
  }

  private find(id: string): ConsentRow | undefined {
    return this.context.store.prepare('SELECT * FROM enable_banking_consents WHERE id = ? AND ends_at > ?').get(id, this.time()) as
      | ConsentRow
      | undefined;
  }

  private time(): number {
    return this.context.now().getTime();
  }
}

function refusal(message: string): BankReadError {
  return new BankReadError('unasked', message);
}
