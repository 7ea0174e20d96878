import { takeRates } from '../exchange';

/** The European Central Bank's, new on every working day. */
const ADDRESS = 'https://www.ecb.europa.eu/stats/eurofxref/eurofxref-daily.xml';
const FRESH_MS = 6 * 3_600_000;
const PATIENCE_MS = 10_000;
const RATE = /currency=["']([A-Z]{3})["'] rate=["']([\d.]+)["']/g;

/** Knows what currencies are worth today. Without the bank's word the last one goes on. */
export class DailyRates {
  private readAt = -Infinity;

  constructor(private readonly now: () => Date) {}

  async refresh(): Promise<void> {
    const time = this.now().getTime();
    if (time - this.readAt < FRESH_MS) return;
    try {
      const reply = await fetch(ADDRESS, { signal: AbortSignal.timeout(PATIENCE_MS) });
      const rates = [...(await reply.text()).matchAll(RATE)].map(([, code, units]) => [code, Number(units)] as const);
      if (rates.length === 0) throw new Error(`The reply (${reply.status}) has none`);
      takeRates(Object.fromEntries(rates));
      this.readAt = time;
    } catch (error) {
      console.error('Exchange rates could not be read; the last ones go on:', error);
    }
  }
}
