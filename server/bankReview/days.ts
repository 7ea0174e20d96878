import type { Day } from '#domain/dates';
import type { IsoDate } from '#server/banks/aggregator';
import type { StoredRecord } from '#server/banks/records';
import { DAY_MS } from '#server/core/time';

export function dayOfIso(date: IsoDate): Day {
  return Number(date.replaceAll('-', ''));
}

/** The day under which a payment stands in the ledger. */
export function ledgerDate({ confirmedOn, pendingOn, bookedOn }: StoredRecord): IsoDate {
  return confirmedOn ?? pendingOn ?? bookedOn;
}

/** Days from one date to a later one. */
export function daysFrom(earlier: IsoDate, later: IsoDate): number {
  return Math.round((Date.parse(later) - Date.parse(earlier)) / DAY_MS);
}
