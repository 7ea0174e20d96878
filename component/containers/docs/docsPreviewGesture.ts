/*
 * Shows a small preview of the guide for whatever the pointer is on while a key combination is
 * held, and opens the full guide on a click. A key press arms the gesture; from then on each
 * pointer move leads through point, which shows a preview, lets it linger or hides it, and then
 * places it. The armed flag, the last pointer position and the area shown are shared by all these
 * steps. Letting go of the modifier, Escape or leaving the window resets them, and the abort
 * signal removes the listeners.
 */
import { areasAround } from '#containers/context-menu/docsGuide';
import { deepElementFromPoint } from '#containers/context-menu/editableTarget';
import '#containers/shared-ui/shortcuts/shortcuts';
import { EventBus } from '#core/eventBus';
import { shorten, summaryOf } from './docsContent';
import type { DocumentationStore } from './documentationStore';

interface Panel {
  readonly isOpen: boolean;
  contains(target: EventTarget | null): boolean;
  open(id: string): void;
  close(): void;
}

const summaryLength = 210;
const silenceMs = 450;
const lingerMs = 180;
/** How far the pointer may stray from what it points at. */
const reach = 15;
const gutter = 16;
const element = (id: string) => document.getElementById(id)!;
/**
 * The first area with a guide wins, in the order in which areasAround gives them.
 */
const areaOf = (target: Element | null) => areasAround(target).find((area) => area.hasAttribute('data-docs')) as HTMLElement | undefined;

/** Modifier and D, then pointing: shows what an area is for, as long as the modifier is held. A click opens its guide. */
export class DocsPreviewGesture {
  private isArmed = false;
  private pointer: { x: number; y: number } | null = null;
  private shownFor: { id: string; area: HTMLElement } | null = null;
  /**
   * The timer that will hide the preview, or 0 when none is running.
   */
  private leaving = 0;
  /**
   * Set by a press that the gesture has taken and kept until its click, because the gesture is no
   * longer armed by then.
   */
  private holdsPress = false;
  private readonly preview = element('docsContainer');

  constructor(
    private readonly model: DocumentationStore,
    private readonly panel: Panel,
    signal: AbortSignal,
  ) {
    // Capturing lets these listeners run before those of the elements under the pointer, even if
    // those stop the event.
    const early = { signal, capture: true };
    document.addEventListener('keydown', (event) => this.press(event), { signal });
    // Where Command is held, the system doesn't tell when D is let go.
    document.addEventListener('keyup', ({ key }) => ['Control', 'Meta'].includes(key) && this.reset(), { signal });
    document.addEventListener('pointermove', (event) => this.move(event), early);
    // Ahead of the page: a list's option is chosen as soon as it is pressed.
    for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click'] as const)
      window.addEventListener(type, (event) => this.activate(event), early);
    // A key let go in another window sends no keyup here, so the gesture would stay armed.
    window.addEventListener('blur', () => this.reset(), { signal });
    document.addEventListener('visibilitychange', () => document.hidden && this.reset(), { signal });
  }

  reset(): void {
    this.isArmed = false;
    this.hide();
  }

  /** Again after news: the guide may read differently now. */
  refresh(): void {
    // Without this, show would take the same id for unchanged and keep the former text.
    this.shownFor = null;
    this.point();
  }

  private press(event: KeyboardEvent): void {
    if (event.key === 'Escape') return this.reset();
    if (event.key.toLowerCase() !== 'd' || !(event.ctrlKey || event.metaKey) || event.altKey || event.shiftKey) return;
    // This comes before the check for repeats, so that holding the key down doesn't set off the
    // browser's own shortcut either.
    event.preventDefault();
    if (event.repeat || !document.hasFocus()) return;
    this.isArmed = true;
    // Over the open panel the gesture is armed but leaves the panel alone. Anywhere else the panel
    // makes way for the preview.
    if (this.panel.isOpen && this.panel.contains(this.pointed())) return;
    this.panel.close();
    this.point();
  }

