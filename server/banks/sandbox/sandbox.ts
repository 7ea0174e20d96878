import { currencies } from '#domain/currencies';
import type { Day } from '#domain/dates';
import { institutions } from '#domain/institutions';
import type { Pence } from '#domain/money';
import type { ServerContext } from '#server/core/context';
import type { Migration } from '#server/core/database';
import { keyedHash, randomToken } from '#server/core/secrets';
import { DAY_MS } from '#server/core/time';
import { apiOrigin } from '#settings';
import { BankReadError, type AccountReading, type BankAggregator, type Consent, type GrantedAccount } from '../aggregator';
import { countryOf } from '../real/countries';
import { paymentsOf, type AccountKind } from './payments';
import { SandboxWhims, whimMigrations } from './whims';

const CONSENT_DAYS = 90;
/** A question nobody answers for a day is withdrawn. */
const QUESTION_DAYS = 1;

/** Accounts open with this much on this day. */
const FIRST_BALANCES: Record<AccountKind, Pence> = { current: 240_000, savings: 850_000, card: 0 };
const FIRST_DAY = 20260101;

export const sandboxMigrations: Migration[] = [
  {
    name: 'bank-sandbox-1',
    sql: `CREATE TABLE sandbox_consents (
            id TEXT PRIMARY KEY,
            institution_id TEXT NOT NULL,
            user_reference TEXT NOT NULL,
            currency TEXT NOT NULL,
            state TEXT NOT NULL DEFAULT 'pending',
            accounts TEXT NOT NULL DEFAULT '[]',
            ends_at INTEGER NOT NULL
          ) STRICT;`,
  },
  ...whimMigrations,
];

/** In somebody's own ledger nobody may take made-up payments for real ones. */
export const practiceBanks: readonly { id: string; name: string; logo?: string }[] = [
  { id: 'PRACTICE_BANK', name: 'Practice Bank' },
  { id: 'PRACTICE_CARD', name: 'Practice credit card' },
];

export const isPracticeBank = (institutionId: string) => practiceBanks.some(({ id }) => id === institutionId);

const EUROPEAN = ['N26 Bank', 'Revolut', 'Wise', 'PayPal', 'Santander', 'BBVA', 'Triodos Bank', 'American Express'];
const CARD_ISSUER = /\bcard\b|Barclaycard|American Express|Capital One|MBNA|Vanquis/;

/** Plays the aggregator and all its banks, so that every screen can be used without one. */
export class BankSandbox implements BankAggregator {
  readonly whims: SandboxWhims;

  constructor(
    private readonly context: ServerContext,
    /** Why real banks, which somebody has keys for, aren't there in its place: then nothing made up is on offer. */
    private readonly trouble = '',
  ) {
    this.whims = new SandboxWhims(context);
  }

  async institutions(region: string): Promise<readonly { id: string; name: string }[] | null> {
    if (this.trouble) throw new BankReadError('unasked', this.trouble);
    const country = countryOf(region);
    if (!country) return null;
    if (!this.context.isStage) return practiceBanks;
    return country === 'GB' ? institutions : institutions.filter(({ name }) => EUROPEAN.includes(name));
  }

  async requestConsent(institutionId: string, user: { reference: string; region: string }): Promise<{ id: string; link: string }> {
    const id = randomToken();
    this.context.store
      .prepare('INSERT INTO sandbox_consents (id, institution_id, user_reference, currency, ends_at) VALUES (?, ?, ?, ?, ?)')
      .run(id, institutionId, user.reference, currencies[user.region]?.CODE ?? 'GBP', this.now() + QUESTION_DAYS * DAY_MS);
    return { id, link: `${apiOrigin}/consent/banks/${id}` };
  }

  async readConsent(id: string): Promise<Consent> {
    const row = this.find(id);
    if (!row) return { state: 'refused' };
    const state = this.stateOf(row);
    if (state !== 'granted') return { state };
    return { state, endsAt: new Date(row.ends_at), accounts: JSON.parse(row.accounts) as GrantedAccount[] };
  }

