import type { SyncEstimate } from '#domain/brokerages';
import { dayOf, daysBetween } from '#domain/dates';

/** Null for an estimate that tells no time although it should. */
export function readSyncEstimate(estimate: SyncEstimate | null | undefined): SyncEstimate | null {
  const { status, serverTime, expectedAt } = estimate ?? {};
  const isTold = (time: string | null | undefined) => Number.isFinite(Date.parse(time ?? ''));
  if (!estimate || !isTold(serverTime)) return null;
  if (status === 'unavailable') return estimate;
  return (status === 'estimated' || status === 'waiting') && isTold(expectedAt) ? estimate : null;
}

/** Until the update is due; the server's clock decides, carried on by the time since it was read. */
export function msUntilUpdate({ serverTime, expectedAt }: SyncEstimate, elapsedMs: number): number {
  return Date.parse(expectedAt ?? '') - Date.parse(serverTime) - elapsedMs;
}

export interface SyncText {
  title: string;
  description?: string;
}

export function describeSyncEstimate(estimate: SyncEstimate | null, { elapsedMs = 0, isLoading = false } = {}): SyncText {
  if (!estimate && isLoading) return { title: 'Checking sync time', description: 'Fetching the latest estimate from your brokerage.' };
  if (!estimate || estimate.status === 'unavailable') {
    return { title: 'Time unavailable', description: 'The next update time is not available yet. Check back shortly.' };
  }
  if (estimate.status === 'waiting' || msUntilUpdate(estimate, elapsedMs) <= 0) {
    return { title: 'Waiting for brokerage', description: 'Your portfolio will update automatically when new data is available.' };
  }
  const expected = new Date(estimate.expectedAt ?? '');
  const time = expected.toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' });
  return { title: `${dayWord(expected, new Date(Date.parse(estimate.serverTime) + elapsedMs))} ${time}` };
}

function dayWord(day: Date, today: Date): string {
  const daysAhead = daysBetween(dayOf(today), dayOf(day));
  if (daysAhead <= 0) return 'Around';
  return daysAhead === 1 ? 'Tomorrow' : day.toLocaleDateString('en-GB', { weekday: 'long' });
}
