import x11, { type XDisplay } from 'x11';
import type { Point } from '../src/main/platform/types.ts';

const Z_PIXMAP = 2;
const ALL_PLANES = 0xffffff;

async function connect(display: string): Promise<XDisplay> {
  return new Promise((resolve, reject) => {
    x11.createClient({ display, disableBigRequests: true }, (error, ready) => (error ? reject(error) : resolve(ready)));
  });
}

function readColour({ client, screen }: XDisplay, { x, y }: Point): Promise<number | undefined> {
  return new Promise((resolve) => {
    client.GetImage(Z_PIXMAP, screen[0]?.root ?? 0, x, y, 1, 1, ALL_PLANES, (error, image) => {
      resolve(error ? undefined : image.data.readUInt32LE(0) & ALL_PLANES);
    });
  });
}

/** Notes every colour that one point of an X screen takes on. */
export async function watchColours(name: string, point: Point): Promise<{ seen: number[]; stop(): void }> {
  const display = await connect(name);
  const seen: number[] = [];
  const timer = setInterval(async () => {
    const colour = await readColour(display, point);
    if (colour !== undefined && colour !== seen.at(-1)) seen.push(colour);
  }, 2);
  return {
    seen,
    stop() {
      clearInterval(timer);
      display.client.terminate();
    },
  };
}

/** Gives the empty screen a colour that nothing else has. */
export async function paintScreen(name: string, backgroundPixel: number): Promise<void> {
  const display = await connect(name);
  const { root = 0, pixel_width: width = 0, pixel_height: height = 0 } = display.screen[0] ?? {};
  display.client.ChangeWindowAttributes(root, { backgroundPixel });
  display.client.ClearArea(root, 0, 0, width, height, 0);
  // An answer means that everything before it has been done.
  await readColour(display, { x: 0, y: 0 });
  display.client.terminate();
}
