import type { BrokerageOption } from '#domain/brokerages';
import { dayOf } from '#domain/dates';
import { returnAddress } from '#server/consent/realServices';
import type { ServerContext } from '#server/core/context';
import type { Migration } from '#server/core/database';
import { Refusal } from '#server/core/refusal';
import { randomToken } from '#server/core/secrets';
import type { BrokerageActivity, BrokerageAggregator, GrantedAccount, PortalReading, PortalState } from '../aggregator';
import { exchangeRate } from '../exchangeRates';
import {
  describeAccount,
  hasHistory,
  hasHoldings,
  idOf,
  isClosed,
  isReadable,
  type ToldAccount,
  type ToldBalance,
  type ToldPosition,
} from './accounts';
import { SnapTradeClient, SnapTradeRefusal, type SnapTradeKeys } from './client';
import { DailyRates } from './dailyRates';
import { readHistory, type ToldActivity } from './history';

/** An open portal nobody answers frees its place again. */
const PORTAL_MS = 30 * 60_000;
const PAGE = 1000;
/** Its accounts are made up. */
const TRIAL = 'SANDBOX';

export const snapTradeMigrations: Migration[] = [
  {
    name: 'brokerage-snaptrade-1',
    sql: `CREATE TABLE snaptrade_portals (
            id TEXT PRIMARY KEY,
            slug TEXT,
            -- The connections that were there before, as a list.
            earlier TEXT NOT NULL,
            -- What the user granted, or is asked to repair.
            connection_id TEXT,
            -- NULL once it is granted.
            ends_at INTEGER
          ) STRICT;`,
  },
];

interface Portal {
  id: string;
  slug: string | null;
  /** Connections that it can't have led to, or not for sure. */
  earlier: string;
  connection_id: string | null;
  ends_at: number | null;
}

interface ToldBrokerage {
  slug: string;
  name: string;
  display_name?: string;
  enabled?: boolean;
}

interface Connection {
  id: string;
  disabled: boolean;
  brokerage: ToldBrokerage;
}

const DAY_MS = 24 * 3_600_000;

/** The open portals that a new connection may be from. */
const CANDIDATES = `
  SELECT portal_id AS portalId, user_id AS userId FROM snaptrade_portals AS portal JOIN brokerage_links ON portal_id = portal.id
  WHERE connection_id IS NULL AND ends_at IS NOT NULL AND ifnull(portal.slug = @slug, 1)
    AND @id NOT IN (SELECT value FROM json_each(earlier)) AND NOT EXISTS (SELECT 1 FROM snaptrade_portals WHERE connection_id = @id)`;

/** Real brokerages, read through SnapTrade with the keys of the person whose accounts they are. */
export class SnapTrade implements BrokerageAggregator {
  readonly isForPractice = false;
  private readonly client: SnapTradeClient;
  private readonly rates: DailyRates;
  private offer: { until: number; brokerages: readonly BrokerageOption[] } | null = null;
  /** Histories grow once a day, and may be asked for only then. */
  private readonly histories = new Map<string, { until: string; activities: BrokerageActivity[] }>();

  constructor(
    private readonly context: ServerContext,
    keys: SnapTradeKeys,
  ) {
    this.client = new SnapTradeClient(keys, context.now);
    this.rates = new DailyRates(context);
  }

  async brokerages(): Promise<readonly BrokerageOption[]> {
    if (this.offer && this.now() < this.offer.until) return this.offer.brokerages;
    const { allowed_brokerages: all } = await this.client.get<{ allowed_brokerages: ToldBrokerage[] }>('/snapTrade/partners');
    const offered = all.filter(({ slug, enabled }) => enabled !== false && slug !== TRIAL).map(describeBrokerage);
    this.offer = { until: this.now() + DAY_MS, brokerages: offered.toSorted((one, other) => one.name.localeCompare(other.name, 'en')) };
    return this.offer.brokerages;
  }

