import { expect, test, vi } from 'vitest';
import { StandInEnableBanking } from '#server/testing/standInEnableBanking';
import { openTestApp } from '#server/testing/testApp';
import { bankKeyPlace, findBankKeys } from '../keys';

const HOUR = 3_600_000;

const euros = (amount: string) => ({ amount, currency: 'EUR' });
const payment = (day: string, amount: string, more: object) => ({
  status: 'BOOK',
  booking_date: day,
  transaction_amount: euros(amount),
  credit_debit_indicator: 'DBIT',
  ...more,
});

async function openBank() {
  const clock = { time: Date.UTC(2026, 4, 20, 18) };
  const service = await StandInEnableBanking.open(() => clock.time);
  service.accounts.set('current', {
    details: { account_id: { iban: 'FI211' }, currency: 'EUR', name: 'Ada King', product: 'Käyttötili' },
    balances: [
      { balance_type: 'ITAV', balance_amount: euros('900.00') },
      { balance_type: 'CLBD', balance_amount: { amount: '7', currency: 'USD' } },
      { balance_type: 'CLBD', balance_amount: euros('400.00') },
    ],
    transactions: [
      payment('2026-05-19', '8.50', { entry_reference: 'a', creditor: { name: 'Alepa' }, remittance_information: ['Osto', 'kortti'] }),
      payment('2026-05-18', '2500.00', { entry_reference: 'b', credit_debit_indicator: 'CRDT', debtor: { name: 'Work Oy' } }),
      payment('2026-05-17', '3.20', { transaction_date: '2026-05-15', remittance_information: ['HSL'] }),
      { ...payment('', '12.00', { creditor: { name: 'Ravintola' } }), status: 'PDNG', booking_date: null, transaction_date: '2026-05-20' },
      payment('2026-05-16', '1.00', { status: 'RJCT', creditor: { name: 'Nobody' } }),
    ],
  });
  service.accounts.set('blocked', { details: { uid: null, currency: 'EUR' }, balances: [], transactions: [] });
  process.env.LUMETO_BANK_KEYS = `${service.keys.id} ${service.keys.key}`;
  const { server, addUser, context } = openTestApp({ now: () => new Date(clock.time) });
  const user = addUser();
  await user.post('/insert/config', { feature_flag: { region: 'Finland' } });
  const ask = () => user.post('/goCardless/createRequisition', { bank: 'Nordea FI', name: 'Nordea' });
  /** What the page says, when it is opened or gets an address. */
  const open = async (link: string) => (await server.inject(new URL(link, 'https://lumeto').pathname)).body;
  const bring = async (link: string, address: string) => {
    const headers = { 'content-type': 'application/x-www-form-urlencoded' };
    const payload = String(new URLSearchParams({ address }));
    const reply = await server.inject({ method: 'POST', url: new URL(link).pathname, headers, payload });
    return reply.statusCode === 303 ? open(reply.headers.location!) : reply.body;
  };
  const status = async () => (await user.get('/api/bank-sync/status')).accounts[0];
  const lists = () => user.get('/goCardless/getBanks');
  return { clock, service, user, context, ask, open, bring, status, lists };
}

test('a bank is linked by the address where the browser ends, read in all its pages, and let go', async () => {
  const { service, user, context, ask, open, bring, status, lists } = await openBank();
  expect((await user.get('/goCardless/institutions')).institutions).toEqual([{ label: 'Nordea', value: 'Nordea FI' }]);
  const { link } = await ask();
  const page = await open(link);
  expect(page).toContain('href="https://tilisy.enablebanking.com/ais/start?sessionid=1" target="_blank"');
  expect(page).toContain('ends at “https://localhost/lumeto”');

  service.earliest = '2026-05-17';
  const address = service.agree();
  // A second click comes before the first one is through.
  const replies = await Promise.all([bring(link, address), bring(link, address.replace('https://', ' '))]);
  for (const reply of replies) expect(reply).toContain('Nordea is linked');
  expect(service.sessions.size).toBe(1);

  await vi.waitFor(async () => expect(await status()).toMatchObject({ latestSync: { status: 'success' } }));
  expect(await status()).toMatchObject({ balance: { balances: [{ balanceAmount: { amount: '400.00' } }] }, counts: { baseline: 4 } });
  expect(Date.parse((await status()).connectionEndsAt)).toBeLessThan(Date.UTC(2026, 10, 16, 18));
  expect(
    context.store.prepare('SELECT amount, counterparty, reference, valued_on AS day FROM bank_records ORDER BY valued_on').all(),
  ).toEqual([
    { amount: -320, counterparty: 'HSL', reference: '', day: 20260515 },
    { amount: 250_000, counterparty: 'Work Oy', reference: '', day: 20260518 },
    { amount: -850, counterparty: 'Alepa', reference: 'Osto kortti', day: 20260519 },
    { amount: -1200, counterparty: 'Ravintola', reference: '', day: 20260520 },
  ]);

  const [{ connectionId }] = (await lists()).connected;
  expect(await user.post('/goCardless/revoke', { connectionId })).toMatchObject({ success: true });
  expect(service.sessions.size).toBe(0);
});

