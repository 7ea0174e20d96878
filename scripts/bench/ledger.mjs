import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { measureEntry } from './entry.mjs';
import { measureBudgets } from './budgets.mjs';
import { measureBulk } from './bulk.mjs';
import { measureReading } from './reading.mjs';
import { openLumeto } from './running.mjs';

/** Others can be asked for: npm run bench -- 200000 */
const asked = process.argv.slice(2).map(Number);
const SIZES = asked.length > 0 ? asked : [1000, 10_000, 50_000];
/** In ms with 50,000 payments. */
const AIMS = {
  'change of month': 200,
  'month of 40 budgets': 200,
  'all years': 200,
  'letter of a search': 16,
  'ledger read anew': 16,
  'payment entered': 100,
  'the same, saved': 2000,
  'longest frame of it': 50,
  'frame while typing': 50,
  'longest frame': 50,
  'the same, graphs': 50,
};
const median = (values) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];

/** Runs in the page from its first moment: when somebody was signed in, and when the ledger could be read. */
function watchSignIn() {
  const moments = (window.signIn = {});
  const look = () => {
    if (document.body?.matches('.inWorkspace')) moments.start ??= performance.now();
    if (document.querySelector('#transactionContent > .rowContainer') && !document.querySelector('loader-container'))
      moments.end = performance.now();
    else requestAnimationFrame(look);
  };
  look();
}

/** Runs in the page: writes into a control of the tool bar and gives the time until the list has changed, or null if it doesn't. */
async function timeChange([id, value, type]) {
  const control = document.getElementById(id);
  let drawn = null;
  const list = new MutationObserver(() => (drawn ??= performance.now()));
  list.observe(document.getElementById('transactionContent'), { childList: true });
  const start = performance.now();
  if (control.setValue) control.setValue([value]);
  else control.value = value;
  control.dispatchEvent(new Event(type, { bubbles: true }));
  // The next change finds the page at rest.
  await new Promise((resolve) => setTimeout(resolve, 2500));
  list.disconnect();
  return drawn && drawn - start;
}

/** Runs in the page: types a search, and gives the time that the frame takes in which its rows appear. */
async function timeLetter(text) {
  const field = document.getElementById('searchSpending');
  let drawn = null;
  const list = new MutationObserver(() => (drawn ??= performance.now()));
  list.observe(document.getElementById('transactionContent'), { childList: true });
  await new Promise((resolve) => requestAnimationFrame(resolve));
  const start = performance.now();
  field.value = text;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  // Comes when the frame is done.
  const { port1, port2 } = new MessageChannel();
  const end = await new Promise((resolve) => {
    port1.onmessage = () => resolve(performance.now());
    port2.postMessage(null);
  });
  await new Promise((resolve) => setTimeout(resolve, 1500));
  list.disconnect();
  return Math.max(end, drawn ?? 0) - start;
}

/** Runs in the page: flies through the whole list and gives the length of every frame. */
async function scrollThrough() {
  const list = document.getElementById('transactionListScroll');
  const frames = [];
  const start = performance.now();
  for (let last = start, progress = 0; progress < 1;) {
    const now = await new Promise((resolve) => requestAnimationFrame(resolve));
    frames.push(now - last);
    last = now;
    progress = Math.min(1, (now - start) / 6000);
    list.scrollTop = progress * (list.scrollHeight - list.clientHeight);
  }
  return frames.slice(1);
}

/** Runs in the page: opens every graph, shows it for one year and for all again, and gives the longest frame meanwhile. */
async function redrawGraphs() {
  const years = document.getElementById('selectYear');
  let longest = 0;
  const watch = async (change) => {
    let last = performance.now();
    // A graph stands by then. Seconds later the browser tidies its memory, when it sees that nobody does anything.
    const end = last + 1200;
    // The frame that the change itself is in counts as well.
    change();
    while (last < end) {
      await new Promise((resolve) => requestAnimationFrame(resolve));
      const now = performance.now();
      longest = Math.max(longest, now - last);
      last = now;
    }
    await new Promise((resolve) => setTimeout(resolve, 1300));
  };
  for (const tab of document.querySelectorAll('.graphButtons')) {
    await watch(() => tab.click());
    for (const year of [String(new Date().getFullYear()), '1']) {
      await watch(() => {
        years.setValue([year]);
        years.dispatchEvent(new Event('change', { bubbles: true }));
      });
    }
  }
  return longest;
}