  async openPortal(slug: string | null, renews: string | null): Promise<{ id: string; url: string }> {
    const id = randomToken();
    const connections = await this.connections();
    const lost = connections.find((each) => each.id === (renews && this.find(renews)?.connection_id));
    const request = { ...(lost ? { reconnect: lost.id } : slug ? { broker: slug } : {}), connectionType: 'read', immediateRedirect: true };
    const open = (more = {}) => this.client.post<{ redirectURI?: string }>('/snapTrade/login', { ...request, ...more });
    // Any browser finds the way back. Where the service doesn't take the address, what is new is found a minute later.
    const portal = await open({ customRedirect: await returnAddress(this.context, 'brokerage', id) }).catch((error: unknown) => {
      if (error instanceof SnapTradeRefusal && error.status === 400) return open();
      throw error;
    });
    if (!portal?.redirectURI) throw new Refusal('SnapTrade has opened no portal. Try again later.');
    this.context.store
      .prepare('INSERT INTO snaptrade_portals (id, slug, earlier, connection_id, ends_at) VALUES (?, ?, ?, ?, ?)')
      .run(id, slug, JSON.stringify(connections.map((each) => each.id)), lost?.id ?? null, this.now() + PORTAL_MS);
    return { id, url: portal.redirectURI };
  }

  read(): PortalReading {
    let connections: Promise<readonly Connection[]> | undefined;
    return async (id) => {
      const portal = this.find(id);
      if (!portal) return { state: 'ended' };
      const known = this.choose(portal, await (connections ??= this.openConnections()));
      // Somebody may have come back from a portal since the reading began.
      return this.readPortal(portal, known ?? this.choose(portal, await (connections = this.openConnections())));
    };
  }

  private async readPortal(portal: Portal, connection: Connection | undefined): Promise<PortalState> {
    const { id } = portal;
    const isWaiting = portal.ends_at !== null && this.now() < portal.ends_at;
    const all = connection ? await this.client.get<ToldAccount[]>(`/authorizations/${connection.id}/accounts`) : [];
    // A connection without any account shows nothing that could be read, or closed.
    if (!connection || all.length === 0) {
      if (!isWaiting && portal.ends_at !== null) this.forget(id);
      return { state: isWaiting ? 'open' : 'ended' };
    }
    const accounts = all.filter(isReadable);
    // The service needs a moment to read a new brokerage itself.
    const isRead = accounts.length > 0 && accounts.every((account) => hasHoldings(account) && hasHistory(account));
    if (isWaiting && !isRead) return { state: 'open' };
    await this.rates.refresh();
    const granted: GrantedAccount[] = [];
    for (const account of accounts.filter(hasHoldings)) granted.push(await this.readAccount(account));
    this.keep(id, connection.id);
    return {
      state: 'granted',
      brokerage: describeBrokerage(connection.brokerage),
      accounts: granted,
      listed: all.filter((each) => !isClosed(each)).map(idOf),
    };
  }

  /** The service forgets everything of a connection that it ends. */
  async endAccess(portalId: string): Promise<boolean> {
    const portal = this.find(portalId);
    // An unanswered question has nothing to end, least of all what it was to repair; and nor has one of several who share a login.
    const hasAccess = portal?.connection_id && portal.ends_at === null && !this.isShared(portal);
    const isEnded = !hasAccess || (await this.client.delete(`/connection/${portal.connection_id}`));
    this.forget(portalId);
    return isEnded;
  }

  /** The browser is back from a portal: tells from which, if that was still open. */
  answered(id: string, { status = '', connection_id: connectionId }: Readonly<Record<string, string | undefined>>): string | undefined {
    const portal = this.find(id);
    if (!portal || portal.ends_at === null) return undefined;
    if (['ABANDONED', 'ERROR'].includes(status)) this.forget(id);
    else if (connectionId) this.context.store.prepare('UPDATE snaptrade_portals SET connection_id = ? WHERE id = ?').run(connectionId, id);
    return id;
  }

