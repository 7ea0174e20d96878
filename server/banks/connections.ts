import { randomUUID } from 'node:crypto';
import { bankConnectionLimit, type ConnectionStatus } from '#domain/banks';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import { Refusal } from '#server/core/refusal';
import { keyedHash } from '#server/core/secrets';
import { attachAccounts, disconnectAccounts } from './accounts';
import { BankReadError, type BankAggregator, type Consent } from './aggregator';
import { findConnections, type BankConnection } from './storedConnections';

/** Linked, but for accounts that its bank couldn't tell of yet. */
const INCOMPLETE = 'incomplete';

/**
 * The life of a bank connection: asked for, granted or not, later run out or
 * ended. A connection leaves one list and enters the next in one step, for
 * clients take an id in no list as cancelled.
 */
export class BankConnections {
  constructor(
    private readonly context: ServerContext,
    private readonly aggregator: BankAggregator,
  ) {}

  list(userId: number): BankConnection[] {
    return findConnections(this.context.store, 'user_id', userId);
  }

  async institutions(region: string): ReturnType<BankAggregator['institutions']> {
    return this.aggregator.institutions(region).catch(tellTrouble);
  }

  /** Asks the bank for consent and answers with the page where the user gives it. */
  async start(
    userId: number,
    region: string,
    institutionId: string,
    reconnects: string,
  ): Promise<BankConnection & { resourceVersions: object }> {
    const institution = (await this.institutions(region))?.find(({ id }) => id === institutionId);
    if (!institution)
      throw new Refusal(
        reconnects
          ? 'This bank is no longer listed under this name. Remove it, and connect it anew.'
          : 'This bank cannot be linked from your region.',
      );
    const renewed = this.checkStart(userId, institutionId, reconnects);

    const reference = keyedHash(this.context.secret, 'bank-user', userId);
    const consent = await this.aggregator.requestConsent(institutionId, { reference, region }).catch(tellTrouble);
    const connection: BankConnection = {
      id: randomUUID(),
      userId,
      institutionId,
      name: institution.name,
      state: 'pending',
      status: 'pending',
      consentId: consent.id,
      link: consent.link,
      renews: renewed?.id ?? null,
      accountIds: [],
    };
    try {
      const { resourceVersions } = this.context.changes.commit(userId, (raise) => {
        this.checkStart(userId, institutionId, reconnects);
        this.insert(connection);
        raise('banks', 'bankSync');
      });
      return { ...connection, resourceVersions };
    } catch (error) {
      await this.aggregator.endConsent(consent.id);
      throw error;
    }
  }

  /** Withdraws a question that is still open. */
  async cancel({ id, userId }: BankConnection): Promise<object> {
    return this.end(userId, id, ({ name, state }) => {
      if (state !== 'pending') throw new Refusal(`${name} was approved a moment before. Disconnect it if it may not stay linked.`);
    });
  }

  /** Ends access to a bank. What came from it stays in the ledger. */
  async revoke({ id, userId }: BankConnection): Promise<object> {
    return this.end(userId, id, (connection, raise) => disconnectAccounts(this.context.store, connection, raise));
  }

  /** Brings a connection to where its consent is, and tells the user's windows. */
  async settle(consentId: string): Promise<void> {
    const consent: Consent = this.aggregator.knows(consentId) ? await this.aggregator.readConsent(consentId) : { state: 'ended' };
    const connection = this.findByConsent(consentId);
    if (!connection || connection.state === 'attention' || consent.state === 'pending') return;
    if (consent.state === 'granted') this.admit(connection, consent);
    else if (connection.state === 'connected') this.lose(connection.id);
    else this.change(connection, consent.state === 'ended' ? 'expired' : 'cancelled', () => this.remove(connection.id));
  }

  /** Takes in the accounts that the bank tells of, of some perhaps later than of others. */
  private admit(connection: BankConnection, { accounts, endsAt, isIncomplete }: Extract<Consent, { state: 'granted' }>): void {
    const { store } = this.context;
    const isKnown = store.prepare('SELECT 1 FROM bank_accounts WHERE connection_id = ? AND source_id = ?');
    const added = accounts.filter(({ id }) => !isKnown.get(connection.id, id));
    const status = isIncomplete ? INCOMPLETE : 'connected';
    if (added.length === 0 && connection.status === status) return;
    this.change(connection, 'connected', () => {
      store
        .prepare("UPDATE bank_connections SET state = 'connected', status = ?, ends_at = ? WHERE id = ?")
        .run(status, endsAt.toISOString(), connection.id);
      attachAccounts(this.context, connection, added);
      const renewed = connection.renews && this.find(connection.renews);
      if (renewed) this.letGo(renewed);
    });
  }

  /** The bank lets nobody in any more until the user renews access. */
  lose(id: string): void {
    const connection = this.find(id);
    if (connection?.state !== 'connected') return;
    this.change(connection, 'expired', () => {
      this.context.store.prepare("UPDATE bank_connections SET state = 'attention', status = 'expired' WHERE id = ?").run(id);
    });
  }

