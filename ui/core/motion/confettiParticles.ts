import { clamp, type ConfettiOptions } from './confettiOptions';

export interface WindowSize {
  width: number;
  height: number;
}

const between = (lowest: number, highest: number): number => lowest + Math.random() * (highest - lowest);
const around = (reach: number): number => between(-reach, reach);
const fullTurn = 2 * Math.PI;
/** Seconds: after a stutter the pieces go on from where they were. */
const longestStep = 0.032;

/** All pieces of one burst, in lists side by side, so that no frame makes anything new. */
export class ConfettiParticles {
  private readonly colour: Uint8Array;
  private readonly x: Float32Array;
  private readonly y: Float32Array;
  private readonly vx: Float32Array;
  private readonly vy: Float32Array;
  private readonly width: Float32Array;
  private readonly height: Float32Array;
  private readonly rotation: Float32Array;
  private readonly spin: Float32Array;
  private readonly phase: Float32Array;
  private readonly wobble: Float32Array;

  constructor(
    private readonly options: ConfettiOptions,
    window: WindowSize,
  ) {
    const { particleCount } = options;
    const list = () => new Float32Array(particleCount);
    this.colour = new Uint8Array(particleCount);
    [this.x, this.y, this.vx, this.vy, this.width] = [list(), list(), list(), list(), list()];
    [this.height, this.rotation, this.spin, this.phase, this.wobble] = [list(), list(), list(), list(), list()];
    this.launch(window);
  }

  private launch(window: WindowSize): void {
    const { area, colours, gravity, origin, particleCount, scalar, startVelocity } = this.options;
    const start = { x: window.width * origin.x, y: window.height * origin.y };
    const reach = (window.width * area.width) / 200;
    const left = Math.max(0, start.x - reach);
    const right = Math.min(window.width, start.x + reach);
    const top = Math.max(0, start.y - (window.height * area.height) / 100);
    const room = { width: Math.max(right - left, 80), height: Math.max(start.y - top, 80) };
    const scatter = { x: clamp(0.035 * room.width, 8, 28), y: clamp(0.02 * room.height, 4, 12) };
    const fastestAside = Math.max(1.15 * room.width, 260);

    for (let index = 0; index < particleCount; index++) {
      const side = Math.random() < 0.5 ? -1 : 1;
      const distance = (room.width / 2) * Math.random() ** 0.72 * between(0.24, 1);
      const landing = clamp(start.x + side * distance, left, right);
      const apex = room.height * between(0.36, 0.96);
      const speed = Math.sqrt(2 * gravity * apex) * between(0.86, 1.08) * (startVelocity / 680);
      const timeToApex = Math.max(speed / gravity, 0.24);
      const size = scalar * between(5, 10);

      this.vx[index] = clamp(((landing - start.x) / timeToApex) * between(0.86, 1.14), -fastestAside, fastestAside);
      this.vy[index] = -speed;
      this.x[index] = start.x + around(scatter.x);
      this.y[index] = start.y + around(scatter.y);
      this.width[index] = size * between(0.8, 1.45);
      this.height[index] = size * between(0.28, 0.52);
      this.rotation[index] = between(0, fullTurn);
      this.phase[index] = between(0, fullTurn);
      this.spin[index] = around(11);
      this.wobble[index] = between(14, 42) * (0.62 + area.width / 160);
      this.colour[index] = index % colours.length;
    }
  }

  /** Moves every piece on and draws it; how many are still to be seen, or yet to come down. */
  draw(context: CanvasRenderingContext2D, window: WindowSize, elapsed: number, progress: number): number {
    const { area, colours, gravity, particleCount } = this.options;
    const { x, y, vx, vy, width, height, rotation, spin, phase, wobble, colour } = this;
    const step = clamp(elapsed, 0, longestStep);
    const sway = progress * 4 * fullTurn;
    const wind = Math.sin(progress * fullTurn) * (18 + 0.18 * area.width);
    let drawn = 0;

    for (let index = 0; index < particleCount; index++) {
      vy[index] += gravity * step;
      vx[index] += wind * step;
      x[index] += (vx[index] + Math.sin(sway + phase[index]) * wobble[index]) * step;
      y[index] += vy[index] * step;
      rotation[index] += spin[index] * step;
      const hasFallen = vy[index] > 0 && y[index] - Math.max(width[index], height[index]) > window.height;
      if (hasFallen) continue;

      const seenHeight = height[index] * Math.max(0.25, Math.abs(Math.cos(rotation[index])));
      context.save();
      context.translate(x[index], y[index]);
      context.rotate(rotation[index]);
      context.fillStyle = colours[colour[index]];
      context.fillRect(-width[index] / 2, -seenHeight / 2, width[index], seenHeight);
      context.restore();
      drawn++;
    }
    return drawn;
  }
}
