import { setTimeout as pause } from 'node:timers/promises';
import x11 from 'x11';

const Z_PIXMAP = 2;
const ALL_PLANES = 0xffffff;
const LOOK_MS = 5;
const LONGEST_MS = 60_000;
/** Out of 255: what stands out from its surroundings this much is seen, though it may still be fading in. */
const VISIBLE = 48;

/** Answers when there is something to read in a part of the screen, whoever draws it. */
export async function waitForSight(display, { x, y, width, height }) {
  const { client, screen } = await new Promise((resolve, reject) => {
    x11.createClient({ display, disableBigRequests: true }, (error, ready) => (error ? reject(error) : resolve(ready)));
  });
  const look = () =>
    new Promise((resolve, reject) => {
      client.GetImage(Z_PIXMAP, screen[0].root, x, y, width, height, ALL_PLANES, (error, image) =>
        error ? reject(error) : resolve(image.data),
      );
    });
  try {
    for (const end = Date.now() + LONGEST_MS; Date.now() < end; await pause(LOOK_MS)) {
      if (contrastOf(await look()) >= VISIBLE) return Date.now();
    }
  } finally {
    client.terminate();
  }
  throw new Error('Nothing has appeared');
}

/** The green of each pixel stands for its brightness. */
function contrastOf(pixels) {
  let darkest = 255;
  let brightest = 0;
  for (let place = 1; place < pixels.length; place += 4) {
    if (pixels[place] < darkest) darkest = pixels[place];
    if (pixels[place] > brightest) brightest = pixels[place];
  }
  return brightest - darkest;
}
