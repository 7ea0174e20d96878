import { randomUUID } from 'node:crypto';
import { dayOf } from '#domain/dates';
import type { Pence } from '#domain/money';
import type { BrokerageActivity, GrantedAccount } from '../aggregator';

/** What can happen in a made-up account, with the words for it. */
export const events = {
  deposit: 'Pay it in',
  withdrawal: 'Pay it out',
  dividend: 'Pay a dividend',
  fee: 'Charge a fee',
  correction: 'Find out that shares cost more',
  relabelling: 'Call the last payment something else',
} as const;
export type StagedEvent = keyof typeof events;

/** The account after one more event. */
export function happen(account: GrantedAccount, event: StagedEvent, pence: Pence, now: Date): GrantedAccount {
  const { activities, holdings } = account;
  const [first, ...others] = holdings;
  if (event === 'correction')
    return first ? { ...account, holdings: [{ ...first, costPence: first.costPence + pence }, ...others] } : account;
  if (event === 'relabelling') {
    const last = activities.at(-1);
    if (!last) return account;
    return { ...account, activities: [...activities.slice(0, -1), { ...last, type: last.type === 'dividend' ? 'interest' : 'dividend' }] };
  }
  const isOut = event === 'withdrawal' || event === 'fee';
  const activity: BrokerageActivity = {
    id: randomUUID(),
    type: event,
    day: dayOf(now),
    pence: isOut ? -pence : pence,
    symbol: event === 'dividend' ? (first?.ticker ?? '') : '',
  };
  return { ...account, cashPence: account.cashPence + activity.pence, activities: [...activities, activity] };
}
