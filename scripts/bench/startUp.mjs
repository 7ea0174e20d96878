import { join } from 'node:path';
import { median } from './figures.mjs';
import { isTrial } from './pace.mjs';
import { openBareWindow, openLumeto } from './running.mjs';
import { waitForSight } from './sight.mjs';

const ROUNDS = isTrial ? 1 : 7;
/** Both windows open in the middle of the screen; this lies well inside. */
const INSIDE = { x: 640, y: 300, width: 320, height: 400 };

async function timeToSight(open) {
  const started = Date.now();
  const [seen, window] = await Promise.all([waitForSight(process.env.LUMETO_TEST_DISPLAY, INSIDE), open()]);
  await window.close();
  return seen - started;
}

export async function measureStartUp(folder) {
  if (!process.env.LUMETO_TEST_DISPLAY) {
    console.log('Start-up is measured on a screen of its own, which needs Xvfb and openbox.');
    return;
  }
  const bare = [];
  const lumeto = [];
  // The first round fills both profiles and the disk cache.
  for (let round = 0; round <= ROUNDS; round += 1) {
    const bareTime = await timeToSight(() => openBareWindow(join(folder, 'bare')));
    const lumetoTime = await timeToSight(() => openLumeto(join(folder, 'start-up'), ['--signed-out']));
    if (round === 0) continue;
    bare.push(bareTime);
    lumeto.push(lumetoTime);
  }
  const ratios = lumeto.map((time, index) => time / bare[index]);
  console.log(`Start-up, from launch to something to read on the screen (median of ${ROUNDS}):
  bare Chromium window  ${median(bare)} ms
  Lumeto                ${median(lumeto)} ms
  ratio                 ${median(ratios).toFixed(2)} (aim: at most 1.5)`);
}
