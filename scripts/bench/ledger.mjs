import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { measureEntry } from './entry.mjs';
import { measureBudgets } from './budgets.mjs';
import { measureBulk } from './bulk.mjs';
import { median, printFigures } from './figures.mjs';
import { isTrial, lastYear, measureIn, rest, rounds, watched } from './pace.mjs';
import { measureReading } from './reading.mjs';
import { openLumeto } from './running.mjs';
import { measureSearch } from './search.mjs';

/** Others can be asked for: npm run bench -- 200000 */
const asked = process.argv.slice(2).map(Number).filter(Boolean);
const SIZES = asked.length > 0 ? asked : isTrial ? [1000] : [1000, 10_000, 50_000];
/** In ms with 50,000 payments. */
const AIMS = {
  'change of month': 200,
  'month of 40 budgets': 200,
  'all years': 200,
  // The whole frame: the browser lays out and paints new rows in most of it.
  'letter of a search': 16,
  // Lumeto's own functions, without what the browser does for them: it also reads, moves and lays out the rows.
  'own work, a letter': 4,
  // The longest task, without the browser's tidying of memory, which 'ledger read anew' has in it.
  'own work, read anew': 16,
  'payment entered': 100,
  'the same, saved': 2000,
  'longest frame of it': 50,
  'frame while typing': 50,
  'longest frame': 50,
  'the same, graphs': 50,
};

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

/** Runs in the page from its first moment: chooses in the tool bar. */
function offerChoice() {
  window.choose = (id, value) => {
    const select = document.getElementById(id);
    select.setValue([value]);
    select.dispatchEvent(new Event('change', { bubbles: true }));
  };
}

/** Runs in the page: chooses in the tool bar, and gives the time until the list has changed. */
async function timeChoice([id, value]) {
  const drawn = new Promise((resolve) => {
    const list = new MutationObserver(() => {
      list.disconnect();
      resolve(performance.now());
    });
    list.observe(document.getElementById('transactionContent'), { childList: true });
  });
  const start = performance.now();
  window.choose(id, value);
  return (await drawn) - start;
}

/** Runs in the page: flies through the whole list and gives the length of every frame. */
async function scrollThrough(duration) {
  const list = document.getElementById('transactionListScroll');
  const frames = [];
  const start = performance.now();
  for (let last = start, progress = 0; progress < 1;) {
    const now = await new Promise((resolve) => requestAnimationFrame(resolve));
    frames.push(now - last);
    last = now;
    progress = Math.min(1, (now - start) / duration);
    list.scrollTop = progress * (list.scrollHeight - list.clientHeight);
  }
  return frames.slice(1);
}

/** Runs in the page: opens every graph, shows it for one year and for all again, and gives the longest frame meanwhile. */
async function redrawGraphs([year, duration]) {
  let longest = 0;
  const watch = async (change) => {
    let last = performance.now();
    // A graph stands by then. Seconds later the browser tidies its memory, when it sees that nobody does anything.
    const end = last + duration;
    // The frame that the change itself is in counts as well.
    change();
    while (last < end) {
      await new Promise((resolve) => requestAnimationFrame(resolve));
      const now = performance.now();
      longest = Math.max(longest, now - last);
      last = now;
    }
    await new Promise((resolve) => setTimeout(resolve, duration));
  };
  for (const tab of document.querySelectorAll('.graphButtons')) {
    await watch(() => tab.click());
    for (const shown of [year, '1']) await watch(() => window.choose('selectYear', shown));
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
    await page.addInitScript(offerChoice);
    // As on a computer that has never seen the user's data.
    await page.waitForSelector('#transactionContent > .rowContainer', { timeout: 120_000 });
    await page.evaluate(() => localStorage.clear());
    await page.reload();
    await isReady();
    const signIn = await page.evaluate(() => window.signIn.end - window.signIn.start);
    await rest(5000);
    await page.evaluate((year) => {
      window.choose('selectYear', year);
      window.choose('monthSelectSpending', '0');
    }, String(lastYear));
    await rest(2500);

    const entry = await measureEntry(page);
    const choose = async (...choice) => {
      await rest(2500);
      return measureIn(page, timeChoice, choice);
    };
    const months = [];
    for (const month of rounds(['9', '8', '7', '6', '5'])) months.push(await choose('monthSelectSpending', month));
    await choose('monthSelectSpending', '0');
    const everything = await choose('selectYear', '1');
    await rest(2500);
    const letter = await measureSearch(page);
    await rest(2500);
    const frames = await page.evaluate(scrollThrough, watched(6000));
    const graphs = await page.evaluate(redrawGraphs, [String(lastYear), watched(1200)]);
    await choose('selectYear', String(lastYear));
    const reading = await measureReading(page);
    const budgets = await measureBudgets(page);
    const bulk = await measureBulk(page);
    const memory = await page.evaluate(() => performance.memory.usedJSHeapSize / 2 ** 20);
    return {
      rows: reading.rows,
      'sign-in to ledger': signIn,
      'whole ledger sent': reading.time,
      'ledger read anew': reading.stand,
      'own work, read anew': reading.own,
      'change of month': median(months),
      'month of 40 budgets': budgets,
      'all years': everything,
      'letter of a search': letter.frame,
      'own work, a letter': letter.own,
      'payment entered': entry.row,
      'payments refiled': bulk.count,
      'the same, drawn': bulk.drawn,
      'the same, saved': bulk.saved,
      'longest frame of it': bulk.longest,
      'frame while typing': entry.letter,
      'longest frame': Math.max(...frames),
      'the same, graphs': graphs,
      'frames over 16 ms, %': (100 * frames.filter((frame) => frame > 17.5).length) / frames.length,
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
  printFigures('The ledger, in ms where nothing else is said, and the aims with 50,000 payments', results, AIMS);
}
