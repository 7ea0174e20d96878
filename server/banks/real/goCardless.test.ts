import { inspect } from 'node:util';
import { expect, test, vi } from 'vitest';
import { StandInGoCardless, type StandInAccount } from '#server/testing/standInGoCardless';
import { openTestApp, type TestApp } from '#server/testing/testApp';
import { findBankKeys, type BankKeys } from '../keys';
import { GoCardless } from './goCardless';
import { GoCardlessService } from './goCardlessService';

const HOUR = 3_600_000;

const pounds = (amount: string) => ({ amount, currency: 'GBP' });
const euros = (amount: string) => ({ amount, currency: 'EUR' });

interface Example {
  shows: StandInAccount;
  institutionId?: string;
  number: string;
  name: string;
  balance: number;
  reads: object[];
}

/** Payments as banks tell of them, and what Lumeto reads. */
const banks: Record<string, Example> = {
  Monzo: {
    shows: {
      details: {
        resourceId: 'acc_1',
        bban: '04000412345678',
        currency: 'GBP',
        ownerName: 'Ada King',
        name: 'Ada King',
        product: 'Personal',
      },
      balances: [
        { balanceAmount: pounds('512.10'), balanceType: 'interimAvailable', creditLimitIncluded: true },
        { balanceAmount: pounds('12.10'), balanceType: 'interimBooked' },
      ],
      booked: [
        {
          transactionId: 'tx_1',
          bookingDate: '2026-05-19',
          valueDate: '2026-05-18',
          transactionAmount: pounds('-8.50'),
          creditorName: 'Tesco',
          remittanceInformationUnstructured: 'TESCO STORES 3124  LONDON GBR',
        },
      ],
      pending: [
        { transactionId: 'tx_2', valueDate: '2026-05-20', transactionAmount: pounds('-3.10'), creditorName: 'Pret' },
        { transactionId: 'tx_3', valueDate: '2026-05-20', transactionAmount: euros('-20.00'), creditorName: 'SNCF' },
        { transactionId: 'tx_4', transactionAmount: pounds('-4.00'), creditorName: 'No day yet' },
      ],
    },
    number: '04000412345678 GBP',
    name: 'Personal',
    balance: 1210,
    reads: [
      {
        id: 'tx_1',
        status: 'booked',
        bookedOn: 20260519,
        valuedOn: 20260518,
        amount: -850,
        counterparty: 'Tesco',
        reference: 'TESCO STORES 3124 LONDON GBR',
      },
      { id: 'tx_2', status: 'pending', bookedOn: 20260520, valuedOn: 20260520, amount: -310, counterparty: 'Pret', reference: '' },
    ],
  },
  'The Co-operative Bank': {
    shows: {
      details: { iban: 'GB33COOP1', currency: 'GBP' },
      balances: [],
      booked: ['one', 'two', ''].map((own) => ({
        transactionId: own ? '20260519' : ' ',
        ...(own ? { internalTransactionId: own } : {}),
        bookingDateTime: '2026-05-19T01:00:00+01:00',
        transactionAmount: pounds('-1.75'),
        remittanceInformationUnstructured: 'TFL TRAVEL CH',
      })),
    },
    number: 'GB33COOP1 GBP',
    name: 'Account',
    balance: null as unknown as number,
    reads: [{ id: 'one' }, { id: 'two' }, {}].map((id) => ({
      ...id,
      status: 'booked',
      bookedOn: 20260519,
      valuedOn: 20260519,
      amount: -175,
      counterparty: 'TFL TRAVEL CH',
      reference: '',
    })),
  },
  'Virgin Money': {
    shows: {
      details: { iban: 'GB33VIRG1', currency: 'GBP', displayName: 'Bills' },
      balances: [{ balanceAmount: pounds('5'), balanceType: 'expected' }],
      booked: [
        ['Card 99, Tesco Express', '-4.20'],
        ['FPS, Joe Bloggs, Dinner', '25.00'],
      ].map(([remittanceInformationUnstructured, amount = '']) => ({
        bookingDate: '2026-05-19T00:00:00Z',
        transactionAmount: pounds(amount),
        remittanceInformationUnstructured,
      })),
    },
    number: 'GB33VIRG1 GBP',
    name: 'Bills',
    balance: 500,
    reads: [
      { amount: -420, counterparty: 'Tesco Express', reference: '' },
      { amount: 2500, counterparty: 'Joe Bloggs', reference: 'Dinner' },
    ].map((said) => ({ status: 'booked', bookedOn: 20260519, valuedOn: 20260519, ...said })),
  },
  Commerzbank: {
    shows: {
      details: { iban: 'DE891', currency: 'EUR', product: 'Girokonto' },
      balances: [{ balanceAmount: euros('-12.34'), balanceType: 'closingBooked' }],
      booked: [
        {
          internalTransactionId: '3815',
          bookingDate: '2026-05-19',
          valueDate: '2026-05-20',
          transactionAmount: euros('-12.34'),
          creditorName: 'NOTPROVIDED',
          debtorName: 'Ada King',
          remittanceInformationUnstructured: 'BÄCKEREI KAMPS//BERLIN/DE\n2026-05-18T15:34 Kart',
          remittanceInformationUnstructuredArray: ['BÄCKEREI KAMPS//BERLIN/DE', '2026-05-18T15:34', 'Kartenzahlung'],
        },
      ],
    },
    number: 'DE891 EUR',
    name: 'Girokonto',
    balance: -1234,
    reads: [
      {
        id: '3815',
        status: 'booked',
        bookedOn: 20260519,
        valuedOn: 20260518,
        amount: -1234,
        counterparty: 'BÄCKEREI KAMPS//BERLIN/DE',
        reference: '2026-05-18T15:34 Kartenzahlung',
      },
    ],
  },
  'National Bank of Greece': {
    shows: {
      details: { iban: 'GR161', currency: 'EUR', product: 'Τρεχούμενος' },
      balances: [],
      booked: [{ bookingDate: '2026-05-19', transactionAmount: euros('10.00'), debtorName: 'Eleni' }],
      pending: [
        { valueDate: '2026-05-20', transactionAmount: euros('4.20'), creditorName: 'Kafeneio' },
        { valueDate: '2026-05-20', transactionAmount: euros('50.00'), debtorName: 'Nikos' },
      ],
    },
    institutionId: 'NBG_ETHNGRAA',
    number: 'GR161 EUR',
    name: 'Τρεχούμενος',
    balance: null as unknown as number,
    reads: [
      { status: 'booked', bookedOn: 20260519, amount: 1000, counterparty: 'Eleni' },
      { status: 'pending', bookedOn: 20260520, amount: -420, counterparty: 'Kafeneio' },
      { status: 'pending', bookedOn: 20260520, amount: 5000, counterparty: 'Nikos' },
    ].map((said) => ({ ...said, valuedOn: said.bookedOn, reference: '' })),
  },
  'American Express': {
    shows: {
      details: { maskedPan: 'XXXX-XXXXXX-01005', currency: 'GBP', details: 'Gold Card' },
      balances: [{ balanceAmount: pounds('-640.00'), balanceType: 'information' }],
      booked: [
        {
          transactionId: 'AT1',
          bookingDate: '2026-05-19',
          transactionAmount: pounds('640.00'),
          debtorName: 'NOT PROVIDED',
          additionalInformation: 'PAYMENT RECEIVED - THANK YOU',
        },
      ],
    },
    number: 'XXXX-XXXXXX-01005 GBP',
    name: 'Gold Card',
    balance: -64_000,
    reads: [
      {
        id: 'AT1',
        status: 'booked',
        bookedOn: 20260519,
        valuedOn: 20260519,
        amount: 64_000,
        counterparty: 'PAYMENT RECEIVED - THANK YOU',
        reference: '',
      },
    ],
  },
};