test('whatever else is brought back, the page says what is wrong with it', async () => {
  const { clock, service, user, ask, open, bring, lists } = await openBank();
  const first = await ask();
  const spent = service.agree();
  await user.post('/goCardless/cancel', { connectionId: first.connectionId });
  const { link } = await ask();
  const other = service.agree();

  expect(await bring(link, 'https://localhost/lumeto')).toContain('has “code=” in it');
  expect(await bring(link, spent)).toContain('from another time, or for another bank');
  const refused = `https://localhost/lumeto?${new URLSearchParams({ state: service.questions.at(-1)!.state, error: 'access_denied', error_description: '<b>Cancelled' })}`;
  expect(await bring(link, refused)).toContain('Nordea has given no access: “&lt;b&gt;Cancelled”');
  service.sessions.set('elsewhere', new URL(other).searchParams.get('code')!);
  expect(await bring(link, other)).toContain('used before, or is too old');
  service.accounts.delete('current');
  expect(await bring(link, service.agree())).toContain('None of these accounts is linked in your application');
  expect([...service.sessions.keys()]).toEqual(['elsewhere']);
  expect((await lists()).pending).toHaveLength(1);

  clock.time += 25 * HOUR;
  expect(await open(link)).toContain('out of date');
  expect(await bring(link, service.agree())).toContain('out of date');
  expect(await open(first.link)).toContain('out of date');
});

test('limits are waited for, lost access asks for a renewal, and an application that isn’t ready is told of at once', async () => {
  const { clock, service, ask, bring, status, lists } = await openBank();
  service.application.active = false;
  expect(await ask()).toMatchObject({ success: false, message: expect.stringContaining('Activate by linking accounts') });
  service.application.active = true;
  const { link } = await ask();
  service.trouble = [429, { message: 'Too many', error: 'ASPSP_RATE_LIMIT_EXCEEDED' }];
  await bring(link, service.agree());
  await vi.waitFor(async () => expect(await status()).toMatchObject({ latestSync: { status: 'quota_blocked' } }));
  expect(Date.parse((await status()).nextSyncAt)).toBe(clock.time + 6 * HOUR);

  service.trouble = [401, { message: 'Session expired', error: 'EXPIRED_SESSION' }];
  clock.time += 6 * HOUR;
  await bring(link, '');
  await vi.waitFor(async () => expect((await lists()).attention).toMatchObject([{ status: 'expired' }]));
});

test('a private key is found in its own file, in a text and in a variable without lines', async () => {
  const { id, key } = new StandInEnableBanking().keys;
  for (const text of [
    `${id}.pem\n${key}`,
    `${id}\r\n\r\n${key.replaceAll('\n', '\r\n')}`,
    `${id} ${key.replaceAll('\n', '\\n')}`,
    `${key.replaceAll('\n', ' ')}${id}`,
  ])
    expect(findBankKeys(text)).toEqual({ service: 'Enable Banking', id, key });
  expect(bankKeyPlace.chooseFile(['lumeto.db', `${id} (1).pem`])).toBe(`${id} (1).pem`);
  expect(bankKeyPlace.chooseFile(['identity.pem', `${id}.pem`, 'bank-keys.txt'])).toBe(`${id}.pem`);
  expect(bankKeyPlace.chooseFile(['secret.key'])).toBeUndefined();
});
