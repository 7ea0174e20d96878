import type { ServerContext } from '#server/core/context';
import { keepRates } from '../exchangeRates';

/** The European Central Bank's, new on every working day. */
const ADDRESS = 'https://www.ecb.europa.eu/stats/eurofxref/eurofxref-daily.xml';
const FRESH_MS = 6 * 3_600_000;
const AGAIN_MS = 25 * 60_000;
const PATIENCE_MS = 10_000;
const RATE = /currency=["']([A-Z]{3})["'] rate=["']([\d.]+)["']/g;

/** Knows what currencies are worth today. Without the bank's word the last one goes on. */
export class DailyRates {
  private nextAt = 0;

  constructor(private readonly context: Pick<ServerContext, 'store' | 'now'>) {}

  async refresh(): Promise<void> {
    const { store, now } = this.context;
    const time = now().getTime();
    if (time < this.nextAt) return;
    this.nextAt = time + AGAIN_MS;
    try {
      const reply = await fetch(ADDRESS, { signal: AbortSignal.timeout(PATIENCE_MS) });
      keepRates(store, new Map([...(await reply.text()).matchAll(RATE)].map(([, code, units]) => [code, Number(units)])));
      this.nextAt = time + FRESH_MS;
    } catch (error) {
      console.error('Exchange rates could not be read; the last ones go on:', error);
    }
  }
}
