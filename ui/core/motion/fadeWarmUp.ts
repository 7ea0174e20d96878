/*
 * Plays a nearly invisible animation once and remembers that it has been done. Callers that come
 * while it runs share one promise, and later ones get a resolved promise. A probe that fails still
 * counts as warm, so fades aren't held up by it again.
 */
import { nextFrame } from './motion';

const warmUpMs = 80;
/**
 * Leaves the animation of 80 ms another 100 ms before the warm-up goes on without it.
 */
const patienceMs = 180;

let warm = false;
let inFlight: Promise<void> | null = null;

export const isWarm = () => warm;

function documentBody(): Promise<HTMLElement | null> {
  // The body is null while the head is still being parsed.
  if (document.body) return Promise.resolve(document.body);
  return new Promise((resolve) => {
    document.addEventListener('DOMContentLoaded', () => resolve(document.body), { once: true });
  });
}

function createProbe(): HTMLElement {
  const probe = document.createElement('div');
  probe.setAttribute('aria-hidden', 'true');
  Object.assign(probe.style, {
    position: 'fixed',
    top: '0',
    left: '0',
    width: '2px',
    height: '2px',
    opacity: '0.001',
    background: 'rgba(255, 255, 255, 0.001)',
    transform: 'translate3d(0, 2px, 0)',
    filter: 'blur(4px)',
    willChange: 'opacity, transform, filter',
    contain: 'layout paint style',
    pointerEvents: 'none',
    zIndex: '2147483647',
  });
  return probe;
}

async function runProbe(probe: HTMLElement): Promise<void> {
  await nextFrame();
  await nextFrame();
  // Something else may have emptied the body during the two frames.
  if (!probe.isConnected) return;
  const animation = probe.animate(
    [
      { opacity: 0.001, transform: 'translate3d(0, 2px, 0)', filter: 'blur(4px)' },
      { opacity: 0.002, transform: 'translate3d(0, 0, 0)', filter: 'blur(0)' },
    ],
    { duration: warmUpMs, easing: 'ease-out', fill: 'both' },
  );
  let timer = 0;
  // The catch is needed on the slow path too: when the timer wins, the cancel below rejects the
  // finished promise.
  await Promise.race([animation.finished.catch(() => {}), new Promise((resolve) => (timer = window.setTimeout(resolve, patienceMs)))]);
  window.clearTimeout(timer);
  animation.cancel();
}

async function warmUp(): Promise<void> {
  const body = await documentBody();
  if (body) {
    const probe = createProbe();
    body.append(probe);
    // Reading the box forces a layout, so the probe has its starting styles before it is animated.
    probe.getBoundingClientRect();
    await runProbe(probe).catch(() => {});
    probe.remove();
    // Set before inFlight is cleared, so no caller can find both unset and start a second probe.
    warm = true;
  }
  inFlight = null;
}

/**
 * Runs one tiny invisible animation, so that the first real fade doesn't pay
 * for setting up the compositor.
 */
export function warmFadeEngine(): Promise<void> {
  if (warm) return Promise.resolve();
  // The function awaits the body before it does anything else, so it can't clear inFlight before
  // this assignment.
  inFlight ??= warmUp();
  return inFlight;
}
