import { createHash } from 'node:crypto';
import type { BrokerageOption } from '#domain/brokerages';
import type { ServerContext } from '#server/core/context';
import type { Migration } from '#server/core/database';
import { Refusal } from '#server/core/refusal';
import { randomToken } from '#server/core/secrets';
import { apiOrigin } from '#settings';
import type { BrokerageAggregator, GrantedAccount, PortalReading } from '../aggregator';
import { slotOf } from '../schedule';
import { holdingOf, movePrices } from './shares';

/** An open portal nobody answers frees its place again. */
const PORTAL_MS = 30 * 60_000;
/** Prices of a longer time are made up from its end alone. */
const MOST_MOVES = 48 * 31;

export const portalMigrations: Migration[] = [
  {
    name: 'brokerage-sandbox-1',
    sql: `CREATE TABLE sandbox_portals (
            id TEXT PRIMARY KEY,
            slug TEXT,
            state TEXT NOT NULL DEFAULT 'open',
            ends_at INTEGER NOT NULL
          ) STRICT;`,
  },
  { name: 'brokerage-sandbox-2', sql: 'ALTER TABLE sandbox_portals ADD COLUMN is_last_year_only INTEGER NOT NULL DEFAULT 0' },
  {
    name: 'brokerage-sandbox-3',
    sql: `ALTER TABLE sandbox_portals ADD COLUMN accounts TEXT NOT NULL DEFAULT '';
          -- The half hour whose prices the accounts have.
          ALTER TABLE sandbox_portals ADD COLUMN slot INTEGER NOT NULL DEFAULT 0;`,
  },
];

/** In somebody's own ledger nothing made up may look real. */
export const practice: BrokerageOption = { name: 'Practice brokerage', slug: 'PRACTICE' };
/** On stage nothing else is real either. */
const staged: readonly BrokerageOption[] = [
  { name: 'Alpaca', slug: 'ALPACA' },
  { name: 'Interactive Brokers', slug: 'INTERACTIVE-BROKERS' },
  { name: 'Questrade', slug: 'QUESTRADE' },
  { name: 'Trading 212', slug: 'TRADING212' },
  { name: 'Wealthsimple', slug: 'WEALTHSIMPLE' },
];

export const brokerages = [practice, ...staged];

interface Portal {
  id: string;
  slug: string | null;
  state: 'open' | 'granted' | 'declined' | 'ended';
  ends_at: number;
  is_last_year_only: number;
  accounts: string;
  slot: number;
}

/** Plays the aggregator and its brokerages. */
export class BrokerageSandbox implements BrokerageAggregator {
  readonly isForPractice: boolean;

  constructor(
    private readonly context: ServerContext,
    /** Why real brokerages, which somebody has keys for, aren't there in its place: then nothing made up is on offer. */
    private readonly trouble = '',
  ) {
    this.isForPractice = !context.isStage;
  }

  async brokerages(): Promise<readonly BrokerageOption[]> {
    if (this.trouble) throw new Refusal(this.trouble);
    return this.isForPractice ? [practice] : staged;
  }

  async openPortal(slug: string | null): Promise<{ id: string; url: string }> {
    if (this.trouble) throw new Refusal(this.trouble);
    const id = randomToken();
    this.context.store.prepare('INSERT INTO sandbox_portals (id, slug, ends_at) VALUES (?, ?, ?)').run(id, slug, this.now() + PORTAL_MS);
    return { id, url: `${apiOrigin}/consent/brokerages/${id}` };
  }

  read(): PortalReading {
    return async (id) => {
      const portal = this.question(id);
      const brokerage = brokerages.find(({ slug }) => slug === portal?.slug);
      if (portal?.state !== 'granted' || !brokerage) return { state: portal && portal.state !== 'granted' ? portal.state : 'ended' };
      const accounts = this.accounts(id);
      return { state: 'granted', brokerage, accounts, listed: accounts.map((account) => account.id) };
    };
  }

