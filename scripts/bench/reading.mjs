import { findPayments, movePayments } from './bulk.mjs';
import { median } from './figures.mjs';
import { rest, rounds } from './pace.mjs';
import { longestTask, trace } from './trace.mjs';

/** Runs in the page: the longest time for which it answered nobody, until `window.stopPinging` is called. */
function ping() {
  const { port1, port2 } = new MessageChannel();
  let [longest, last, isWatching] = [0, performance.now(), true];
  port1.onmessage = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    if (isWatching) port2.postMessage(null);
  };
  port2.postMessage(null);
  window.stopPinging = () => {
    isWatching = false;
    return longest;
  };
}

/** Runs in the page: how long the whole ledger is on its way. */
async function readWholeLedger() {
  const start = performance.now();
  const reply = await window.network.lumetoRequest({ url: 'https://api.lumeto.localhost/api/transactions/bootstrap', method: 'GET' });
  return { time: performance.now() - start, rows: JSON.parse(reply.body).transaction.length };
}

/** Changes a payment as another device would: the page hears of it and reads its ledger anew. */
async function timeStand(page, id, region) {
  let stand;
  const traced = await trace(page, async () => {
    await page.evaluate(ping);
    await movePayments(page, [id], region);
    await page.waitForSelector(`#transactionContent [data-region=row_${region}]`, { state: 'attached' });
    await rest(3000);
    stand = await page.evaluate(() => window.stopPinging());
  });
  return { stand, own: longestTask(traced) };
}

export async function measureReading(page) {
  const { time, rows } = await page.evaluate(readWholeLedger);
  const [id] = await findPayments(page);
  await rest(2000);
  const readings = [];
  for (const region of rounds(['Norway', 'Sweden', 'Norway', 'Sweden', 'Norway'])) readings.push(await timeStand(page, id, region));
  return { time, rows, stand: median(readings.map(({ stand }) => stand)), own: median(readings.map(({ own }) => own)) };
}
