import { randomUUID } from 'node:crypto';
import { followTransfers, newestActivity } from '#server/bankPayments/followTransfers';
import { cutName, type OwnPayment } from '#server/bankPayments/ownPayments';
import { startWork } from '#server/bankPayments/work';
import { tellOfLink, tellPracticeEnded } from '#server/consent/realServices';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import type { Migration } from '#server/core/database';
import { Refusal } from '#server/core/refusal';
import type { BrokerageAggregator, GrantedPortal, PortalReading } from './aggregator';
import { recordMovedCapital } from './capital';
import { readAccounts, removeAccounts } from './portfolio';
import { removeClosed, takeOverAccounts } from './reading';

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
  {
    name: 'brokerage-links-2',
    // The accounts that it has shown last, as JSON: joint ones may belong to another link.
    sql: "ALTER TABLE brokerage_links ADD COLUMN shown TEXT NOT NULL DEFAULT '[]'",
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
  private lastReading = Promise.resolve();

  constructor(
    private readonly context: ServerContext,
    private readonly aggregator: BrokerageAggregator,
  ) {}

  list(userId: number): Link[] {
    return this.context.store.prepare(`${SELECT} WHERE user_id = ? ORDER BY at, id`).all(userId) as Link[];
  }

  async open(userId: number, slug: string | null, repairs: Link | null = null): Promise<string> {
    if (slug !== null && !(await this.aggregator.brokerages()).some((each) => each.slug === slug))
      throw new Refusal(
        this.aggregator.isForPractice
          ? 'Real brokerages need Lumeto to be started with keys for SnapTrade.'
          : 'This brokerage is not supported.',
      );
    this.unanswered(userId, slug, repairs);
    const portal = await this.aggregator.openPortal(slug, repairs?.portalId ?? null);
    const { result: replaced } = this.context.changes.commit(userId, (raise) => {
      const old = this.unanswered(userId, slug, repairs);
      if (old) this.drop(old);
      this.context.store
        .prepare("INSERT INTO brokerage_links (id, user_id, portal_id, state, slug, repairs, at) VALUES (?, ?, ?, 'reserved', ?, ?, ?)")
        .run(randomUUID(), userId, portal.id, slug ?? '', repairs?.id ?? null, this.context.now().toISOString());
      raise('portfolio');
      return old;
    });
    if (replaced) await this.close(replaced.portalId);
    return portal.url;
  }

  async repair(userId: number, id: string): Promise<string> {
    const link = this.own(userId, id);
    if (link.state !== 'attention') throw new Refusal('This brokerage is connected already.');
    return this.open(userId, link.slug, link);
  }

  /** What was paid into its accounts goes back to the main account with them, but for joint ones that another link shows. */
  async remove(userId: number, id: string): Promise<object> {
    const link = this.own(userId, id);
    const isEnded = await this.aggregator.endAccess(link.portalId);
    const versions = this.commit(link, () => this.drop(link));
    if (!isEnded)
      tellOfLink(this.context, link, 'brokerage', {
        title: `${link.name} is disconnected from Lumeto alone`,
        message:
          'SnapTrade can still read it, as Lumeto has no keys that are accepted there. End the connection at dashboard.snaptrade.com.',
      });
    return versions;
  }

  /** Brings a link to where its portal is. One at a time: an older answer would take back a newer one. */
  settle(portalId: string, read: PortalReading = this.aggregator.read()): Promise<void> {
    const settled = this.lastReading.then(() => this.settleNext(portalId, read));
    this.lastReading = settled.catch(() => {});
    return settled;
  }

  private async settleNext(portalId: string, read: PortalReading): Promise<void> {
    const portal = await read(portalId);
    const link = this.context.store.prepare(`${SELECT} WHERE portal_id = ?`).get(portalId) as Link | undefined;
    if (!link) return;
    if (portal.state === 'granted') return this.takeOver(link, portal);
    if (link.state === 'reserved' && portal.state !== 'open') this.commit(link, () => this.drop(link));
    if (link.state !== 'connected') return;
    this.commit(link, () => {
      this.context.store.prepare("UPDATE brokerage_links SET state = 'attention' WHERE id = ?").run(link.id);
      this.passOn(link.userId);
    });
    tellOfLink(this.context, link, 'brokerage', {
      title: `${link.name} can’t be read any more`,
      message: 'What it holds counts as it was last. Reconnect it in the settings, under Connections.',
    });
  }

  /** Access may also come back by itself, when somebody has let Lumeto in again elsewhere. */
  private async takeOver(link: Link, portal: GrantedPortal): Promise<void> {
    const { slug, name } = portal.brokerage;
    const replaced: Link[] = [];
    let closed: string[] = [];
    let twice = { left: 0, asked: 0, typed: [] as OwnPayment[] };
    const newest = newestActivity(this.context.store);
    this.commit(link, (raise) => {
      this.context.store
        .prepare("UPDATE brokerage_links SET state = 'connected', slug = ?, name = ?, repairs = NULL, shown = ? WHERE id = ?")
        .run(slug, name, JSON.stringify(portal.accounts.map(({ id }) => id)), link.id);
      if (link.state === 'reserved') replaced.push(...this.list(link.userId).filter((other) => this.inherit(link, other, portal)));
      this.passOn(link.userId);
      closed = removeClosed(this.context.store, link, portal);
      const hasNews = takeOverAccounts(this.context, link, portal);
      twice = followTransfers(startWork(this.context, link.userId, raise), { after: newest });
      return hasNews || link.state !== 'connected' || replaced.length > 0 || closed.length > 0;
    });
    for (const label of closed)
      tellOfLink(this.context, link, 'brokerage', {
        title: `${name} has closed “${label}”`,
        message:
          'It no longer counts, and what was paid in is back in your main account. If you got more or less than that, add the difference to your ledger.',
      });
    const isFirst = link.state === 'reserved';
    if (isFirst && twice.asked > 0)
      tellOfLink(this.context, link, 'brokerage', {
        title: `${name} counts what you paid in`,
        message: 'Your ledger may count it as well. Reconciliation asks you about it, so that nothing counts twice.',
        destination: 'reconciliation',
      });
    // Month by month the same sum may be anybody's.
    const typed = twice.typed.filter(({ named }) => named.length > 0 || isFirst);
    if (typed.length > 0) {
      const names = new Set(typed.map(({ payee, named }) => `“${named.length > 0 ? cutName(name) : payee}”`));
      tellOfLink(this.context, link, 'brokerage', {
        title: `What you paid into ${name} may count twice`,
        message: `${name} counts deposits and withdrawals by itself. ${typed.length === 1 ? 'One of them stands' : `${typed.length} of them stand`} in your ledger as well: search all its months for ${[...names].join(' and ')}, and delete what only moved money.`,
        destination: '',
      });
    }
    for (const { portalId } of replaced) await this.close(portalId);
  }

  /**
   * A link that has just been granted takes over what it repairs, and whatever else it shows. Answers whether nothing is
   * left of the other link. What was confirmed before access was lost is for the user to restore.
   */
  private inherit(link: Link, other: Link, { accounts }: GrantedPortal): boolean {
    if (other.id === link.id) return false;
    const isRepaired = other.id === link.repairs;
    const isLost = other.state === 'attention';
    const { store } = this.context;
    const { changes } = store
      .prepare(
        `UPDATE brokerage_accounts
         SET link_id = @to, earlier_pence = iif(@isLost, coalesce(applied_pence, earlier_pence), earlier_pence),
             applied_pence = iif(@isLost, NULL, applied_pence)
         WHERE link_id = @from AND (@isRepaired OR source_id IN (SELECT value FROM json_each(@seen)))`,
      )
      .run({
        from: other.id,
        to: link.id,
        isLost: Number(isLost),
        isRepaired: Number(isRepaired),
        seen: JSON.stringify(accounts.map(({ id }) => id)),
      });
    const isEmpty = !store.prepare('SELECT 1 FROM brokerage_accounts WHERE link_id = ?').get(other.id);
    if (!isRepaired && (changes === 0 || !isEmpty)) return false;
    this.drop(other);
    return true;
  }

  /** Portals that nobody answers free their place again. */
  settleReserved(): Promise<void> {
    return this.settleAll('reserved');
  }

  /** Brings what all linked accounts hold up to date, and finds out which brokerages let nobody in any more. */
  readLinked(): Promise<void> {
    return this.settleAll('connected', 'attention');
  }

  /** Ends links to made-up brokerages that aren't on offer any more: those that bear a real name, and all once there are keys for real ones. */
  endPractice(offered: readonly string[]): void {
    const links = this.context.store
      .prepare(`${SELECT} WHERE portal_id IN (SELECT id FROM sandbox_portals) AND slug NOT IN (SELECT value FROM json_each(?))`)
      .all(JSON.stringify(offered)) as Link[];
    for (const link of links) {
      this.commit(link, () => this.drop(link));
      if (link.state !== 'reserved')
        tellPracticeEnded(
          this.context,
          link,
          'brokerage',
          'and what it held no longer counts in your net worth. Its dividends and fees in your ledger stay until you delete them.',
        );
    }
  }

  private async settleAll(...states: Link['state'][]): Promise<void> {
    const portals = this.context.store
      .prepare('SELECT portal_id FROM brokerage_links WHERE state IN (SELECT value FROM json_each(?))')
      .pluck()
      .all(JSON.stringify(states)) as string[];
    const read = this.aggregator.read();
    for (const portalId of portals)
      await this.settle(portalId, read).catch((error: unknown) =>
        console.error('A brokerage could not be read; it is tried again:', error),
      );
  }

  /** Work that answers false has changed nothing but prices. */
  private commit(link: Link, work: (raise: Raise) => unknown): object {
    const { changes, store } = this.context;
    return changes.commit(
      link.userId,
      (raise) => {
        const before = readAccounts(store, link.userId);
        raise('portfolio');
        if (work(raise) === false) return;
        recordMovedCapital(this.context, link.userId, before);
        raise('transactions', 'bankSync');
      },
      SOURCE,
    ).resourceVersions;
  }

  private drop({ id, userId }: Pick<Link, 'id' | 'userId'>): void {
    const { store } = this.context;
    // Then it is nobody's heir.
    store.prepare("UPDATE brokerage_links SET state = 'reserved' WHERE id = ?").run(id);
    this.passOn(userId);
    removeAccounts(store, userId, store.prepare('SELECT id FROM brokerage_accounts WHERE link_id = ?').pluck().all(id) as string[]);
    store.prepare('DELETE FROM brokerage_links WHERE id = ?').run(id);
  }

  /** A joint account stays as it was confirmed: where its login is lost or gone, it belongs to another that shows it. */
  private passOn(userId: number): void {
    this.context.store.prepare(PASS_ON).run({ userId });
  }

  /** Nothing depends on it any more. */
  private async close(portalId: string): Promise<void> {
    await this.aggregator
      .endAccess(portalId)
      .catch((error: unknown) => console.error('Access that is of no use any more could not be ended:', error));
  }

  private own(userId: number, id: string): Link {
    const link = this.list(userId).find((each) => each.id === id.toLowerCase());
    if (!link) throw new Refusal('This brokerage connection no longer exists.');
    return link;
  }

  /** The user's own unanswered portal that a new one takes the place of; refuses when there is no place at all. */
  private unanswered(userId: number, slug: string | null, repairs: Link | null): Link | undefined {
    const others = this.list(userId).filter(({ id }) => id !== repairs?.id);
    const reserved = others.filter(({ state }) => state === 'reserved');
    const same = reserved.find((link) => link.slug === (slug ?? '') && link.repairs === (repairs?.id ?? null));
    if (same || others.length < MOST_LINKS) return same;
    if (reserved.length === 0) throw new Refusal('You can connect up to five brokerages. Disconnect one to add another.');
    return reserved[0];
  }
}

const SELECT = 'SELECT id, user_id AS userId, portal_id AS portalId, state, slug, name, repairs, at FROM brokerage_links';

/** Better to a link that works and shows the account, then to its own, and last to one that showed it before access was lost. */
const PASS_ON = `
  UPDATE brokerage_accounts SET link_id = coalesce(
    (SELECT heir.id FROM brokerage_links AS heir LEFT JOIN json_each(heir.shown) AS account ON account.value = source_id
     WHERE heir.user_id = @userId AND heir.state <> 'reserved' AND (account.value IS NOT NULL OR heir.id = link_id)
     ORDER BY heir.state = 'connected' AND account.value IS NOT NULL DESC, heir.id = link_id DESC LIMIT 1),
    link_id)
  WHERE user_id = @userId`;
