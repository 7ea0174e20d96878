import { normaliseConfettiOptions, type ConfettiOptions, type ConfettiRequest } from './confettiOptions';
import { ConfettiParticles, type WindowSize } from './confettiParticles';
import { reducedMotion } from './motion';

interface Canvas {
  element: HTMLCanvasElement;
  context: CanvasRenderingContext2D;
}

/** Made by the first burst, and in the document only while one plays. */
let canvas: Canvas | null = null;
/** Grows with every burst and every end, so that a frame of an older burst does nothing. */
let generation = 0;
let pendingFrame = 0;
let complete: ((played: boolean) => void) | null = null;

function mayPlay(): boolean {
  return Boolean(document.body) && !document.hidden && 'requestAnimationFrame' in window && !reducedMotion.matches;
}

function createCanvas(): Canvas | null {
  const element = document.createElement('canvas');
  element.ariaHidden = 'true';
  element.dataset.confettiCanvas = 'true';
  element.style.cssText = 'position: fixed; inset: 0; width: 100vw; height: 100vh; pointer-events: none; contain: strict';
  const context = element.getContext('2d', { alpha: true, desynchronized: true });
  return context && { element, context };
}

function showCanvas(zIndex: number): Canvas | null {
  canvas ??= createCanvas();
  if (!canvas) return null;
  canvas.element.style.zIndex = String(zIndex);
  if (!canvas.element.isConnected) document.body.append(canvas.element);
  return canvas;
}

/** Follows the window; everything is drawn in its layout pixels. */
function fitCanvas({ element, context }: Canvas): WindowSize {
  const { innerWidth: width = 0, innerHeight: height = 0 } = window;
  const ratio = Math.min(Math.max(window.devicePixelRatio || 1, 1), 2);
  const pixels = { width: Math.round(width * ratio), height: Math.round(height * ratio) };
  if (element.width !== pixels.width) element.width = pixels.width;
  if (element.height !== pixels.height) element.height = pixels.height;
  context.setTransform(ratio, 0, 0, ratio, 0, 0);
  return { width, height };
}

function end(played: boolean): void {
  generation++;
  cancelAnimationFrame(pendingFrame);
  if (canvas) {
    canvas.context.setTransform(1, 0, 0, 1, 0, 0);
    canvas.context.clearRect(0, 0, canvas.element.width, canvas.element.height);
    canvas.element.remove();
  }
  complete?.(played);
  complete = null;
}

function play(shown: Canvas, options: ConfettiOptions, size: WindowSize): void {
  const own = ++generation;
  const particles = new ConfettiParticles(options, size);
  const started = performance.now();
  let before = started;
  const drawFrame = (now: number) => {
    if (own !== generation) return;
    const current = fitCanvas(shown);
    shown.context.clearRect(0, 0, current.width, current.height);
    const progress = Math.min(Math.max(now - started, 0) / options.duration, 1);
    const drawn = particles.draw(shown.context, current, (now - before) / 1000, progress);
    before = now;
    if (drawn > 0) pendingFrame = requestAnimationFrame(drawFrame);
    else end(true);
  };
  pendingFrame = requestAnimationFrame(drawFrame);
}

/** Paper confetti over the whole window, one burst at a time. */
export const Confetti = {
  /** True once the last piece has fallen out of the window; false when nothing played, or not to the end. */
  burst(request?: ConfettiRequest): Promise<boolean> {
    if (!mayPlay()) return Promise.resolve(false);
    end(false);
    const options = normaliseConfettiOptions(request);
    return new Promise((resolve) => {
      complete = resolve;
      const shown = showCanvas(options.zIndex);
      const size = shown && fitCanvas(shown);
      if (shown && size?.width && size.height) play(shown, options, size);
      else end(false);
    });
  },

  burstBottomCentre(request?: ConfettiRequest): Promise<boolean> {
    return Confetti.burst({ ...request, origin: { x: 0.5, y: 1 } });
  },

  reset(): void {
    end(false);
  },
};
