import { inspect } from 'node:util';
import { expect, onTestFinished, test, vi } from 'vitest';
import { dayOf, formatIsoDay } from '#domain/dates';
import { StandInEnableBanking } from '#server/testing/standInEnableBanking';
import { StandInGoCardless } from '#server/testing/standInGoCardless';
import { openTestApp, type TestApp } from '#server/testing/testApp';
import type { BankKeys } from '../keys';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const QUICKLY = { interval: 5, timeout: 10_000 };

const isoDate = (time: number) => formatIsoDay(dayOf(new Date(time)));
const LINKED_AT = Date.UTC(2026, 4, 20, 18);

interface Payment {
  name: string;
  /** Negative for money going out, as the bank tells it. */
  amount: string;
  /** Pending until the next day. */
  paidAt: number;
}

interface Clock {
  time: number;
}

/** What the test needs of a service, whichever it is. */
interface Life {
  keys: BankKeys;
  bank: string;
  region: string;
  setOffline(isOffline: boolean): void;
  show(payments: readonly Payment[], balance: string): void;
  endAccess(): void;
  /** The customer says yes at the bank, and comes back. */
  agree(app: TestApp, link: string): Promise<void>;
}

async function goCardless(clock: Clock): Promise<Life> {
  const service = await StandInGoCardless.open(() => clock.time);
  const pounds = (amount: string) => ({ amount, currency: 'GBP' });
  const latest = () => [...service.requisitions.values()].at(-1)!;
  return {
    keys: service.keys,
    bank: 'MONZO_MONZGB2L',
    region: 'United Kingdom',
    setOffline: (isOffline) => void (service.isOffline = isOffline),
    show(payments, balance) {
      const told = payments.map(({ name, amount, paidAt }, index) => ({
        // Another one once it is booked.
        transactionId: `${isPending(paidAt, clock) ? 'pending' : 'booked'} ${index}`,
        bookingDate: isoDate(isPending(paidAt, clock) ? paidAt : paidAt + DAY),
        valueDate: isoDate(paidAt),
        transactionAmount: pounds(amount),
        [amount.startsWith('-') ? 'creditorName' : 'debtorName']: name,
      }));
      const [pending, booked] = [true, false].map((wanted) =>
        told.filter((_, index) => isPending(payments[index]!.paidAt, clock) === wanted),
      );
      service.accounts.set('account', {
        details: { iban: 'GB33MONZ12345678901234', currency: 'GBP' },
        balances: [{ balanceType: 'interimBooked', balanceAmount: pounds(balance) }],
        booked: booked!,
        pending: pending!,
      });
    },
    endAccess: () => void (service.trouble = [401, { type: 'AccessExpiredError', detail: 'Access has expired' }]),
    async agree() {
      service.trouble = null;
      Object.assign(latest(), { status: 'LN', accounts: ['account'] });
      await fetch(latest().redirect);
    },
  };
}

async function enableBanking(clock: Clock): Promise<Life> {
  const service = await StandInEnableBanking.open(() => clock.time);
  return {
    keys: service.keys,
    bank: 'Nordea FI',
    region: 'Finland',
    setOffline: (isOffline) => void (service.isOffline = isOffline),
    show(payments, balance) {
      service.earliest = isoDate(clock.time - 61 * DAY);
      service.accounts.set('current', {
        details: { account_id: { iban: 'FI2112345600000785' }, currency: 'EUR' },
        balances: [{ balance_type: 'CLBD', balance_amount: { amount: balance, currency: 'EUR' } }],
        transactions: payments.map(({ name, amount, paidAt }, index) => ({
          status: isPending(paidAt, clock) ? 'PDNG' : 'BOOK',
          entry_reference: isPending(paidAt, clock) ? null : `booked ${index}`,
          transaction_amount: { amount: amount.replace('-', ''), currency: 'EUR' },
          credit_debit_indicator: amount.startsWith('-') ? 'DBIT' : 'CRDT',
          booking_date: isPending(paidAt, clock) ? null : isoDate(paidAt + DAY),
          transaction_date: isoDate(paidAt),
          [amount.startsWith('-') ? 'creditor' : 'debtor']: { name },
        })),
      });
    },
    endAccess: () => void (service.trouble = [401, { error: 'EXPIRED_SESSION', message: 'Session expired' }]),
    async agree({ server }, link) {
      service.trouble = null;
      const headers = { 'content-type': 'application/x-www-form-urlencoded' };
      const payload = String(new URLSearchParams({ address: service.agree() }));
      await server.inject({ method: 'POST', url: new URL(link).pathname, headers, payload });
    },
  };
}