  knows(id: string): boolean {
    return this.find(id) !== undefined;
  }

  async endConsent(id: string): Promise<void> {
    this.context.store.prepare("UPDATE sandbox_consents SET state = iif(state = 'pending', 'refused', 'ended') WHERE id = ?").run(id);
  }

  async readAccount(accountId: string, since: Day): Promise<AccountReading> {
    const kind = accountId.split('-')[0] as AccountKind;
    const usual = paymentsOf(accountId, kind, since < FIRST_DAY ? since : FIRST_DAY, this.whims.now());
    const payments = this.whims.apply(accountId, usual);
    // What is pending comes into a balance as it is booked.
    const counted = payments.filter(({ status, valuedOn }) => status === 'booked' && valuedOn >= FIRST_DAY);
    return {
      balance: counted.reduce((sum, { amount }) => sum + amount, FIRST_BALANCES[kind]),
      transactions: payments.filter((payment) => payment.bookedOn >= since),
    };
  }

  /** What the bank shows its customer when it asks for consent. */
  question(id: string): Question | null {
    const row = this.find(id);
    const institution = [...practiceBanks, ...institutions].find((each) => each.id === row?.institution_id);
    if (!row || !institution) return null;
    const kinds: AccountKind[] = CARD_ISSUER.test(institution.name) ? ['card'] : ['current', 'savings'];
    const names: Record<AccountKind, string> = { current: 'Current account', savings: 'Savings account', card: 'Credit card' };
    const accounts = kinds.map((kind) => {
      // The same account is met again at the next consent.
      const id = `${kind}-${keyedHash(this.context.secret, 'sandbox-account', row.user_reference, row.institution_id, kind).slice(0, 24)}`;
      return { id, number: id, name: names[kind], currency: row.currency };
    });
    const shared = this.context.store
      .prepare(
        `SELECT accounts FROM sandbox_consents
         WHERE user_reference = ? AND institution_id = ? AND accounts != '[]' ORDER BY rowid DESC LIMIT 1`,
      )
      .pluck()
      .get(row.user_reference, row.institution_id) as string | undefined;
    const sharedIds = shared ? (JSON.parse(shared) as GrantedAccount[]).map((account) => account.id) : [accounts[0]?.id ?? ''];
    const { name, logo } = institution;
    return { institution: name, logo, isPractice: practiceBanks.includes(institution), accounts, sharedIds, state: this.stateOf(row) };
  }

  grant(id: string, accounts: readonly GrantedAccount[]): void {
    this.context.store
      .prepare(
        "UPDATE sandbox_consents SET state = 'granted', accounts = ?, ends_at = ? WHERE id = ? AND state = 'pending' AND ends_at > ?",
      )
      .run(JSON.stringify(accounts), this.now() + CONSENT_DAYS * DAY_MS, id, this.now());
  }

  /** As an answer to the open question: in an old tab it ends nothing that was granted since. */
  decline(id: string): void {
    this.context.store.prepare("UPDATE sandbox_consents SET state = 'refused' WHERE id = ? AND state = 'pending'").run(id);
  }

  private stateOf({ state, ends_at: endsAt }: ConsentRow): ConsentRow['state'] {
    if (endsAt > this.now()) return state;
    return state === 'refused' ? state : 'ended';
  }

  private now(): number {
    return this.whims.now().getTime();
  }

  private find(id: string): ConsentRow | undefined {
    return this.context.store.prepare('SELECT * FROM sandbox_consents WHERE id = ?').get(id) as ConsentRow | undefined;
  }
}

interface Question {
  institution: string;
  logo: string | undefined;
  isPractice: boolean;
  accounts: GrantedAccount[];
  /** What the customer shared the last time. */
  sharedIds: string[];
  state: ConsentRow['state'];
}

interface ConsentRow {
  institution_id: string;
  user_reference: string;
  currency: string;
  state: 'pending' | 'granted' | 'refused' | 'ended';
  accounts: string;
  ends_at: number;
}
