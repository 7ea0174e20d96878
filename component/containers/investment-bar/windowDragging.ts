import { endWindowDrag, moveWindowDrag, startWindowDrag } from '#core/hostBridge';

const windowDragMoveTolerance = 4;
const windowDragCursorStyleId = 'investmentWindowDragCursorStyle';

const controls =
  '#windowsIcons, #macWindowControls, a, button, input, textarea, select, custom-select, [contenteditable]:not([contenteditable="false"])';
const texts = '.investmentTicker, [data-investment-field] > span';

/** Moves the window with the pointer that pressed on its top bar. The host does the moving; the bar says when. */
export class WindowDragging {
  isFullscreen = false;

  private pointerId: number | null = null;
  private start: { x: number; y: number } | null = null;
  private state: 'idle' | 'tracking' | 'starting' | 'active' = 'idle';
  /** A late answer to the start of an earlier drag must not move the window. */
  private session = 0;
  private frame: number | null = null;
  private readonly listening = new AbortController();

  constructor(private readonly bar: HTMLElement) {
    const { signal } = this.listening;
    bar.addEventListener('pointerdown', (event) => this.press(event), { signal });
    bar.addEventListener('pointermove', (event) => this.move(event), { signal });
    bar.addEventListener('pointerup', ({ pointerId }) => pointerId === this.pointerId && this.drop(), { signal });
    bar.addEventListener('pointercancel', ({ pointerId }) => pointerId === this.pointerId && this.cancel(), { signal });
    window.addEventListener('blur', () => this.cancel(), { signal });
  }

  destroy(): void {
    this.cancel();
    this.listening.abort();
  }

  cancel(): void {
    if (this.state === 'idle') return;
    const isKnownToHost = this.state !== 'tracking';
    const { pointerId } = this;
    this.session += 1;
    this.state = 'idle';
    this.pointerId = null;
    this.start = null;
    if (this.frame !== null) cancelAnimationFrame(this.frame);
    this.frame = null;
    if (pointerId !== null && this.bar.hasPointerCapture(pointerId)) this.bar.releasePointerCapture(pointerId);
    document.getElementById(windowDragCursorStyleId)?.remove();
    if (isKnownToHost) endWindowDrag();
  }

  /** The window goes all the way, also when host or page have yet to follow. */
  private drop(): void {
    if (this.state === 'starting' || this.frame !== null) moveWindowDrag();
    this.cancel();
  }

  private press(event: PointerEvent): void {
    if (this.isFullscreen || event.button !== 0 || !event.isPrimary) return;
    this.cancel();
    if (!(event.target instanceof Element) || event.target.closest(controls) || isOnText(event.target, event)) return;
    this.session += 1;
    this.state = 'tracking';
    this.pointerId = event.pointerId;
    this.start = { x: event.clientX, y: event.clientY };
    this.bar.setPointerCapture(event.pointerId);
    showCursor('grab');
  }

  private move(event: PointerEvent): void {
    if (event.pointerId !== this.pointerId || !this.start) return;
    if ((event.buttons & 1) === 0) {
      this.cancel();
      return;
    }
    const isBeginning = this.state === 'tracking';
    if (isBeginning && Math.hypot(event.clientX - this.start.x, event.clientY - this.start.y) <= windowDragMoveTolerance) return;
    event.preventDefault();
    if (isBeginning) void this.begin();
    else if (this.state === 'active') this.queueMove();
  }

  private async begin(): Promise<void> {
    const { session } = this;
    this.state = 'starting';
    showCursor('grabbing');
    const isAgreed = await startWindowDrag().catch((error: unknown) => {
      console.warn('Unable to begin investment window drag.', error);
      return false;
    });
    if (session !== this.session) {
      if (isAgreed) endWindowDrag();
      return;
    }
    if (!isAgreed) {
      this.cancel();
      return;
    }
    this.state = 'active';
    this.queueMove();
  }

  /** The host reads the pointer itself, so one word a frame is enough. */
  private queueMove(): void {
    this.frame ??= requestAnimationFrame(() => {
      this.frame = null;
      if (this.state === 'active') moveWindowDrag();
    });
  }
}

/** The figures of a holding can be selected and copied; the room around them drags. */
function isOnText(target: Element, { clientX: x, clientY: y }: PointerEvent): boolean {
  const text = target.closest(texts);
  if (!text) return false;
  const range = document.createRange();
  range.selectNodeContents(text);
  return [...range.getClientRects()].some(({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom);
}

function showCursor(cursor: 'grab' | 'grabbing'): void {
  const style = document.getElementById(windowDragCursorStyleId) ?? document.head.appendChild(document.createElement('style'));
  style.id = windowDragCursorStyleId;
  style.textContent = `html, html * { cursor: ${cursor} !important; }`;
}
