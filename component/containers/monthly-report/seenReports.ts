import type { LumetoService } from '#core/service/lumetoService';
import { isTourActive } from '#core/service/tourGate';
import { getStored, tryStored } from '#core/state/storage';
import type { MonthlyReportMonth } from '#domain/monthlyReport';

type Period = Pick<MonthlyReportMonth, 'year' | 'month' | 'seenAt'>;

const keyOf = ({ year, month }: Pick<Period, 'year' | 'month'>) => `monthlyReport.seen.${year}-${String(month).padStart(2, '0')}`;

/** Which months the user has looked at: here at once, and on the server for their other devices. */
export class SeenReports {
  readonly #sending = new Set<string>();

  constructor(private readonly service: LumetoService) {}

  has(period: Period): boolean {
    return Boolean(period.seenAt) || getStored(keyOf(period)) === 'true';
  }

  /** Puts what this device and the server know together. */
  synchronise(months: readonly MonthlyReportMonth[]): void {
    for (const month of months) if (this.has(month)) this.mark(month);
  }

  /** The tour's samples are no reports of the user's. */
  mark(period: Period): void {
    if (isTourActive()) return;
    tryStored(keyOf(period), 'true');
    if (!period.seenAt) void this.#send(period);
  }

  async #send(period: Period): Promise<void> {
    const key = keyOf(period);
    if (this.#sending.has(key)) return;
    this.#sending.add(key);
    try {
      const reply = await this.service.markMonthlyReportSeen(period.year, period.month);
      if (reply.success) period.seenAt = reply.seenAt ?? new Date().toISOString();
    } catch (failure) {
      console.error('Failed to mark monthly report as seen', failure);
    } finally {
      this.#sending.delete(key);
    }
  }
}
