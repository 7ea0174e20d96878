import { createHash } from 'node:crypto';
import { addDays, dateOf, dayOf, formatIsoDay, type Day } from '#domain/dates';
import { toPence } from '#domain/money';
import type { BankTransaction } from '#server/bankPayments/bankRecord';
import { DAY_MS } from '#server/core/time';

/** How long a card payment stays pending. */
const BOOKED_AFTER_MS = 1.5 * DAY_MS;

interface Shop {
  name: string;
  least: number;
  most: number;
  /** The final amount is only known when the payment is booked, under a number of its own. */
  settlesLater?: boolean;
}

interface StandingPayment {
  date: number;
  name: string;
  amount: number;
  reference: string;
}

export type AccountKind = 'current' | 'savings' | 'card';

const shops: readonly Shop[] = [
  { name: 'TESCO STORES 3124', least: 8, most: 64 },
  { name: 'PRET A MANGER', least: 3, most: 11 },
  { name: 'TFL TRAVEL CH', least: 2, most: 9 },
  { name: 'SAINSBURYS SACAT 0768', least: 6, most: 48 },
  { name: 'BOOTS 1022', least: 4, most: 26 },
  { name: 'WATERSTONES', least: 8, most: 32 },
  { name: 'DELIVEROO', least: 14, most: 38 },
  { name: 'IKEA LIMITED', least: 18, most: 140 },
  { name: 'HARBOUR HOTEL', least: 90, most: 210, settlesLater: true },
];

const standing: Record<AccountKind, readonly StandingPayment[]> = {
  current: [
    { date: 1, name: 'HARBOUR LETTINGS', amount: -1150, reference: 'RENT' },
    { date: 4, name: 'OCTOPUS ENERGY', amount: -96.4, reference: 'DIRECT DEBIT' },
    { date: 12, name: 'NETFLIX.COM', amount: -12.99, reference: 'SUBSCRIPTION' },
    { date: 25, name: 'NORTHWIND LTD', amount: 3240, reference: 'SALARY' },
  ],
  savings: [{ date: 28, name: 'INTEREST', amount: 14.62, reference: 'GROSS INTEREST' }],
  card: [],
};

/** How many purchases a day has at most. With a card they are fewer, or its bill would be more than the salary leaves. */
const mostPurchases = { current: 3, card: 1 };

/** On this date a card's bill is paid: all that was bought until some days before. */
const BILL = { date: 18, days: 4 };

/**
 * What a made-up account shows at a moment. The same account and day always
 * give the same payments, so they can be read again and again as time goes by.
 */
export function paymentsOf(accountId: string, kind: AccountKind, since: Day, now: Date): BankTransaction[] {
  const payments: BankTransaction[] = [];
  for (let day = since; day <= dayOf(now); day = addDays(day, 1)) {
    for (const payment of standing[kind]) if (dateOf(day) === payment.date) payments.push(standingPayment(day, payment));
    if (kind === 'savings') continue;
    if (kind === 'card' && dateOf(day) === BILL.date) payments.push(cardBill(day, payments));
    const luck = createHash('sha256')
      .update(`${accountId} ${formatIsoDay(day)}`)
      .digest();
    for (let index = 0; index < luck.readUInt8(0) % (mostPurchases[kind] + 1); index += 1) {
      const payment = cardPayment(day, index, luck.subarray(1 + index * 6), now.getTime());
      if (payment) payments.push(payment);
    }
  }
  return payments;
}

function standingPayment(day: Day, { name, amount, reference }: StandingPayment): BankTransaction {
  const id = `${formatIsoDay(day)}-${reference.toLowerCase().replaceAll(' ', '-')}`;
  return { id, status: 'booked', bookedOn: day, valuedOn: day, amount: toPence(amount), counterparty: name, reference };
}

function cardBill(day: Day, payments: readonly BankTransaction[]): BankTransaction {
  const last = addDays(day, -BILL.days);
  const amount = payments.reduce((sum, payment) => (payment.valuedOn > last ? sum : sum - payment.amount), 0);
  const id = `${formatIsoDay(day)}-thank-you`;
  return { id, status: 'booked', bookedOn: day, valuedOn: day, amount, counterparty: 'PAYMENT RECEIVED', reference: 'THANK YOU' };
}

function cardPayment(day: Day, index: number, luck: Buffer, now: number): BankTransaction | null {
  // By the clock of the bank's region, which is the user's.
  const paidAt = new Date(`${formatIsoDay(day)}T00:00`).setHours(8 + (luck.readUInt8(1) % 13), luck.readUInt8(2) % 60);
  if (paidAt > now) return null;
  const shop = shops[luck.readUInt8(0) % shops.length] as Shop;
  const price = shop.least + (luck.readUInt16BE(3) / 65_536) * (shop.most - shop.least);
  const isBooked = now > paidAt + BOOKED_AFTER_MS;
  const isFinal = isBooked && shop.settlesLater === true;
  return {
    id: `${formatIsoDay(day)}-${index}${isFinal ? '-final' : ''}`,
    status: isBooked ? 'booked' : 'pending',
    bookedOn: isBooked ? dayOf(new Date(paidAt + BOOKED_AFTER_MS)) : day,
    valuedOn: day,
    amount: -toPence(isFinal ? price * 1.06 : price),
    counterparty: shop.name,
    reference: 'CARD PAYMENT',
  };
}