  async endAccess(portalId: string): Promise<boolean> {
    const end = this.context.store.prepare("UPDATE sandbox_portals SET state = iif(state = 'open', 'declined', 'ended') WHERE id = ?");
    return end.run(portalId).changes > 0;
  }

  /** What the portal asks; null for an address that was never given out. */
  question(id: string): Pick<Portal, 'state' | 'slug'> | null {
    const portal = this.find(id);
    if (!portal) return null;
    return portal.state === 'open' && portal.ends_at <= this.now() ? { ...portal, state: 'ended' } : portal;
  }

  /** The last year alone doesn't tell what was paid in. */
  grant(id: string, slug: string, isLastYearOnly: boolean): void {
    this.context.store
      .prepare(
        "UPDATE sandbox_portals SET state = 'granted', slug = ?, is_last_year_only = ? WHERE id = ? AND state = 'open' AND ends_at > ?",
      )
      .run(slug, Number(isLastYearOnly), id, this.now());
  }

  /** As an answer to the open question: in an old tab it ends nothing that was granted since. */
  decline(id: string): void {
    this.context.store.prepare("UPDATE sandbox_portals SET state = 'declined' WHERE id = ? AND state = 'open'").run(id);
  }

  /** A brokerage that is there from the beginning. */
  host(slug: string, accounts: readonly GrantedAccount[]): string {
    const id = randomToken();
    this.context.store
      .prepare("INSERT INTO sandbox_portals (id, slug, state, ends_at, accounts, slot) VALUES (?, ?, 'granted', 0, ?, ?)")
      .run(id, slug, JSON.stringify(accounts), slotOf(this.context.now()));
    return id;
  }

  /** The accounts behind a granted portal, at today's prices. Whoever connects a brokerage once more finds the same ones there. */
  accounts(id: string): GrantedAccount[] {
    const portal = this.find(id);
    if (!portal) return [];
    const slot = slotOf(this.context.now());
    const known = portal.accounts ? portal : this.latestAt(portal.slug);
    const isHistoryComplete = portal.is_last_year_only === 0;
    let accounts = known ? (JSON.parse(known.accounts) as GrantedAccount[]) : [firstAccount(portal)];
    if (known !== portal) accounts = accounts.map((account) => ({ ...account, isHistoryComplete }));
    for (let next = Math.max((known?.slot ?? slot) + 1, slot - MOST_MOVES); next <= slot; next += 1)
      accounts = accounts.map((each) => movePrices(each, next));
    return this.keep(id, accounts);
  }

  keep(id: string, accounts: GrantedAccount[]): GrantedAccount[] {
    this.context.store
      .prepare('UPDATE sandbox_portals SET accounts = ?, slot = ? WHERE id = ?')
      .run(JSON.stringify(accounts), slotOf(this.context.now()), id);
    return accounts;
  }

  private now(): number {
    return this.context.now().getTime();
  }

  private latestAt(slug: string | null): Portal | undefined {
    const latest = this.context.store.prepare("SELECT * FROM sandbox_portals WHERE slug = ? AND accounts <> '' ORDER BY rowid DESC");
    return latest.get(slug) as Portal | undefined;
  }

  private find(id: string): Portal | undefined {
    return this.context.store.prepare('SELECT * FROM sandbox_portals WHERE id = ?').get(id) as Portal | undefined;
  }
}

/** A little more or less of the same few shares, so that two accounts differ. */
function firstAccount({ id, slug }: Portal): GrantedAccount {
  const [luck = 0] = createHash('sha256').update(id).digest();
  const size = 1 + (luck % 5);
  return {
    id: `${slug}-1`,
    label: `${brokerages.find((each) => each.slug === slug)?.name} account`,
    currency: 'GBP',
    cashPence: 12_050 * size,
    isHistoryComplete: true,
    holdings: [
      holdingOf('VWRL', 6 * size, 55_300 * size),
      holdingOf('AAPL', 2 * size, 31_000 * size),
      holdingOf('SAP', size, 19_900 * size),
    ],
    activities: [],
  };
}
