import { join } from 'node:path';
import Database from 'better-sqlite3';
import { askServer } from '../../test/steps/askServer.mjs';
import { linkBank } from '../../test/steps/linkBank.mjs';
import { printFigures } from './figures.mjs';
import { isTrial, measureIn, rest, watched } from './pace.mjs';
import { openLumeto } from './running.mjs';

const [WAITING, HISTORY, PAYEES] = isTrial ? [200, 800, 800] : [5000, 20_000, 20_000];
const AIMS = {
  'review opened': '200, of which 180 are the fade',
  'frame, scrolling': 50,
  'history opened': 200,
  'the same, history': 50,
  'payees named': 600,
};

/** As after years with a bank whose payments nobody has looked at. */
function reportPayments(folder) {
  const store = new Database(join(folder, 'server/lumeto.db'));
  store.exec(`
    UPDATE bank_accounts SET auto_sync = 0, next_sync_at = NULL;
    DELETE FROM bank_records;
    WITH RECURSIVE payments (number) AS (SELECT 1 UNION ALL SELECT number + 1 FROM payments WHERE number < ${WAITING + HISTORY})
    INSERT INTO bank_records (import_id, user_id, account_id, bank_id, status, booked_on, valued_on, amount, currency, counterparty, reference,
                              import_state, payee_key)
    SELECT format('%08x-0000-4000-8000-%012x', number * 2654435761 % 4294967296, number), user_id, id, 'payment ' || number, 'booked',
           strftime('%Y%m%d', 'now', format('-%d days', number / 25)), strftime('%Y%m%d', 'now', format('-%d days', number / 25)), -100 - number * 37 % 9000, currency,
           'PAYEE ' || char(65 + number % 26, 65 + number / 26 % 26), 'CARD', iif(number % 5 = 0, 'needs_review', 'baseline'),
           'payee' || char(97 + number % 26, 97 + number / 26 % 26)
    FROM payments, (SELECT user_id, id FROM bank_accounts LIMIT 1) JOIN bank_accounts USING (user_id, id)`);
  store.close();
}

/** Runs in the page: opens a list and gives the time until its records show. */
async function timeOpening(selector) {
  const list = document.getElementById('bankSyncReviewList');
  const firstShown = () => list.checkVisibility() && list.querySelector('.bankReviewRow')?.dataset.bank_review_row;
  const before = firstShown();
  const control = document.querySelector(selector);
  const start = performance.now();
  if (control.options) control.dispatchEvent(new CustomEvent('select', { detail: { value: 'bank' }, bubbles: true }));
  else control.click();
  while (!firstShown() || firstShown() === before) await new Promise((resolve) => requestAnimationFrame(resolve));
  return performance.now() - start;
}

/** Runs in the page: flies through the list, which is read on the way, and gives the longest frame. */
async function scrollOn(duration) {
  const list = document.getElementById('bankSyncReviewScroll');
  const start = performance.now();
  let longest = 0;
  for (let last = start; last - start < duration;) {
    list.scrollTop += 400;
    const now = await new Promise((resolve) => requestAnimationFrame(resolve));
    longest = Math.max(longest, now - last);
    last = now;
  }
  return longest;
}

/** Runs in the page: how long it takes to learn how many records stand where. */
async function readCounts() {
  const start = performance.now();
  await window.network.lumetoRequest({ url: 'https://api.lumeto.localhost/api/bank-sync/status', method: 'GET' });
  return performance.now() - start;
}

/** Runs in the page: what the import asks for the payees of a file, when an earlier one had them all. */
async function namePayees(count) {
  const ask = async (path, body) => {
    const headers = { 'Content-Type': 'application/json', 'X-CSRF-Token': localStorage.getItem('csrfToken') };
    const options = { url: `https://api.lumeto.localhost${path}`, method: 'POST', headers, body: JSON.stringify(body) };
    return JSON.parse((await window.network.lumetoRequest(options)).body);
  };
  const letters = (number) => String.fromCharCode(...[...`${number}`].map((digit) => 65 + Number(digit)));
  const payees = Array.from({ length: count }, (_, number) => `SHOP ${letters(number)} 4711`);
  const payment = {
    ledger: 'Spending',
    amount: '3.40',
    card: 'Monzo',
    category: 'Groceries',
    region: 'United Kingdom',
    date: '02/01/2026',
  };
  const transactions = payees.map((payee, number) => ({ ...payment, originalMerchant: payee, merchant: `Shop ${number}` }));
  await ask('/api/bulk-import/transactions', { transactions });
  const rows = payees.map((merchant) => ({ id: merchant, merchant, region: '' }));
  const start = performance.now();
  const { success } = await ask('/api/merchant-icons/resolve-aliases', { region: 'United Kingdom', rows });
  return success ? performance.now() - start : NaN;
}

/** As after a reading that brings all that waits. */
async function timeMatching(page) {
  const { accounts } = await askServer(page, 'GET /api/bank-sync/status');
  const importByItself = (autoImportEnabled) =>
    askServer(page, `POST /api/bank-sync/accounts/${accounts[0].accountId}`, { autoImportEnabled });
  await importByItself(false);
  const start = performance.now();
  const { success } = await importByItself(true);
  return success ? performance.now() - start : NaN;
}

export async function measureBankReview(folder) {
  const profile = join(folder, 'review');
  const { page, close } = await openLumeto(profile, ['--size', '1440x900']);
  const isReady = () =>
    page.waitForFunction(
      () => document.querySelector('#transactionContent > .rowContainer') && !document.querySelector('loader-container'),
      null,
      { timeout: 60_000 },
    );
  try {
    await isReady();
    await linkBank(page);
    reportPayments(profile);
    await page.reload();
    await isReady();
    const figures = {};
    for (const [name, measure, value] of [
      ['review opened', timeOpening, '#reconciliationActivitySelect'],
      ['frame, scrolling', scrollOn, watched(12_000)],
      ['history opened', timeOpening, '[data-bank_sync_filter=history]'],
      ['the same, history', scrollOn, watched(20_000)],
      ['records counted', readCounts],
    ]) {
      await rest(2000);
      figures[name] = await measureIn(page, measure, value);
    }
    figures['payments matched'] = await timeMatching(page);
    figures['payees named'] = await measureIn(page, namePayees, PAYEES);
    printFigures(`The bank review with ${WAITING} records and ${HISTORY} in the history, in ms`, [figures], AIMS);
  } finally {
    await close();
  }
}
