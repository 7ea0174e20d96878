import { signOfCurrency } from '#domain/currencies';
import { moneyText, type Pence } from '#domain/money';
import { readConfig } from '#server/config/config';
import type { ServerContext } from '#server/core/context';

interface Recipient {
  id: number;
  email: string;
  username: string;
  mayBeSent: number;
}

interface NewPayment {
  importId: string;
  amount: Pence;
  currency: string;
  isCounted: number;
}

/** One mail to everybody who wants it and whose banks have shown new payments. One that can't be sent is tried again. */
export async function mailNewPayments({ store, mail, verifiesEmail }: ServerContext): Promise<void> {
  const users = store
    .prepare(
      `SELECT id, email, username, email_verified = 1 OR ? AS mayBeSent FROM users
       WHERE id IN (SELECT user_id FROM bank_records WHERE is_untold = 1)`,
    )
    .all(Number(!verifiesEmail)) as Recipient[];
  for (const user of users) {
    const payments = store.prepare(NEW_PAYMENTS).all(user.id) as NewPayment[];
    const note = (isUntold: 0 | 1) => {
      const ids = JSON.stringify(payments.map(({ importId }) => importId));
      store.prepare('UPDATE bank_records SET is_untold = ? WHERE import_id IN (SELECT value FROM json_each(?))').run(isUntold, ids);
    };
    // Noted first, whoever wants no mail included: none is sent twice, and none of what came before it was wanted.
    note(0);
    const counted = payments.filter(({ isCounted }) => isCounted);
    const { notifications, region } = readConfig(store, user.id);
    if (counted.length === 0 || !user.mayBeSent || notifications?.newTransactions !== true) continue;
    const summary = describe(counted, region);
    const text = [
      `Hello ${user.username},`,
      summary,
      'Lumeto tells more: in your ledger, or under Reconciliation beside it.',
      'You can turn off "Transaction Emails" in the settings, under Account.',
    ].join('\n\n');
    try {
      await mail.send({ to: user.email, subject: 'New payments in Lumeto', text });
    } catch (error) {
      note(1);
      console.error('A mail about new payments could not be sent; it is tried again:', error);
    }
  }
}

/** One that took the place of another was told of with that, and a card that was only checked paid nothing. */
const NEW_PAYMENTS = `
  SELECT import_id AS importId, amount, currency,
         amount != 0 AND NOT EXISTS (SELECT 1 FROM bank_records AS earlier WHERE earlier.superseded_by = bank_records.import_id) AS isCounted
  FROM bank_records WHERE user_id = ? AND is_untold = 1`;

/** "3 new payments: £100.00 out, £2,000.00 in." */
function describe(payments: readonly NewPayment[], region: string | undefined): string {
  const sums = new Map<string, { out: Pence; in: Pence }>();
  for (const { amount, currency } of payments) {
    const sum = sums.get(currency) ?? { out: 0, in: 0 };
    sum[amount < 0 ? 'out' : 'in'] += Math.abs(amount);
    sums.set(currency, sum);
  }
  const amounts = [...sums].flatMap(([currency, sum]) =>
    (['out', 'in'] as const).filter((way) => sum[way] > 0).map((way) => `${moneyText(sum[way], signOfCurrency(currency, region))} ${way}`),
  );
  return `${payments.length} new ${payments.length === 1 ? 'payment' : 'payments'}: ${amounts.join(', ')}.`;
}