  private move({ clientX, clientY }: PointerEvent): void {
    this.pointer = { x: clientX, y: clientY };
    if (this.isArmed) this.point();
  }

  private pointed(): Element | null {
    return this.pointer && deepElementFromPoint(this.pointer.x, this.pointer.y);
  }

  private point(): void {
    const target = this.pointed();
    if (!this.isArmed || !target || this.panel.contains(target)) return this.hide();
    const area = areaOf(target);
    const id = area?.dataset.docs ?? '';
    // An id without a guide counts as no area. Once the pointer is out of reach, ||= keeps later
    // moves from starting the timer again, so the preview goes 180 ms after the first such move,
    // not after the last.
    if (area && this.model.get(id)) this.show(id, area);
    else if (!this.isNear()) this.leaving ||= window.setTimeout(() => this.hide(), lingerMs);
    this.place();
  }

  private isNear(): boolean {
    const box = this.shownFor?.area.getBoundingClientRect();
    // An area that has left the page has a box of zero width and is never near.
    if (!box?.width || !this.pointer) return false;
    const { x, y } = this.pointer;
    return x >= box.left - reach && x <= box.right + reach && y >= box.top - reach && y <= box.bottom + reach;
  }

  private show(id: string, area: HTMLElement): void {
    window.clearTimeout(this.leaving);
    this.leaving = 0;
    // Summing up a guide means parsing it, so the text is written only when the id changes. The
    // area is stored each time, since two areas can name the same guide.
    if (this.shownFor?.id !== id) {
      const { title, lineage } = this.model.get(id)!;
      element('docsPreviewGroup').textContent = ['Documentation', ...lineage].join(' / ');
      element('docsHeader').textContent = title;
      element('docsSummary').textContent = shorten(summaryOf(this.model.content(id)[0]?.content ?? ''), summaryLength);
    }
    this.shownFor = { id, area };
    this.preview.dataset.shown = 'true';
  }

  private hide(): void {
    window.clearTimeout(this.leaving);
    this.leaving = 0;
    this.shownFor = null;
    this.preview.dataset.shown = 'false';
  }

  /** Beside the pointer, on whichever side there is room. */
  private place(): void {
    // The size can be trusted only while the preview is shown.
    if (!this.pointer || this.preview.dataset.shown !== 'true') return;
    const { offsetWidth: width, offsetHeight: height, style } = this.preview;
    const { x, y } = this.pointer;
    // With a width of 300 in a window of 1000, a pointer at 700 would need 1040, so the preview
    // goes to the left, at 376.
    const left = x + 24 + width + gutter > innerWidth ? x - width - 24 : x + 24;
    const top = y + 18 + height + gutter > innerHeight ? y - height - 18 : y + 18;
    // The gutter is applied last, so a preview wider than the window still starts inside it.
    style.left = `${Math.max(gutter, Math.min(left, innerWidth - width - gutter))}px`;
    style.top = `${Math.max(gutter, Math.min(top, innerHeight - height - gutter))}px`;
  }

  private activate(event: MouseEvent): void {
    const { button, detail, target, type } = event;
    if (type === 'pointerdown') this.holdsPress = this.isArmed && button === 0 && !this.panel.contains(target);
    // A click without a press comes from the keyboard.
    if (!this.holdsPress || (type === 'click' && detail === 0)) return;
    // The whole sequence from press to click is withheld from the page; only pointerdown goes on
    // to open a guide.
    event.preventDefault();
    event.stopImmediatePropagation();
    // However long it takes, what follows the press belongs to it.
    if (type === 'click') this.holdsPress = false;
    if (type !== 'pointerdown') return;
    EventBus.emit('Shortcuts:Suppress', { duration: silenceMs });
    // The path reaches into open shadow trees, where the target would be just their host. The id
    // must be read before reset, which forgets the area shown.
    const id = areaOf(event.composedPath()[0] as Element)?.dataset.docs || this.shownFor?.id;
    this.reset();
    if (id) this.panel.open(id);
  }
}