async function openService() {
  const clock = { time: Date.UTC(2026, 4, 20, 18) };
  const service = await StandInGoCardless.open(() => clock.time);
  return { clock, service, now: () => new Date(clock.time) };
}

test('whatever a bank fills in, a payment has its payee, its day and its amount', async () => {
  const { service, now } = await openService();
  const goCardless = new GoCardless(new GoCardlessService(service.keys, now), async () => 'http://localhost/', now);
  for (const [bank, { shows, institutionId = 'MONZO_MONZGB2L', number, name, balance, reads }] of Object.entries(banks)) {
    service.accounts.set(bank.replaceAll(' ', ''), shows);
    const { id } = await goCardless.requestConsent('MONZO_MONZGB2L');
    Object.assign(service.requisitions.get(id)!, { status: 'LN', accounts: [bank.replaceAll(' ', ''), 'closed'] });
    const consent = await goCardless.readConsent(id);
    expect(consent, bank).toMatchObject({ state: 'granted', accounts: [{ number, name }] });
    const currency = number.slice(-3);
    const reading = await goCardless.readAccount(bank.replaceAll(' ', ''), 20260219, { institutionId, currency });
    expect(reading, bank).toEqual({ balance, transactions: reads, since: 20260519 });
  }
});

function openWith({ id, key }: BankKeys, options: Parameters<typeof openTestApp>[0] = {}): TestApp {
  process.env.LUMETO_BANK_KEYS = `${id}\n${key}`;
  return openTestApp(options);
}