  /** Consents run out, and questions go unanswered, without anybody saying so. */
  async settleOverdue(now: Date): Promise<void> {
    const overdue = this.context.store
      .prepare("SELECT consent_id FROM bank_connections WHERE state = 'pending' OR (state = 'connected' AND (ends_at <= ? OR status = ?))")
      .pluck()
      .all(now.toISOString(), INCOMPLETE) as string[];
    for (const consentId of overdue)
      await this.settle(consentId).catch((error: unknown) => noteTrouble('A bank connection could not be looked at', error));
  }

  /** Tells the aggregator of consents that have ended here; until it has confirmed, it is told again. Another one's wait for its keys. */
  async sayFarewells(userId: number | null = null): Promise<void> {
    const { store } = this.context;
    const consents = store.prepare('SELECT consent_id FROM bank_farewells WHERE ? IS NULL OR user_id = ?').pluck().all(userId, userId);
    const outcomes = await Promise.allSettled(
      (consents as string[])
        .filter((consentId) => this.aggregator.knows(consentId))
        .map(async (consentId) => {
          await this.aggregator.endConsent(consentId);
          store.prepare('DELETE FROM bank_farewells WHERE consent_id = ?').run(consentId);
        }),
    );
    const failure = outcomes.find(({ status }) => status === 'rejected') as PromiseRejectedResult | undefined;
    if (failure) throw failure.reason;
  }

  /** Looks again inside the write: another window or the bank may have been quicker. */
  private async end(userId: number, id: string, check: (connection: BankConnection, raise: Raise) => void): Promise<object> {
    const { changes, streams } = this.context;
    const { result: ended, resourceVersions } = changes.commit(userId, (raise) => {
      const connection = this.find(id);
      if (!connection) throw new Refusal('This bank connection is no longer there. Refresh your connections.');
      check(connection, raise);
      this.letGo(connection);
      raise('banks', 'bankSync');
      return connection;
    });
    streams.send(userId, 'banks', 'gocardless', { connectionId: id, status: 'cancelled', institutionName: ended.name, resourceVersions });
    await this.sayFarewells(userId).catch((error: unknown) => noteTrouble('The end of a bank connection could not be passed on', error));
    return resourceVersions;
  }

  private change(connection: BankConnection, outcome: ConnectionStatus, work: () => void): void {
    const { result, resourceVersions } = this.context.changes.commit(connection.userId, (raise) => {
      // The bank was asked meanwhile, and the user may have cancelled.
      if (this.findByConsent(connection.consentId)?.state !== connection.state) return false;
      work();
      raise('banks', 'bankSync');
      return true;
    });
    if (!result) return;
    const update = { connectionId: connection.id, status: outcome, institutionName: connection.name, resourceVersions };
    this.context.streams.send(connection.userId, 'banks', 'gocardless', update);
  }

  /** Refuses what may not start; answers with the lost connection that a new one takes the place of. */
  private checkStart(userId: number, institutionId: string, reconnects: string): BankConnection | undefined {
    const connections = this.list(userId);
    const active = connections.filter(({ state }) => state !== 'attention');
    if (active.length >= bankConnectionLimit) throw new Refusal('You can link up to five banks. Disconnect one to add another.');
    if (active.some((connection) => connection.institutionId === institutionId))
      throw new Refusal('This bank is already linked or waiting for approval.');
    const lost = connections.filter((connection) => connection.institutionId === institutionId);
    if (reconnects && !lost.some(({ id }) => id === reconnects)) throw new Refusal('This connection no longer exists. Link the bank anew.');
    return lost[0];
  }

  private find(id: string): BankConnection | undefined {
    return findConnections(this.context.store, 'id', id)[0];
  }

  private findByConsent(consentId: string): BankConnection | undefined {
    return findConnections(this.context.store, 'consent_id', consentId)[0];
  }

  private insert(connection: BankConnection): void {
    this.context.store
      .prepare(
        `INSERT INTO bank_connections (id, user_id, institution_id, name, state, status, consent_id, link, renews, created_at)
         VALUES (@id, @userId, @institutionId, @name, @state, @status, @consentId, @link, @renews, @createdAt)`,
      )
      .run({ ...connection, accountIds: null, createdAt: this.context.now().toISOString() });
  }

  /** Its consent may still hold at the aggregator, which is told next. */
  private letGo({ id, userId, consentId }: BankConnection): void {
    this.remove(id);
    this.context.store.prepare('INSERT OR IGNORE INTO bank_farewells (consent_id, user_id) VALUES (?, ?)').run(consentId, userId);
  }

  private remove(id: string): void {
    this.context.store.prepare('DELETE FROM bank_connections WHERE id = ?').run(id);
  }
}

/** It is tried again every minute. That the network is away, or a bank, is no news then. */
export function noteTrouble(what: string, error: unknown): void {
  if (!(error instanceof BankReadError)) console.error(`${what}; it is tried again:`, error);
}

/** For whoever waits for the answer. Only what a bank itself has failed at is told as its own trouble. */
function tellTrouble(error: unknown): never {
  if (!(error instanceof BankReadError)) throw error;
  throw new Refusal(error.message, error.reason === 'unasked' ? {} : { error: { detail: error.message } });
}
