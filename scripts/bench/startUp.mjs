import { join } from 'node:path';
import { openBareWindow, openLumeto } from './running.mjs';

const ROUNDS = 7;

const median = (values) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];

/** Milliseconds from the launch to the first thing there is to see, as the page's own clock has it. */
async function timeToPage(opening) {
  const window = await opening; if (process.env.DBG) console.log('open');
  const seen = await window.page.evaluate(async () => {
    const find = () => performance.getEntriesByName('first-contentful-paint')[0];
    while (!find()) await new Promise((resolve) => setTimeout(resolve, 20));
    return performance.timeOrigin + find().startTime;
  });
  if (process.env.DBG) console.log('seen'); await window.close(); if (process.env.DBG) console.log('closed');
  return seen - window.started;
}

export async function measureStartUp(folder) {
  const bare = [];
  const lumeto = [];
  // The first round fills both profiles and the disk cache.
  for (let round = 0; round <= ROUNDS; round += 1) {
    const times = [await timeToPage(openBareWindow(join(folder, 'bare'))), await timeToPage(openLumeto(join(folder, 'start-up'), ['--signed-out']))];
    if (round > 0) [bare, lumeto].forEach((list, index) => list.push(times[index]));
  }
  const ratios = lumeto.map((time, index) => time / bare[index]);
  console.log(`Start-up, from launch to a visible page (median of ${ROUNDS}):
  bare Chromium window  ${median(bare).toFixed(0)} ms
  Lumeto                ${median(lumeto).toFixed(0)} ms
  ratio                 ${median(ratios).toFixed(2)} (aim: at most 1.5)`);
}