/** A signed-in user whose bank is asked through the service. */
async function openBank() {
  const { clock, service, now } = await openService();
  service.accounts.set('account', banks.Monzo!.shows);
  const user = openWith(service.keys, { now }).addUser();
  const connect = async () => {
    const { link, connectionId } = await user.post('/goCardless/createRequisition', { bank: 'MONZO_MONZGB2L', name: 'Monzo' });
    return { link, connectionId, requisition: [...service.requisitions.values()].at(-1)! };
  };
  /** The bank sends the browser back, and Lumeto looks at everything that is due. */
  const goBack = async (redirect: string) => expect(await (await fetch(redirect)).text()).toContain('You can close this page');
  const link = async () => {
    const { requisition } = await connect();
    Object.assign(requisition, { status: 'LN', accounts: ['account'] });
    await goBack(`${requisition.redirect}?ref=${String(requisition.reference)}`);
    await expectStatus('success');
    return requisition;
  };
  const status = async () => (await user.get('/api/bank-sync/status')).accounts[0];
  const expectStatus = (latest: string, words?: string) =>
    vi.waitFor(async () => {
      const { trouble, ...latestSync } = (await status())?.latestSync ?? {};
      expect([latestSync, trouble]).toEqual([{ status: latest }, words]);
    });
  const lists = () => user.get('/goCardless/getBanks');
  return { clock, service, user, connect, goBack, link, status, expectStatus, lists };
}

test('a real bank is linked on its own page, read as often as it allows, and let go', async () => {
  const { clock, service, user, link, goBack, status, lists } = await openBank();
  expect((await user.get('/goCardless/institutions')).institutions).toEqual([{ label: 'Monzo', value: 'MONZO_MONZGB2L' }]);
  const { redirect, id } = await link();
  expect((await lists()).connected).toMatchObject([{ name: 'Monzo' }]);
  expect(await status()).toMatchObject({
    connectionEndsAt: '2026-08-18T18:00:00.000Z',
    counts: { baseline: 2 },
    balance: { balances: [{ balanceAmount: { amount: '12.10' } }] },
  });

  service.asked = [];
  for (let hour = 1; hour <= 48; hour += 1) {
    clock.time += HOUR;
    await goBack(redirect);
    const next = new Date(clock.time).toISOString();
    await vi.waitFor(async () => expect((await status()).nextSyncAt > next).toBe(true));
    expect((await status()).latestSync).toEqual({ status: 'success' });
  }
  expect(service.asked.filter((call) => call.includes('/balances/'))).toHaveLength(8);

  const [{ connectionId }] = (await lists()).connected;
  expect(await user.post('/goCardless/revoke', { connectionId })).toMatchObject({ success: true });
  expect(service.requisitions.has(id)).toBe(false);
});

