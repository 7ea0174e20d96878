/** The browser's part: it draws, at once when a script asks how high new rows are, and tidies its memory. */
const BROWSERS_PART = /GC|^(UpdateLayoutTree|Layout|PrePaint|Paint|Layerize|Commit)$/;

/** Does something, and gives what the page's main thread was busy with meanwhile, in ms and in its order. */
export async function traceWork(page, act) {
  const browser = page.context().browser();
  await browser.startTracing(page, { categories: ['-*', 'devtools.timeline', 'blink.user_timing', 'v8'] });
  await page.evaluate(() => performance.mark('here'));
  await act();
  const { traceEvents } = JSON.parse(await browser.stopTracing());
  const { pid, tid } = traceEvents.find(({ name }) => name === 'here');
  return traceEvents
    .filter((event) => event.pid === pid && event.tid === tid)
    .map(({ name, ts, dur = 0 }) => ({ name, start: ts / 1000, end: (ts + dur) / 1000 }))
    .toSorted((first, second) => first.start - second.start || second.end - first.end);
}

/** What of a time was Lumeto's own work. */
export function ownWork(events, { start, end }) {
  let own = end - start;
  let counted = start;
  for (const event of events) {
    if (!BROWSERS_PART.test(event.name) || event.end <= counted || event.start >= end) continue;
    own -= Math.min(event.end, end) - Math.max(event.start, counted);
    counted = event.end;
  }
  return own;
}

/** The most that Lumeto did at one go. */
export function longestWork(events) {
  const tasks = [];
  for (const event of events) if (event.start >= (tasks.at(-1)?.end ?? 0)) tasks.push(event);
  const longest = tasks.toSorted((first, second) => second.end - second.start - (first.end - first.start)).slice(0, 50);
  return Math.max(...longest.map((task) => ownWork(events, task)));
}
