import { setTimeout as pause } from 'node:timers/promises';
import x11, { type TestInput, type XDisplay } from 'x11';
import type { Point } from '../src/main/platform/types.ts';

const Z_PIXMAP = 2;
const ALL_PLANES = 0xffffff;
const LEFT_BUTTON = 1;
/** About as often as a mouse tells where it is. */
const STEP_MS = 8;
const DRAG_STEPS = 25;
/** Nobody takes hold of something else sooner. */
const NEXT_HOLD_MS = 200;
/** Whoever drags something that does not follow moves on a little. */
const NUDGE_MS = 500;

/** An X screen as a person has it before them: colours to see, a mouse to move. */
export class XScreen {
  private constructor(
    private readonly display: XDisplay,
    private readonly input: TestInput,
  ) {}

  static async open(name: string): Promise<XScreen> {
    const display = await new Promise<XDisplay>((resolve, reject) => {
      x11.createClient({ display: name, disableBigRequests: true }, (error, ready) => (error ? reject(error) : resolve(ready)));
    });
    const input = await new Promise<TestInput>((resolve, reject) => {
      display.client.require('xtest', (error, found) => (error ? reject(error) : resolve(found)));
    });
    return new XScreen(display, input);
  }

  close(): void {
    this.display.client.terminate();
  }

  colourAt({ x, y }: Point): Promise<number | undefined> {
    return new Promise((resolve) => {
      this.display.client.GetImage(Z_PIXMAP, this.root, x, y, 1, 1, ALL_PLANES, (error, image) => {
        resolve(error ? undefined : image.data.readUInt32LE(0) & ALL_PLANES);
      });
    });
  }

  /** Notes every colour that one point takes on, until it is stopped. */
  watchColours(point: Point): { seen: number[]; stop(): void } {
    const seen: number[] = [];
    const timer = setInterval(async () => {
      const colour = await this.colourAt(point);
      if (colour !== undefined && colour !== seen.at(-1)) seen.push(colour);
    }, 2);
    return { seen, stop: () => clearInterval(timer) };
  }

  /** Gives the empty screen a colour that nothing else has. */
  async paint(backgroundPixel: number): Promise<void> {
    const { client, screen } = this.display;
    client.ChangeWindowAttributes(this.root, { backgroundPixel });
    client.ClearArea(this.root, 0, 0, screen[0]?.pixel_width ?? 0, screen[0]?.pixel_height ?? 0, 0);
    // An answer means that everything before it has been done.
    await this.colourAt({ x: 0, y: 0 });
  }

  /** Takes hold at one point and lets go at another once what is dragged has followed, as a person does on a slow computer. */
  async drag(from: Point, to: Point, followed: () => Promise<unknown>): Promise<void> {
    const { ButtonPress, ButtonRelease } = this.input;
    await this.point(from);
    this.input.FakeInput(ButtonPress, LEFT_BUTTON, 0, this.root, 0, 0);
    for (let step = 1; step <= DRAG_STEPS; step += 1) {
      const share = step / DRAG_STEPS;
      await this.point({ x: Math.round(from.x + (to.x - from.x) * share), y: Math.round(from.y + (to.y - from.y) * share) });
    }
    const nudging = setInterval(() => [{ x: to.x + 1, y: to.y }, to].forEach((place) => this.moveTo(place)), NUDGE_MS);
    await followed().finally(() => {
      clearInterval(nudging);
      this.input.FakeInput(ButtonRelease, LEFT_BUTTON, 0, this.root, 0, 0);
    });
    await pause(NEXT_HOLD_MS);
  }

  private async point(place: Point): Promise<void> {
    this.moveTo(place);
    await pause(STEP_MS);
  }

  private moveTo({ x, y }: Point): void {
    this.input.FakeInput(this.input.MotionNotify, 0, 0, this.root, x, y);
  }

  private get root(): number {
    return this.display.screen[0]?.root ?? 0;
  }
}
