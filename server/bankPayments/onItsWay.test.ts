import { expect, test } from 'vitest';
import { configureCard } from '#server/banks/accounts';
import { writeCards } from '#server/ledger/cards';
import { addOpeningBalance } from '#server/ledger/opening';
import { linkAccount } from '#server/testing/linkedAccount';
import type { BankTransaction } from './bankRecord';
import { openHousehold } from './testing/bankHousehold';

type Household = Awaited<ReturnType<typeof openHousehold>>;

/** It left the current account the day before that was linked. */
const bill: BankTransaction = {
  ...{ id: 'bill', status: 'booked', bookedOn: 20260503, valuedOn: 20260503 },
  ...{ amount: -40_000, counterparty: 'AMERICAN EXPRESS', reference: '' },
};

async function arrive({ says, sync, pay }: Household): Promise<void> {
  says.credit = [...says.credit, pay('PAYMENT RECEIVED', 40_000, { reference: 'THANK YOU' })];
  await sync();
}

async function answer({ read, decide }: Household, action: 'import' | 'ignore'): Promise<void> {
  const [{ lumetoBankTransaction: record }] = await read();
  const { merchant: name, ...details } = record.classification;
  expect(await decide(record, action, { ...details, name, amount: '400.00' })).toMatchObject({ success: true });
}

const cases: Record<string, { open?: () => Promise<Household>; happen: (home: Household) => Promise<void>; others?: number }> = {
  'the card’s bank tells of it after': { happen: arrive },
  'under a name that says nothing': {
    open: () => openHousehold([{ ...bill, counterparty: 'NEWDAY' }]),
    async happen(home) {
      await arrive(home);
      const record = await home.one();
      const { candidates, reviewToken: expectedReviewToken } = record.reconciliation!;
      const [{ bankImportId: candidateBankImportId }] = candidates;
      await home.decide(record, 'reconcile', { action: 'settle', candidateBankImportId, expectedReviewToken });
    },
  },
  'while the account had no card': {
    open: () =>
      openHousehold(
        [bill],
        [
          ['current', 'Monzo', 'Monzo'],
          ['credit', 'American Express', null],
        ],
      ),
    async happen(home) {
      const { context, user, accounts, says, sync, pay } = home;
      writeCards(context.store, user.id, { CREDIT: ['Amex'], DEBIT: ['Monzo'] });
      says.credit = [pay('MONZO', 40_000, { reference: 'PAYMENT RECEIVED' })];
      await sync();
      expect(await user.post(`/api/bank-sync/accounts/${accounts.credit}`, { configuredCard: 'Amex' })).toMatchObject({ success: true });
    },
  },
  'dated ahead by the bank that it left': {
    open: () =>
      openHousehold(
        [],
        [
          ['other', 'Starling', 'Starling'],
          ['credit', 'American Express', 'Amex'],
        ],
      ),
    async happen(home) {
      const { context, user, says, sync, pay } = home;
      const ahead = pay('AMERICAN EXPRESS', -40_000, { bookedOn: 20260506, valuedOn: 20260506 });
      says.current = [{ ...ahead, status: 'pending' }];
      const id = linkAccount(context, user.id, { id: 'current', bank: 'Monzo' });
      writeCards(context.store, user.id, { CREDIT: ['Amex'], DEBIT: ['Starling', 'Monzo'] });
      configureCard(context.store, user.id, id, 'Monzo');
      await sync(0);
      await arrive(home);
      says.current = [ahead];
      await sync();
    },
  },
  'while it is still pending there': {
    open: () => openHousehold([{ ...bill, status: 'pending' }]),
    async happen(home) {
      await arrive(home);
      home.says.current = [bill];
      await home.sync();
    },
  },
  'and an equal one a day later': {
    others: 1,
    async happen(home) {
      await arrive(home);
      home.says.current = [bill, home.pay('AMERICAN EXPRESS', -40_000)];
      await arrive(home);
    },
  },
};

test.each(Object.keys(cases))('a bill that was on its way when its bank was linked is asked about once: %s', async (name) => {
  const { open = () => openHousehold([bill]), happen, others = 0 } = cases[name];
  for (const [action, counted] of [
    ['import', 1],
    ['ignore', 0],
  ] as const) {
    const home = await open();
    const { context, user, says, sync, read } = home;
    addOpeningBalance(context, user.id, { baseline: 100_000, reserve: 0 });
    const mainAccount = async () => (await user.get('/api/financial/summary')).disposable;
    await happen(home);
    expect((await read()).map((row) => row.lumetoBankTransaction.classification.reviewReasons)).toEqual([['dated_ahead']]);
    expect(await mainAccount()).toBe(1000 - 400 * others);
    await answer(home, action);
    for (const account of Object.keys(says)) says[account] = says[account].map((each) => ({ ...each, id: `new ${each.id}` }));
    await sync();
    await sync();
    expect([await mainAccount(), await read()]).toEqual([1000 - 400 * (others + counted), []]);
  }
});

test('of what was paid by the day of the opening balance, and a bank shows only once it is booked, only the user knows whether that includes it', async () => {
  const { context, user, says, pay, sync, read } = await openHousehold();
  addOpeningBalance(context, user.id, { baseline: 100_000, reserve: 0 });
  const [shown, hidden, atOnce] = ['TESCO', 'BOOTS', 'SHELL'].map((shop) => pay(shop, -1000));
  const later = { bookedOn: 20260506 };
  says.current = [{ ...shown, status: 'pending' }, atOnce];
  await sync(0);
  says.current = [{ ...shown, ...later }, { ...hidden, ...later }, atOnce];
  says.credit = [pay('BOOTS', -2000, later)];
  await sync();
  const reviewReasons = ['dated_ahead'];
  expect(await read()).toMatchObject([{ creditorName: 'BOOTS', lumetoBankTransaction: { classification: { reviewReasons } } }]);
  expect((await user.get('/api/financial/summary')).disposable).toBe(980);
});
