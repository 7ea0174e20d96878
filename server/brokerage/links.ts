import { randomUUID } from 'node:crypto';
import type { BrokerageOption } from '#domain/brokerages';
import type { Pence } from '#domain/money';
import type { ServerContext } from '#server/core/context';
import type { Migration } from '#server/core/database';
import { Refusal } from '#server/core/refusal';
import type { BrokerageAggregator } from './aggregator';
import { investedIn, recordMovedCapital } from './capital';
import { convertAccount, currencyOf } from './exchange';
import { addAccount, forgetGains, readAccounts } from './portfolio';

export const MOST_LINKS = 5;
/** Clients refresh their lists of brokerages on this word. */
const SOURCE = 'snaptrade';

export const linkMigrations: Migration[] = [
  {
    name: 'brokerage-links-1',
    sql: `CREATE TABLE brokerage_links (
            id TEXT PRIMARY KEY,
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            portal_id TEXT NOT NULL UNIQUE,
            state TEXT NOT NULL CHECK (state IN ('reserved', 'connected', 'attention')),
            slug TEXT NOT NULL DEFAULT '',
            name TEXT NOT NULL DEFAULT '',
            -- The link that this one repairs when the portal succeeds.
            repairs TEXT REFERENCES brokerage_links ON DELETE CASCADE,
            at TEXT NOT NULL
          ) STRICT;
          CREATE INDEX brokerage_links_by_user ON brokerage_links (user_id);
          ALTER TABLE brokerage_accounts ADD COLUMN link_id TEXT REFERENCES brokerage_links ON DELETE CASCADE;
          -- What was confirmed before the link was lost.
          ALTER TABLE brokerage_accounts ADD COLUMN earlier_pence INTEGER;`,
  },
];

interface Link {
  id: string;
  userId: number;
  portalId: string;
  state: 'reserved' | 'connected' | 'attention';
  slug: string;
  name: string;
  repairs: string | null;
  at: string;
}

/** Brokerages the user lets Lumeto read. */
export class BrokerageLinks {
  constructor(
    private readonly context: ServerContext,
    private readonly aggregator: BrokerageAggregator,
  ) {}

  list(userId: number): Link[] {
    return this.context.store.prepare(`${SELECT} WHERE user_id = ? ORDER BY at, id`).all(userId) as Link[];
  }

  async open(userId: number, slug: string | null, repairs: string | null = null): Promise<string> {
    if (slug !== null && !(await this.aggregator.brokerages()).some((each) => each.slug === slug))
      throw new Refusal('This brokerage is not supported.');
    this.checkRoom(userId, repairs);
    const portal = await this.aggregator.openPortal(slug);
    this.context.changes.commit(userId, (raise) => {
      this.checkRoom(userId, repairs);
      this.context.store
        .prepare("INSERT INTO brokerage_links (id, user_id, portal_id, state, repairs, at) VALUES (?, ?, ?, 'reserved', ?, ?)")
        .run(randomUUID(), userId, portal.id, repairs, this.context.now().toISOString());
      raise('portfolio');
    });
    return portal.url;
  }

  async repair(userId: number, id: string): Promise<string> {
    const link = this.own(userId, id);
    if (link.state !== 'attention') throw new Refusal('This brokerage is connected already.');
    return this.open(userId, link.slug, link.id);
  }

  /** The confirmed capital of its accounts goes back to the main account with them. */
  async remove(userId: number, id: string): Promise<object> {
    const link = this.own(userId, id);
    await this.aggregator.endAccess(link.portalId);
    return this.commit(link, () => {
      this.drop(link.id);
      forgetGains(this.context.store, userId);
    });
  }

