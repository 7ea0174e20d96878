import { expect, test } from 'vitest';
import type { TrackedSubscription } from '#domain/ledger/entry';
import { SubscriptionList } from './subscriptionList';

const item = (merchant: string, state: TrackedSubscription['state'] = 'tracked') =>
  ({
    key: merchant,
    merchant,
    state,
    lastAmount: 10,
    monthlyAmount: 10,
    lastSeenDate: '01/01/2027',
    transactionId: 1,
  }) as TrackedSubscription;

test('a subscription that goes elsewhere leaves the focus on nothing that cancels the next one', () => {
  const place = Object.assign(document.createElement('div'), { id: 'subscriptionList' });
  document.body.append(place);
  const list = new SubscriptionList((badge) => badge.focus());
  const focused = () =>
    document.activeElement?.closest<HTMLElement>('.rowContainer')?.innerText.includes('Disney') && document.activeElement;
  list.render([item('Netflix'), item('Disney')]);
  place.querySelector<HTMLElement>('.subscriptionIndicator')!.focus();
  list.render([item('Disney')]);
  expect(focused()).toHaveProperty('ariaLabel', 'Actions for Disney, £10.00');
  place.querySelector<HTMLElement>('.subscriptionIndicator')!.focus();
  list.render([item('Disney', 'cancelled')]);
  expect((focused() as HTMLElement).matches('.subscriptionIndicator')).toBe(true);
  place.remove();
});
