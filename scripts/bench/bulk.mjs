import { askServer } from '../../test/steps/askServer.mjs';
import { lastYear, rest, watched } from './pace.mjs';

const ROWS = 20_000;

/** Newest first, and none after the year that the list shows. */
export async function findPayments(page) {
  const { transaction } = await askServer(page, 'GET /api/transactions/bootstrap');
  const isWanted = ({ ledger, dpa, date }) => ledger === 'Spending' && !dpa && Number(date.slice(-4)) <= lastYear;
  return transaction.filter(isWanted).map(({ id }) => id);
}

/** Gives payments another region, as another device would. */
export async function movePayments(page, ids, region) {
  const change = { ledger: 'Spending', operation: 'update', ids, updates: { region } };
  const send = (chosenFrom) => askServer(page, 'POST /api/transaction/bulk', { ...change, chosenFrom });
  // The refusal of an old selection names the newest version.
  const { resourceVersions } = await send(0);
  const reply = await send(resourceVersions.transactions);
  if (!reply.success) throw new Error(reply.message);
}

/** Runs in the page: opens the dialog, and tells whether it knows the region: it may have to be opened again. */
async function offersRegion(region) {
  const byId = (id) => document.getElementById(id);
  const becomes = async (isOpen) => {
    while (byId('bulkEditModal').checkVisibility() !== isOpen) await new Promise((resolve) => requestAnimationFrame(resolve));
  };
  byId('cancelBulkEdit').click();
  await becomes(false);
  byId('selectLedger').selectValue('bulkEdit');
  await becomes(true);
  return byId('bulkEditCurrentRegion').options.some(({ value }) => value === region);
}

/** Runs in the page: chooses the gathered payments, and what they are to become. */
function choosePayments(region) {
  const byId = (id) => document.getElementById(id);
  byId('bulkEditCurrentRegion').selectValue(region);
  // The last one holds subscriptions, and would make one of every payment.
  byId('bulkEditNewCategory').selectValue(byId('bulkEditNewCategory').options.at(-2).value);
}

/** Runs in the page: files the chosen payments anew, and gives the time until the ledger shows it and until the server has it. */
async function refile(aftermath) {
  const category = document.getElementById('bulkEditNewCategory').value;
  const countShown = () => document.getElementById('transactionContent').textContent.split(category).length;
  const before = countShown();
  const isSaved = () => document.getElementById('bulkEditStatus').textContent === 'Bulk edit applied.';
  const start = performance.now();
  const result = { drawn: null, saved: null, longest: 0 };
  let isDrawn = false;
  document.getElementById('bulkEditSubmit').click();
  // What follows from the change, such as graphs and budgets, is drawn after it.
  for (let last = start, end = start + 30_000; last < end;) {
    const now = await new Promise((resolve) => requestAnimationFrame(resolve));
    result.longest = Math.max(result.longest, now - last);
    last = now;
    // A frame shows what stood in the page when it began.
    if (isDrawn) result.drawn ??= now - start;
    isDrawn ||= countShown() > before;
    if (!result.saved && isSaved()) [result.saved, end] = [now - start, now + aftermath];
  }
  document.getElementById('cancelBulkEdit').click();
  return result;
}

export async function measureBulk(page) {
  // One of their own, so that the dialog finds exactly these.
  const region = 'Iceland';
  const payments = (await findPayments(page)).slice(0, ROWS);
  await movePayments(page, payments, region);
  await page.waitForFunction(offersRegion, region, { polling: 500 });
  await page.evaluate(choosePayments, region);
  await page.waitForFunction(
    (count) => document.getElementById('bulkEditPreviewCount').textContent.replace(/\D/g, '') === String(count),
    payments.length,
  );
  await rest(2000);
  return { count: payments.length, ...(await page.evaluate(refile, watched(2500))) };
}