test('accounts that need a moment after the yes are there some minutes later', async () => {
  const { clock, service, now } = await openService();
  const goCardless = new GoCardless(new GoCardlessService(service.keys, now), async () => 'http://localhost/', now);
  const { id } = await goCardless.requestConsent('MONZO_MONZGB2L');
  service.accounts.set('account', banks.Monzo!.shows);
  Object.assign(service.requisitions.get(id)!, { status: 'LN', accounts: ['account'] });
  service.trouble = [409, { summary: 'Account state does not support this operation.', detail: 'Account is being processed' }];
  await expect(goCardless.readConsent(id)).rejects.toThrow('being processed');
  service.trouble = null;
  expect(await goCardless.readConsent(id)).toEqual({ state: 'pending' });
  clock.time += HOUR / 20;
  expect(await goCardless.readConsent(id)).toMatchObject({ state: 'granted', accounts: [{ id: 'account' }], isIncomplete: false });

  // The others do without one that takes longer, and it comes later.
  service.accounts.set('card', banks['American Express']!.shows);
  service.requisitions.get(id)!.accounts.push('card');
  service.trouble = [500, { summary: 'Request to Institution returned an error' }];
  const incomplete = await goCardless.readConsent(id);
  expect(incomplete).toMatchObject({ state: 'granted', accounts: [{ id: 'account' }], isIncomplete: true });
  expect(await goCardless.readConsent(id), 'left alone for some hours').toEqual({ state: 'pending' });
  service.trouble = null;
  clock.time += 4 * HOUR;
  expect(await goCardless.readConsent(id)).toMatchObject({ accounts: [{ id: 'account' }, { id: 'card' }], isIncomplete: false });
});

test('who cancels or declines has linked nothing', async () => {
  const { service, user, connect, goBack, lists } = await openBank();
  const cancelled = await connect();
  expect(cancelled.link).toMatch(/^https:\/\/ob\.gocardless\.com\//);
  expect(await user.post('/goCardless/cancel', { connectionId: cancelled.connectionId })).toMatchObject({ success: true });
  expect(service.requisitions.size).toBe(0);
  const { requisition } = await connect();
  expect((await lists()).pending).toHaveLength(1);
  await goBack(`${requisition.redirect}?error=UserCancelledSession`);
  await vi.waitFor(async () => expect(await lists()).toMatchObject({ pending: [], connected: [], attention: [] }));
});

test('a limit is waited for, and lost access asks for a renewal', async () => {
  const { clock, service, link, goBack, status, expectStatus, lists } = await openBank();
  const { redirect } = await link();
  const fail = async (code: number, body: object) => {
    service.trouble = [code, { ...body, status_code: code }];
    clock.time += 24 * HOUR;
    await goBack(redirect);
  };
  await fail(429, { detail: 'The rate limit for this resource is 4/day. Please try again in 7200 seconds' });
  await expectStatus('quota_blocked', 'The bank has answered as often as it does in a day. Lumeto asks again by itself.');
  expect(Date.parse((await status()).nextSyncAt)).toBe(clock.time + 2 * HOUR);
  await fail(503, { summary: 'Institution service unavailable' });
  await expectStatus('failed', 'GoCardless says: “Institution service unavailable”. Lumeto asks again by itself.');
  await fail(401, { detail: 'Access has expired or it has been revoked.', type: 'AccessExpiredError' });
  await vi.waitFor(async () => expect((await lists()).attention).toMatchObject([{ status: 'expired' }]));
});

test('without the network, or with keys that don’t fit, the user is told, and never the keys', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const { service, user, connect, goBack } = await openBank();
  const wrong = { ...service.keys, key: 'e2'.repeat(64) };
  const stranger = openWith(wrong).addUser();
  const refused = await stranger.get('/goCardless/institutions');
  expect(refused).toMatchObject({ success: false, message: expect.stringContaining('doesn’t accept the keys') });

  const { requisition } = await connect();
  service.isOffline = true;
  const offline = await user.post('/goCardless/createRequisition', { bank: 'MONZO_MONZGB2L', name: 'Monzo' });
  expect(offline).toMatchObject({ success: false, message: 'GoCardless can’t be reached. Is this computer online?' });
  await goBack(requisition.redirect);
  await vi.waitFor(() => expect(log).toHaveBeenCalled());
  expect(inspect([refused, offline, log.mock.calls], { depth: 9 })).not.toMatch(new RegExp(`${service.keys.key}|${wrong.key}|Bearer`));
  log.mockRestore();
});

test('keys are found in whatever they were copied with', () => {
  const keys = { service: 'GoCardless', id: 'c2e7b0c7-5b6a-4f6a-9d3b-2f1f6d1c0a11', key: 'ab'.repeat(64) };
  for (const text of [
    `${keys.id}\r\n${keys.key}\r\n`,
    `Secret ID: ${keys.id} Secret key: ${keys.key}`,
    JSON.stringify({ key: keys.key, id: keys.id }),
  ])
    expect(findBankKeys(text)).toEqual(keys);
  expect(findBankKeys('')).toBeNull();
});
