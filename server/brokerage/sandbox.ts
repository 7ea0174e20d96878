import { createHash, randomUUID } from 'node:crypto';
import type { BrokerageOption } from '#domain/brokerages';
import type { ServerContext } from '#server/core/context';
import type { Migration } from '#server/core/database';
import { randomToken } from '#server/core/secrets';
import { settings } from '#settings';
import type { BrokerageAggregator, GrantedAccount, PortalState } from './aggregator';
import { holdingOf } from './shares';

/** An open portal nobody answers frees its place again. */
const PORTAL_MS = 30 * 60_000;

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
];

export const brokerages: readonly BrokerageOption[] = [
  { name: 'Alpaca', slug: 'ALPACA' },
  { name: 'Interactive Brokers', slug: 'INTERACTIVE-BROKERS' },
  { name: 'Questrade', slug: 'QUESTRADE' },
  { name: 'Trading 212', slug: 'TRADING212' },
  { name: 'Wealthsimple', slug: 'WEALTHSIMPLE' },
];

/** Plays the aggregator and its brokerages. */
export class BrokerageSandbox implements BrokerageAggregator {
  constructor(private readonly context: ServerContext) {}

  async brokerages(): Promise<readonly BrokerageOption[]> {
    return brokerages;
  }

  async openPortal(slug: string | null): Promise<{ id: string; url: string }> {
    const id = randomToken();
    this.context.store.prepare('INSERT INTO sandbox_portals (id, slug, ends_at) VALUES (?, ?, ?)').run(id, slug, this.now() + PORTAL_MS);
    return { id, url: `https://${settings.snapTradePortalHost}/consent/brokerages/${id}` };
  }

  async readPortal(id: string): Promise<PortalState> {
    const portal = this.find(id);
    const brokerage = brokerages.find(({ slug }) => slug === portal?.slug);
    if (portal?.state === 'granted' && brokerage)
      return { state: 'granted', brokerage, accounts: [account(brokerage, id, !portal.is_last_year_only)] };
    if (portal?.state === 'open') return { state: portal.ends_at > this.now() ? 'open' : 'ended' };
    return { state: portal?.state === 'declined' ? 'declined' : 'ended' };
  }

  async endAccess(portalId: string): Promise<void> {
    this.context.store.prepare("UPDATE sandbox_portals SET state = iif(state = 'open', 'declined', 'ended') WHERE id = ?").run(portalId);
  }

  /** What the portal asks; null for an address that was never given out. */
  question(id: string): { state: string; slug: string | null } | null {
    return this.find(id) ?? null;
  }

  /** The last year alone doesn't tell what was paid in. */
  grant(id: string, slug: string, isLastYearOnly: boolean): void {
    this.context.store
      .prepare("UPDATE sandbox_portals SET state = 'granted', slug = ?, is_last_year_only = ? WHERE id = ? AND state = 'open'")
      .run(slug, Number(isLastYearOnly), id);
  }

  private now(): number {
    return this.context.now().getTime();
  }

  private find(id: string): { slug: string | null; state: string; ends_at: number; is_last_year_only: number } | undefined {
    return this.context.store.prepare('SELECT * FROM sandbox_portals WHERE id = ?').get(id) as ReturnType<BrokerageSandbox['find']>;
  }
}

/** A little more or less of the same few shares, so that two accounts differ. */
function account(brokerage: BrokerageOption, portalId: string, isHistoryComplete: boolean): GrantedAccount {
  const [luck = 0] = createHash('sha256').update(portalId).digest();
  const size = 1 + (luck % 5);
  return {
    id: randomUUID(),
    label: `${brokerage.name} account`,
    currency: 'GBP',
    cashPence: 12_050 * size,
    isHistoryComplete,
    holdings: [
      holdingOf('VWRL', 6 * size, 55_300 * size),
      holdingOf('AAPL', 2 * size, 31_000 * size),
      holdingOf('SAP', size, 19_900 * size),
    ],
  };
}
