import { median } from './figures.mjs';
import { rest, rounds } from './pace.mjs';

const WORD = 'tesc';
/** The browser's part, which it does at once when a script asks how high the new rows are. */
const DRAWING = new Set(['UpdateLayoutTree', 'Layout']);

/** Runs in the page: types a search, and marks the frame in which its rows appear. */
async function typeLetter(text) {
  const field = document.getElementById('searchSpending');
  await new Promise((resolve) => requestAnimationFrame(resolve));
  performance.mark('letter typed');
  field.value = text;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  performance.mark('letter answered');
  // Comes when the frame is done.
  const { port1, port2 } = new MessageChannel();
  await new Promise((resolve) => {
    port1.onmessage = resolve;
    port2.postMessage(null);
  });
  performance.mark('letter shown');
}

/** How long each letter's frame took, and what of it was Lumeto's own work. */
function readFrames(trace) {
  const events = JSON.parse(trace).traceEvents.toSorted((first, second) => first.ts - second.ts);
  const [starts, answers, ends] = ['typed', 'answered', 'shown'].map((what) => events.filter(({ name }) => name === `letter ${what}`));
  return starts.map(({ ts: start, pid, tid }, index) => {
    const isMeanwhile = ({ ts }) => ts > start && ts < answers[index].ts;
    const drawing = events.filter((event) => DRAWING.has(event.name) && event.pid === pid && event.tid === tid && isMeanwhile(event));
    const drawn = drawing.reduce((sum, { dur }) => sum + dur, 0);
    return { frame: (ends[index].ts - start) / 1000, own: (answers[index].ts - start - drawn) / 1000 };
  });
}

/** The slowest letter of a word, which is typed three times and deleted again. */
export async function measureSearch(page) {
  await page.click('#toolbarSearchToggle');
  const texts = [...Array.from(WORD, (_, index) => WORD.slice(0, index + 1)), ''];
  const browser = page.context().browser();
  await browser.startTracing(page, { categories: ['-*', 'devtools.timeline', 'blink.user_timing'] });
  for (const text of rounds([texts, texts, texts]).flat()) {
    await rest(1000);
    await page.evaluate(typeLetter, text);
  }
  const frames = readFrames(await browser.stopTracing());
  await page.keyboard.press('Escape');
  const slowest = (part) =>
    Math.max(
      ...texts.map((_, letter) => median(frames.filter((_frame, index) => index % texts.length === letter).map((frame) => frame[part]))),
    );
  return { frame: slowest('frame'), own: slowest('own') };
}