  private connections(): Promise<readonly Connection[]> {
    return this.client.get('/authorizations');
  }

  /** Those that can be read. Whoever has withdrawn the keys has ended them all. */
  private async openConnections(): Promise<readonly Connection[]> {
    try {
      return (await this.connections()).filter(({ disabled }) => !disabled);
    } catch (error) {
      if (!(error instanceof SnapTradeRefusal && error.isAboutKeys)) throw error;
      console.error('No brokerage can be read:', error);
      return [];
    }
  }

  /** Whoever closes the portal early doesn't come back here: then it is the one that is new. */
  private choose(portal: Portal, connections: readonly Connection[]): Connection | undefined {
    if (portal.connection_id) return connections.find(({ id }) => id === portal.connection_id);
    return connections.find((each) => this.isFrom(portal, each));
  }

  /** What is new while several users are at a portal may be anyone's: then, and later, only who comes back from there is meant. */
  private isFrom(portal: Portal, { id, brokerage: { slug } }: Connection): boolean {
    const { store } = this.context;
    const candidates = store.prepare(CANDIDATES).all({ id, slug }) as { portalId: string; userId: number }[];
    if (new Set(candidates.map(({ userId }) => userId)).size < 2) return candidates.some(({ portalId }) => portalId === portal.id);
    const exclude = store.prepare("UPDATE snaptrade_portals SET earlier = json_insert(earlier, '$[#]', ?) WHERE id = ?");
    for (const { portalId } of candidates) exclude.run(id, portalId);
    return false;
  }

  private async readAccount(account: ToldAccount): Promise<GrantedAccount> {
    const path = `/accounts/${account.id}`;
    const balances = await this.client.get<ToldBalance[]>(`${path}/balances`);
    const { results: positions } = await this.client.get<{ results: ToldPosition[] }>(`${path}/positions/all`);
    const activities = await this.readActivities(account);
    return describeAccount({ account, balances, positions, activities }, (from, to) => exchangeRate(this.context.store, from, to));
  }

  private async readActivities({ id, sync_status: { transactions } }: ToldAccount): Promise<BrokerageActivity[]> {
    const until = `${transactions?.last_successful_sync} ${dayOf(this.context.now())}`;
    const known = this.histories.get(id);
    if (known?.until === until) return known.activities;
    const told: ToldActivity[] = [];
    let total = 0;
    do {
      const query = { offset: String(told.length), limit: String(PAGE) };
      const page = await this.client.get<{ data: ToldActivity[]; pagination?: { total?: number } }>(`/accounts/${id}/activities`, query);
      if (page.data.length === 0) break;
      told.push(...page.data);
      total = page.pagination?.total ?? 0;
    } while (told.length < total);
    const activities = readHistory(told);
    this.histories.set(id, { until, activities });
    return activities;
  }

  private keep(id: string, connectionId: string): void {
    this.context.store.prepare('UPDATE snaptrade_portals SET connection_id = ?, ends_at = NULL WHERE id = ?').run(connectionId, id);
  }

  /** A brokerage that is connected once more, by the same user or another, keeps its connection. */
  private isShared({ id, connection_id: connectionId }: Portal): boolean {
    const other = this.context.store.prepare('SELECT 1 FROM snaptrade_portals WHERE connection_id = ? AND id <> ? AND ends_at IS NULL');
    return other.get(connectionId, id) !== undefined;
  }

  private now(): number {
    return this.context.now().getTime();
  }

  private find(id: string): Portal | undefined {
    return this.context.store.prepare('SELECT * FROM snaptrade_portals WHERE id = ?').get(id) as Portal | undefined;
  }

  private forget(id: string): void {
    this.context.store.prepare('DELETE FROM snaptrade_portals WHERE id = ?').run(id);
  }
}

function describeBrokerage({ slug, name, display_name: shown }: ToldBrokerage): BrokerageOption {
  return { name: shown || name, slug };
}