const isPending = (paidAt: number, { time }: Clock) => paidAt > time - DAY;

test.each([
  ['GoCardless', goCardless],
  ['Enable Banking', enableBanking],
])('two weeks with %s: a day without network, access that ends and is renewed, and each payment once', async (_name, open) => {
  const said = (['error', 'warn', 'log'] as const).map((way) => vi.spyOn(console, way).mockImplementation(() => undefined));
  // What comes round every minute comes when the test says so.
  vi.useFakeTimers({ toFake: ['setInterval'] });
  onTestFinished(() => {
    vi.useRealTimers();
    for (const spy of said) spy.mockRestore();
  });
  const clock = { time: LINKED_AT };
  const life = await open(clock);
  process.env.LUMETO_BANK_KEYS = `${life.keys.id}\n${life.keys.key}`;
  const app = openTestApp({ now: () => new Date(clock.time) });
  const user = app.addUser();
  await user.post('/insert/config', { feature_flag: { region: life.region } });

  const payments: Payment[] = [];
  let balance = 1000;
  const pay = (name: string, amount: string) => {
    payments.push({ name, amount, paidAt: clock.time });
    balance += Number(amount);
  };
  const show = () => life.show(payments, balance.toFixed(2));
  const account = async () => (await user.get('/api/bank-sync/status')).accounts[0];
  const link = async () => life.agree(app, (await user.post('/goCardless/createRequisition', { bank: life.bank })).link);

  clock.time -= 3 * DAY;
  pay('Before', '-12.00');
  clock.time = LINKED_AT;
  show();
  await link();
  await vi.waitFor(async () => expect(await account()).toMatchObject({ latestSync: { status: 'success' }, counts: { baseline: 1 } }));

  const replies: unknown[] = [];
  const seen = new Map<string, string>();
  for (let hour = 3; hour <= 14 * 24; hour += 3) {
    clock.time += 3 * HOUR;
    const day = Math.floor(hour / 24);
    // The same fare twice a day, and something of its own.
    if (hour % 24 === 15 || hour % 24 === 21) pay('Metro', '-2.80');
    if (hour % 24 === 18) pay(`Shop ${day}`, `-${day + 3}.45`);
    if (hour === 99) pay('Employer', '2500.00');
    show();
    life.setOffline(day === 5);
    if (hour === 9 * 24) life.endAccess();
    if (hour === 11 * 24) {
      expect(await user.get('/goCardless/getBanks')).toMatchObject({ connected: [], attention: [{ status: 'expired' }] });
      await link();
      const { connectionId, recovery } = await vi.waitFor(async () => {
        const [connection] = (await user.get('/goCardless/getBanks')).connected;
        expect(connection).toHaveProperty('recovery');
        return connection;
      }, QUICKLY);
      await user.post(`/api/bank-sync/accounts/${recovery.accountId}`, { connectionId, recoveryChoice: 'review' });
    }
    await vi.advanceTimersByTimeAsync(MINUTE);
    const now = new Date(clock.time).toISOString();
    const latest = await vi.waitFor(async () => {
      const told = await account();
      expect(!told.connectionActive || told.nextSyncAt > now).toBe(true);
      return told;
    }, QUICKLY);
    replies.push(latest);
    seen.set(latest.latestSync.status, latest.latestSync.trouble);
  }
  expect([...seen]).toEqual([
    ['success', undefined],
    ['failed', `${life.keys.service} can’t be reached. Is this computer online?`],
  ]);

  const kept = app.context.store
    .prepare("SELECT counterparty AS name, amount FROM bank_records WHERE gone_at IS NULL AND import_state <> 'superseded'")
    .all() as { name: string; amount: number }[];
  const inOrder = (list: string[]) => list.toSorted();
  expect(inOrder(kept.map(({ name, amount }) => `${name} ${amount}`))).toEqual(
    inOrder(payments.map(({ name, amount }) => `${name} ${Math.round(Number(amount) * 100)}`)),
  );
  expect((await account()).balance.balances[0].balanceAmount.amount).toBe(balance.toFixed(2));
  const everything = inspect([replies, said.map(({ mock }) => mock.calls)], { depth: 9, maxArrayLength: null });
  for (const secret of life.keys.key.split('\n').filter((line) => line && !line.startsWith('-----')))
    expect(everything).not.toContain(secret);
});
