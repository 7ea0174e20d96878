/** The browser's part: it reads and draws new rows, at once when a script asks how high they are, and tidies its memory. */
const BROWSERS_PART = /GC|^(ParseHTML|UpdateLayoutTree|Layout|PrePaint|Paint|Layerize|Commit)$/;
const EVENTS = ['-*', 'devtools.timeline', 'blink.user_timing', 'v8'];
const SAMPLES = ['disabled-by-default-v8.cpu_profiler', 'disabled-by-default-v8.cpu_profiler.hires'];

/** Does something, and gives what the browser tells of it. With samples everything takes somewhat longer. */
export async function trace(page, act, { withSamples = false } = {}) {
  const browser = page.context().browser();
  await browser.startTracing(page, { categories: withSamples ? [...EVENTS, ...SAMPLES] : EVENTS });
  await page.evaluate(() => performance.mark('here'));
  await act();
  const { traceEvents } = JSON.parse(await browser.stopTracing());
  const { pid, tid } = traceEvents.find(({ name }) => name === 'here');
  const ofPage = traceEvents.filter((event) => event.pid === pid).toSorted((first, second) => first.ts - second.ts);
  return { events: readEvents(ofPage.filter((event) => event.tid === tid)), samples: readSamples(ofPage) };
}

/** What the page's main thread was busy with, in ms. */
function readEvents(traceEvents) {
  return traceEvents
    .map(({ name, ts, dur = 0 }) => ({ name, start: ts / 1000, end: (ts + dur) / 1000, isBrowsers: BROWSERS_PART.test(name) }))
    .toSorted((first, second) => first.start - second.start || second.end - first.end);
}

/** When one of Lumeto's functions was at work itself, and for how long: what the browser does for it has no address. */
function readSamples(traceEvents) {
  const own = new Set();
  const samples = [];
  let now = 0;
  for (const { name, args } of traceEvents) {
    if (name === 'Profile') now = args.data.startTime / 1000;
    if (name !== 'ProfileChunk') continue;
    const { cpuProfile = {}, timeDeltas = [] } = args.data;
    for (const { id, callFrame } of cpuProfile.nodes ?? []) if (callFrame.url) own.add(id);
    for (const [index, id] of (cpuProfile.samples ?? []).entries()) {
      const took = timeDeltas[index] / 1000;
      now += took;
      if (own.has(id)) samples.push({ at: now, took });
    }
  }
  return samples;
}

/** How long Lumeto's own functions worked within a time. */
export function ownWork({ events, samples }, { start, end }) {
  const browsers = events.filter((event) => event.isBrowsers && event.start < end && event.end > start);
  const isOwn = ({ at }) => at > start && at < end && !browsers.some((event) => event.start < at && event.end > at);
  return samples.filter(isOwn).reduce((sum, { took }) => sum + took, 0);
}

/** The longest that anything of Lumeto's kept the page busy at one go, without what the browser did meanwhile. */
export function longestTask({ events }) {
  let [longest, end, browsersEnd] = [0, 0, 0];
  let task = 0;
  for (const event of events) {
    if (event.start >= end) {
      longest = Math.max(longest, task);
      [task, end] = [event.end - event.start, event.end];
    }
    if (!event.isBrowsers || event.end <= browsersEnd) continue;
    task -= event.end - Math.max(event.start, browsersEnd);
    browsersEnd = event.end;
  }
  return Math.max(longest, task);
}
