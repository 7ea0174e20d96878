import type { UserConfig } from '#domain/config';
import { fromPence, toPence, type Pence } from '#domain/money';
import type { ResourceName } from '#domain/resources';
import { FinancialState } from './financialState';

/**
 * What the page last read or sent of everything it saves whole. It goes along with a save: what differs from it is what
 * this page changed, and the server leaves the rest as others made it since.
 */
export const known: Partial<Record<ResourceName, object>> = {};

export function noteKnown(name: ResourceName, value: object): void {
  known[name] = structuredClone(value);
}

/** Settings are sent in part; those that are not sent stay known as they were. */
export function noteKnownSettings(part: UserConfig): void {
  const before = (known.config ?? {}) as UserConfig;
  const groups = {
    interface: { ...before.interface, ...part.interface },
    notifications: { ...before.notifications, ...part.notifications },
  };
  noteKnown('config', { ...before, ...part, ...groups });
}

export function getKnown(name: ResourceName): object | undefined {
  // An appearance is only ever sent because somebody chose it.
  return name === 'config' && known.config ? { ...known.config, deskAppearance: undefined } : known[name];
}

/** For payments out of a fund, which change it on the server without a save: the next save must not change it again. */
export function moveFundDeposit(fund: string, pence: Pence): void {
  const lists: { DEPOSITS?: Record<string, number> }[] = [FinancialState.SINKING_FUND, known.sinkingFunds ?? {}];
  for (const { DEPOSITS } of lists) if (DEPOSITS) DEPOSITS[fund] = fromPence(toPence(Number(DEPOSITS[fund]) || 0) + pence);
}
