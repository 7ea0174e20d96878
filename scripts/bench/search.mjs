import { median } from './figures.mjs';
import { rest, rounds } from './pace.mjs';
import { ownWork, trace } from './trace.mjs';

const WORD = 'tesc';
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

/** How long each letter's frame took, and Lumeto's own functions in it. */
function readFrames(traced) {
  const momentsOf = (what) => traced.events.filter(({ name }) => name === `letter ${what}`).map(({ start }) => start);
  const [answers, ends] = [momentsOf('answered'), momentsOf('shown')];
  return momentsOf('typed').map((start, index) => ({ frame: ends[index] - start, own: ownWork(traced, { start, end: answers[index] }) }));
}

/**
 * The slowest letter of a word, which is typed ten times and deleted again: a profile misses some milliseconds at a stretch,
 * and gives them to whatever comes next.
 */
export async function measureSearch(page) {
  await page.click('#toolbarSearchToggle');
  const texts = [...Array.from(WORD, (_, index) => WORD.slice(0, index + 1)), ''];
  const typeAll = async () => {
    for (const text of rounds(Array(10).fill(texts)).flat()) {
      await rest(1000);
      await page.evaluate(typeLetter, text);
    }
  };
  const traced = await trace(page, typeAll, { withSamples: true });
  await page.keyboard.press('Escape');
  const frames = readFrames(traced);
  const timesOf = (letter, part) => frames.filter((_, index) => index % texts.length === letter).map((frame) => frame[part]);
  const slowest = (part) => Math.max(...texts.map((_, letter) => median(timesOf(letter, part))));
  return { frame: slowest('frame'), own: slowest('own') };
}