  /** Brings a link to where its portal is. */
  async settle(portalId: string): Promise<void> {
    const portal = await this.aggregator.readPortal(portalId);
    const link = this.context.store.prepare(`${SELECT} WHERE portal_id = ?`).get(portalId) as Link | undefined;
    if (!link) return;
    const { store } = this.context;
    if (link.state === 'reserved' && portal.state === 'granted') {
      const { slug, name } = portal.brokerage;
      this.commit(link, () => {
        store
          .prepare("UPDATE brokerage_links SET state = 'connected', slug = ?, name = ?, repairs = NULL WHERE id = ?")
          .run(slug, name, link.id);
        const earlier = link.repairs ? this.dropForRepair(link.repairs) : new Map<string, Pence>();
        const currency = currencyOf(store, link.userId);
        for (const granted of portal.accounts) {
          const account = convertAccount(granted, currency);
          // An amount from before a repair is for the user to restore.
          const isVerified = account.isHistoryComplete && !earlier.has(account.label);
          addAccount(store, link.userId, { ...account, appliedPence: isVerified ? investedIn(account) : null });
          if (isVerified) forgetGains(store, link.userId);
          store
            .prepare('UPDATE brokerage_accounts SET link_id = ?, earlier_pence = ? WHERE id = ?')
            .run(link.id, earlier.get(account.label) ?? null, account.id);
        }
      });
    }
    if (link.state === 'reserved' && (portal.state === 'declined' || portal.state === 'ended')) this.commit(link, () => this.drop(link.id));
    if (link.state === 'connected' && portal.state !== 'granted')
      this.commit(link, () => store.prepare("UPDATE brokerage_links SET state = 'attention' WHERE id = ?").run(link.id));
  }

  /** Portals that nobody answers free their place again. */
  async settleReserved(): Promise<void> {
    const reserved = this.context.store.prepare("SELECT portal_id FROM brokerage_links WHERE state = 'reserved'").pluck().all() as string[];
    for (const portalId of reserved)
      await this.settle(portalId).catch((error: unknown) => console.error('A brokerage could not be looked at; it is tried again:', error));
  }

  private commit(link: Link, work: () => void): object {
    return this.context.changes.commit(
      link.userId,
      (raise) => {
        const before = readAccounts(this.context.store, link.userId);
        work();
        recordMovedCapital(this.context, link.userId, before);
        raise('portfolio', 'transactions', 'bankSync');
      },
      SOURCE,
    ).resourceVersions;
  }

  private dropForRepair(id: string): Map<string, Pence> {
    const accounts = this.context.store.prepare(
      'SELECT label, applied_pence FROM brokerage_accounts WHERE link_id = ? AND applied_pence IS NOT NULL',
    );
    const applied = new Map(accounts.raw().all(id) as [string, Pence][]);
    this.drop(id);
    return applied;
  }

  private drop(id: string): void {
    this.context.store.prepare('DELETE FROM brokerage_links WHERE id = ?').run(id);
  }

  private own(userId: number, id: string): Link {
    const link = this.list(userId).find((each) => each.id === id.toLowerCase());
    if (!link) throw new Refusal('This brokerage connection no longer exists.');
    return link;
  }

  private checkRoom(userId: number, repairs: string | null): void {
    if (this.list(userId).filter(({ id }) => id !== repairs).length >= MOST_LINKS)
      throw new Refusal('You can connect up to five brokerages. Disconnect one to add another.');
  }
}

/** Puts accounts that came without a portal under a brokerage of their own. */
export function linkLooseAccounts({ store, now }: ServerContext, userId: number, { name, slug }: BrokerageOption): void {
  const id = randomUUID();
  store
    .prepare("INSERT INTO brokerage_links (id, user_id, portal_id, state, slug, name, at) VALUES (?, ?, ?, 'connected', ?, ?, ?)")
    .run(id, userId, id, slug, name, now().toISOString());
  store.prepare('UPDATE brokerage_accounts SET link_id = ? WHERE user_id = ? AND link_id IS NULL').run(id, userId);
}

const SELECT = 'SELECT id, user_id AS userId, portal_id AS portalId, state, slug, name, repairs, at FROM brokerage_links';