/** Resident memory of the host and of the API server below it, in MB. */
function hostMemory(pid) {
  const processes = execFileSync('ps', ['-A', '-o', 'pid=,ppid=,rss=,args='], { encoding: 'utf8' })
    .split('\n')
    .map((line) => /^\s*(\d+)\s+(\d+)\s+(\d+)\s+(.*)$/.exec(line) ?? []);
  const own = processes.filter(
    ([, id, parent, , command]) => Number(id) === pid || (Number(parent) === pid && command.includes('server.js')),
  );
  return own.reduce((sum, [, , , size]) => sum + Number(size), 0) / 1024;
}

async function measure(folder, size) {
  const window = await openLumeto(join(folder, `ledger-${size}`), ['--size', '1440x900'], { LUMETO_DEMO_ROWS: String(size) });
  try {
    const { page, pid } = window;
    const isReady = () => page.waitForFunction(() => window.signIn?.end, null, { timeout: 120_000 });
    await page.addInitScript(watchSignIn);
    // As on a computer that has never seen the user's data.
    await page.waitForSelector('#transactionContent > .rowContainer', { timeout: 120_000 });
    await page.evaluate(() => localStorage.clear());
    await page.reload();
    await isReady();
    const signIn = await page.evaluate(() => window.signIn.end - window.signIn.start);
    await page.waitForTimeout(5000);

    const entry = await measureEntry(page);
    const change = (...values) => page.evaluate(timeChange, values);
    const months = [];
    for (const month of ['9', '8', '7', '6', '5']) months.push(await change('monthSelectSpending', month, 'change'));
    await change('monthSelectSpending', '0', 'change');
    const everything = await change('selectYear', '1', 'change');
    const letters = [];
    await page.click('#toolbarSearchToggle');
    await page.waitForTimeout(1000);
    for (const text of ['t', 'te', 'tes', 'tesc', 'tesco', '']) letters.push(await page.evaluate(timeLetter, text));
    await page.keyboard.press('Escape');
    const frames = await page.evaluate(scrollThrough);
    const graphs = await page.evaluate(redrawGraphs);
    await change('selectYear', String(new Date().getFullYear()), 'change');
    const reading = await measureReading(page);
    const budgets = await measureBudgets(page);
    const bulk = await measureBulk(page);
    const memory = await page.evaluate(() => performance.memory.usedJSHeapSize / 2 ** 20);
    return {
      rows: reading.rows,
      'sign-in to ledger': signIn,
      'whole ledger sent': reading.time,
      'ledger read anew': reading.stand,
      'change of month': median(months),
      'month of 40 budgets': median(budgets),
      'all years': everything,
      'letter of a search': Math.max(...letters),
      'payment entered': entry.row,
      'payments refiled': bulk.count,
      'the same, drawn': bulk.drawn,
      'the same, saved': bulk.saved,
      'longest frame of it': bulk.longest,
      'frame while typing': entry.letter,
      'longest frame': Math.max(...frames),
      'the same, graphs': graphs,
      'frames over 16 ms': `${Math.round((100 * frames.filter((frame) => frame > 17.5).length) / frames.length)} %`,
      'page MB': memory,
      'host and server MB': hostMemory(pid),
    };
  } finally {
    await window.close();
  }
}

export async function measureLedger(folder) {
  const results = [];
  for (const size of SIZES) results.push(await measure(folder, size));
  const write = (value) => String(typeof value === 'number' ? Math.round(value) : value).padStart(9);
  const lines = Object.keys(results[0]).map((name) => {
    const aim = AIMS[name] ? `   at most ${AIMS[name]}` : '';
    return `  ${name.padEnd(20)}${results.map((result) => write(result[name])).join('')}${aim}`;
  });
  console.log(`The ledger, in ms where nothing else is said, and the aims with 50,000 payments:\n${lines.join('\n')}`);
}
