import { nextFrame, pause } from './motion';

const awaited = new Set<Promise<unknown>>();
let lastTurn: Promise<void> = Promise.resolve();

/** A hidden window has no frames. */
const LONGEST_WAIT_MS = 250;

/** Resolves once what has just been written is on the screen: the browser begins a second frame only then. */
export function framePainted(): Promise<void> {
  const painted = nextFrame()
    .then(nextFrame)
    .then(() => pause());
  return Promise.race([painted, pause(LONGEST_WAIT_MS)]);
}

/** What somebody waits for, such as the rows of a month that was just chosen: graphs come after it. */
export function drawFirst(work: Promise<unknown>): void {
  awaited.add(work);
  const forget = () => awaited.delete(work);
  work.then(forget, forget);
}

/** One news changes several graphs, each a good part of a frame's work: every frame has room for one of them. */
export function drawingTurn(): Promise<void> {
  lastTurn = lastTurn.then(async () => {
    do await Promise.allSettled(awaited);
    while (awaited.size > 0);
    await framePainted();
  });
  return lastTurn;
}
