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
  correction: 'Add it to the last payment',
  relabelling: 'Call the last payment something else',
} as const;
export type StagedEvent = keyof typeof events;

/** The account after one more event. */
export function happen(account: GrantedAccount, event: StagedEvent, pence: Pence, now: Date): GrantedAccount {
  const { activities, holdings, cashPence } = account;
  const earlier = activities.slice(0, -1);
  const last = activities.at(-1);
  if (event === 'correction')
    return last ? { ...account, cashPence: cashPence + pence, activities: [...earlier, { ...last, pence: last.pence + pence }] } : account;
  if (event === 'relabelling')
    return last ? { ...account, activities: [...earlier, { ...last, type: last.type === 'dividend' ? 'interest' : 'dividend' }] } : account;
  const isOut = event === 'withdrawal' || event === 'fee';
  const activity: BrokerageActivity = {
    id: randomUUID(),
    type: event,
    day: dayOf(now),
    pence: isOut ? -pence : pence,
    symbol: event === 'dividend' ? (holdings[0]?.ticker ?? '') : '',
  };
  return { ...account, cashPence: cashPence + activity.pence, activities: [...activities, activity] };
}
