import { askServer } from '../../test/steps/askServer.mjs';

const ROWS = 20_000;

export async function findPayments(page) {
  const { transaction } = await askServer(page, 'GET /api/transactions/bootstrap');
  return transaction.filter(({ ledger, dpa }) => ledger === 'Spending' && !dpa).map(({ id }) => id);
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

/** Runs in the page: chooses the gathered payments, and what they are to become. */
async function choosePayments(region) {
  const pause = (time) => new Promise((resolve) => setTimeout(resolve, time));
  const byId = (id) => document.getElementById(id);
  const isKnown = () => byId('bulkEditCurrentRegion').options.some(({ value }) => value === region);
  // The page may not have heard of the region yet.
  for (let tries = 0; tries === 0 || (tries < 20 && !isKnown()); tries += 1) {
    byId('cancelBulkEdit').click();
    await pause(500);
    byId('selectLedger').selectValue('bulkEdit');
    await pause(500);
  }
  byId('bulkEditCurrentRegion').selectValue(region);
  // The last one holds subscriptions, and would make one of every payment.
  byId('bulkEditNewCategory').selectValue(byId('bulkEditNewCategory').options.at(-2).value);
  await pause(2000);
  return Number(byId('bulkEditPreviewCount').textContent.replace(/\D/g, ''));
}

/** Runs in the page: files the chosen payments anew, and gives the time until the ledger shows it and until the server has it. */
async function refile() {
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
    if (!result.saved && isSaved()) [result.saved, end] = [now - start, now + 2500];
  }
  document.getElementById('cancelBulkEdit').click();
  return result;
}

export async function measureBulk(page) {
  // One of their own, so that the dialog finds exactly these.
  const region = 'Iceland';
  await movePayments(page, (await findPayments(page)).slice(0, ROWS), region);
  const count = await page.evaluate(choosePayments, region);
  return { count, ...(await page.evaluate(refile)) };
}
