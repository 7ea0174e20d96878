import { randomUUID } from 'node:crypto';
import { formatIsoDay, type Day } from '#domain/dates';
import { DAY_MS, MINUTE } from '#server/core/time';
import {
  BankReadError,
  type AccountReading,
  type BankAggregator,
  type Consent,
  type GrantedAccount,
  type KnownAccount,
} from '../aggregator';
import { countryOf } from './countries';
import { NAME, type GoCardlessService } from './goCardlessService';
import { ofOneBank, toAccount, toReading, type AccountDetails, type Balance, type Transaction } from './records';
import { listIn, REST_MS, unlessEnded } from './request';

const HISTORY_DAYS = 90;
const FIRST_REST_MS = 2 * MINUTE * 1000;
/** Some banks take that long to confirm a yes; then the question is withdrawn. */
const QUESTION_MS = 3 * DAY_MS;

/** Numbers come as texts. */
interface Institution {
  id: string;
  name: string;
  transaction_total_days?: string;
  max_access_valid_for_days?: string;
  supported_features?: string[];
}

interface Requisition {
  id: string;
  link: string;
  status: string;
  created: string;
  institution_id?: string;
  agreement: string;
  accounts: string[];
}

interface Agreement {
  id: string;
  accepted: string | null;
  access_valid_for_days: number;
}

/** Real banks, for whoever has an account with GoCardless. */
export class GoCardless implements BankAggregator {
  /** Questions by what the browser brings back from the bank. */
  private readonly asked = new Map<string, string>();
  private readonly declined = new Set<string>();
  /** Their details are told four times a day only. */
  private readonly accounts = new Map<string, GrantedAccount>();
  /** Until when a bank that didn't show its accounts is left alone. */
  private readonly resting = new Map<string, Date>();

  constructor(
    private readonly service: GoCardlessService,
    /** Leads the browser back from the bank. */
    private readonly returnAddress: (reference: string) => Promise<string>,
    private readonly now: () => Date,
  ) {}

  async institutions(region: string): Promise<readonly { id: string; name: string }[] | null> {
    const country = countryOf(region);
    return country ? listIn(NAME, await this.service.ask<Institution[]>(`institutions/?country=${country.toLowerCase()}`)) : null;
  }

  async requestConsent(institutionId: string): Promise<{ id: string; link: string }> {
    const institution = await this.service.ask<Institution>(`institutions/${encodeURIComponent(institutionId)}/`);
    const reference = randomUUID();
    const { id, link } = await this.service.ask<Requisition>('requisitions/', {
      institution_id: institutionId,
      agreement: (await this.agree(institution)).id,
      redirect: await this.returnAddress(reference),
      reference,
      user_language: 'EN',
      account_selection: institution.supported_features?.includes('account_selection') ?? false,
    });
    this.asked.set(reference, id);
    return { id, link };
  }

  /** For as long as the bank allows. Some allow less than they say, but none less than 90 days. */
  private async agree(institution: Institution): Promise<Agreement> {
    const { id, max_access_valid_for_days: access, transaction_total_days: history } = institution;
    const ask = (accessDays: number, historyDays: number) =>
      this.service.ask<Agreement>('agreements/enduser/', {
        institution_id: id,
        max_historical_days: historyDays,
        access_valid_for_days: accessDays,
        access_scope: ['balances', 'details', 'transactions'],
      });
    return ask(Number(access) || HISTORY_DAYS, Math.min(Number(history) || HISTORY_DAYS, HISTORY_DAYS)).catch(() => ask(90, 89));
  }

  /** The browser is back from the bank: tells from which question. */
  answered(reference: string, hasDeclined: boolean): string | undefined {
    const id = this.asked.get(reference);
    if (id && hasDeclined) this.declined.add(id);
    return id;
  }

