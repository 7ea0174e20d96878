import { normaliseSpendingBuckets, SUBSCRIPTION } from '#domain/config';
import { dayOf } from '#domain/dates';
import type { SubscriptionTrackingReply } from '#domain/ledger/replies';
import { readConfig } from '#server/config/config';
import type { ServerContext } from '#server/core/context';
import { isTextList } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import type { Routes } from '#server/core/routes';
import { ledgerBook } from './book';
import { subscriptionFlags, subscriptions, type SubscriptionChoice } from './engines/subscriptions';
import { findEntry } from './entries';
import { chooseSubscription, readSubscriptionChoices } from './subscriptionChoices';

const CHOICES: readonly unknown[] = ['track', 'cancel', 'remove'] satisfies SubscriptionChoice['choice'][];

const MOST_IMPORTS_SEEN = 100;

export function subscriptionRoutes(routes: Routes, context: ServerContext): void {
  const { store } = context;

  const tracking = (userId: number): Pick<SubscriptionTrackingReply, 'subscriptionTracking'> => {
    const { flexible } = normaliseSpendingBuckets(readConfig(store, userId).spendingBuckets);
    const items = subscriptions(ledgerBook(store, userId), readSubscriptionChoices(store, userId), dayOf(context.now()), flexible);
    return { subscriptionTracking: { transactionFlags: subscriptionFlags(items), items } };
  };

  routes.read('GET /api/budgets/subscription-insights', ({ user }) => tracking(user.id));

  routes.write('POST /api/budgets/subscription-tracking', ({ user, body }, raise) => {
    const payment = findEntry(store, user.id, Number(body.transactionId));
    if (payment?.ledger !== 'Spending' || payment.spreadId || payment.brokerage)
      throw new Refusal('Only your own spending can be tracked as a subscription.');
    if (!CHOICES.includes(body.action)) throw new Refusal('Choose whether to track, cancel or remove the subscription.');
    chooseSubscription(store, user.id, payment, body.action as SubscriptionChoice['choice'], dayOf(context.now()));
    const tracked = tracking(user.id);
    if (body.action === 'track' && !tracked.subscriptionTracking.items.some((each) => each.matchedTransactionIds.includes(payment.id)))
      throw new Refusal(
        `This payment to ${payment.name} came only once so far. With the category ${SUBSCRIPTION} it is watched from the second one on.`,
      );
    raise('budgets', 'transactions');
    return tracked;
  });

  routes.task('POST /api/bank-sync/imports/seen', async ({ user, body }) => {
    const ids = body.bankImportIds;
    if (!isTextList(ids) || ids.length > MOST_IMPORTS_SEEN) throw new Refusal('These entries could not be marked as seen.');
    const markSeen = store.prepare(
      `UPDATE ledger_imports SET seen_at = ?
       WHERE user_id = ? AND seen_at IS NULL AND bank_import_id IN (SELECT value FROM json_each(?))`,
    );
    // Announced, this would reload the ledger after every scroll.
    const { resourceVersions } = context.changes.commitQuietly(user.id, (raise) => {
      if (markSeen.run(context.now().toISOString(), user.id, JSON.stringify(ids)).changes > 0) raise('transactions');
    });
    return { resourceVersions };
  });
}