  async readConsent(id: string): Promise<Consent> {
    const now = this.now();
    if ((this.resting.get(id) ?? now) > now) return { state: 'pending' };
    const requisition = await this.service.ask<Requisition>(`requisitions/${id}/`).catch(unlessEnded);
    if (!requisition || ['EX', 'SU'].includes(requisition.status)) return { state: 'ended' };
    if (['RJ', 'ER'].includes(requisition.status)) return { state: 'refused' };
    return requisition.status === 'LN' ? this.readGranted(id, requisition) : this.readUnanswered(id, requisition);
  }

  private async readUnanswered(id: string, { created }: Requisition): Promise<Consent> {
    const isDeclined = this.declined.has(id);
    if (!isDeclined && Date.parse(created) + QUESTION_MS > this.now().getTime()) return { state: 'pending' };
    // Else somebody might still say yes, in an old tab.
    await this.endConsent(id);
    return { state: isDeclined ? 'refused' : 'ended' };
  }

  private async readGranted(id: string, { created, agreement, accounts, institution_id: bank = '' }: Requisition): Promise<Consent> {
    const now = this.now();
    const { accepted, access_valid_for_days: days } = await this.service.ask<Agreement>(`agreements/enduser/${agreement}/`);
    const endsAt = new Date(Date.parse(accepted ?? created) + days * DAY_MS);
    if (endsAt <= now) return { state: 'ended' };
    // BANK_OF_IRELAND_365_BOFIIE2D
    const country = /_[A-Z]{4}([A-Z]{2})[A-Z\d]{2,5}$/.exec(bank)?.[1];
    try {
      const { told, trouble } = await this.readAccounts(listIn(NAME, accounts));
      if (trouble) {
        if (told.length === 0 || !this.resting.has(id)) throw trouble;
        this.resting.set(id, trouble.retryAt ?? new Date(now.getTime() + REST_MS));
      }
      if (told.length > 0) return { state: 'granted', endsAt, accounts: ofOneBank(told, country), isIncomplete: Boolean(trouble) };
      await this.endConsent(id);
      return { state: 'refused' };
    } catch (error) {
      // Right after the yes most need a moment only.
      if (error instanceof BankReadError && error.retryAt)
        this.resting.set(id, this.resting.has(id) ? error.retryAt : new Date(now.getTime() + FIRST_REST_MS));
      throw error;
    }
  }

  /** Closed accounts may still be listed, and of some a bank never tells anything: the second time the others do without them. */
  private async readAccounts(ids: readonly string[]): Promise<{ told: GrantedAccount[]; trouble: BankReadError | null }> {
    let trouble: BankReadError | null = null;
    for (const id of ids) {
      if (this.accounts.has(id)) continue;
      try {
        const reply = await this.service.ask<{ account: AccountDetails }>(`accounts/${id}/details/`).catch(unlessEnded);
        if (reply) this.accounts.set(id, toAccount(id, reply.account));
      } catch (error) {
        if (!(error instanceof BankReadError)) throw error;
        trouble = error;
      }
    }
    return { told: ids.flatMap((id) => this.accounts.get(id) ?? []), trouble };
  }

  knows(id: string): boolean {
    return /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/.test(id);
  }

  async endConsent(id: string): Promise<void> {
    await this.service.ask(`requisitions/${id}/`, undefined, 'DELETE').catch(unlessEnded);
  }

  async readAccount(id: string, since: Day, account: KnownAccount): Promise<AccountReading> {
    const { transactions } = await this.service.ask<{ transactions?: { booked?: Transaction[]; pending?: Transaction[] } }>(
      `accounts/${id}/transactions/?date_from=${formatIsoDay(since)}`,
    );
    const booked = listIn(NAME, transactions?.booked);
    // Payments are worth having without it.
    const reply = await this.service.ask<{ balances: Balance[] }>(`accounts/${id}/balances/`).catch(() => null);
    return toReading(since, account, reply?.balances ?? [], booked, transactions?.pending ?? []);
  }
}
