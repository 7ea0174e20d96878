import { UiEvents } from '#core/elements/uiEvents';
import type { DetachedOverlays } from './detachedOverlays';
import { writeContents } from './rowContents';
import { isTransactionDetailsOpen } from './transactionDetails';

const steps: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };

const rowOf = (target: EventTarget | null) => (target as Element).closest<HTMLElement>('.rowContainer')?.dataset.index;

/** The menus of the rows: each shows as a copy beside its arrow. */
export class RowMenus {
  /** Where the pointer was moved to, and the row that stood there; null once the list was scrolled. */
  #aim: { x: number; y: number; row?: string } | null = null;

  constructor(private readonly overlays: DetachedOverlays) {}

  followPointer({ clientX: x, clientY: y, target }: PointerEvent): void {
    this.#aim = { x, y, row: rowOf(target) };
  }

  forgetPointer(): void {
    this.#aim = null;
  }

  /** News may bring another row under a resting pointer just before the click, and its menu deletes. */
  press(icon: HTMLElement, { detail, clientX, clientY }: MouseEvent): void {
    const isByPointer = detail > 0;
    const hasRested = this.#aim?.x === clientX && this.#aim.y === clientY;
    if (isByPointer && hasRested && this.#aim?.row !== rowOf(icon)) return this.forgetPointer();
    this.#toggle(icon, !isByPointer);
  }

  #toggle(icon: HTMLElement, isByKeyboard: boolean): void {
    const { active } = this.overlays;
    if (active?.type === 'menu' && active.anchor === icon) return this.overlays.hideDetachedOverlay();
    const row = icon.closest<HTMLElement>('.rowContainer');
    const source = row?.querySelector<HTMLElement>('.rowDropDownMenu');
    if (!row || !source) return;
    writeContents(row, 'menu');
    labelViewButton(row, source);
    const copy = this.overlays.showDetachedOverlay({ anchor: icon, source, type: 'menu' });
    icon.classList.replace('icon-down', 'icon-up');
    if (isByKeyboard) focusItem(copy, 0);
    else UiEvents.mouseOutDistance([icon, copy], () => this.#hideOf(icon), 28);
  }

  /** Enter and Space press the arrow; in an open menu the arrow keys move. */
  handleKeydown(event: KeyboardEvent): void {
    const { target, key } = event;
    const icon = target instanceof Element ? target.closest<HTMLElement>('.rowDropDownMenuIcon') : null;
    const menu = this.overlays.active?.type === 'menu' ? this.overlays.active.copy : null;
    if (icon && (key === 'Enter' || key === ' ')) icon.click();
    else if (menu && key in steps) focusItem(menu, steps[key]);
    else return;
    event.preventDefault();
  }

  /** Another row's menu may have taken its place. */
  #hideOf(icon: HTMLElement): void {
    if (this.overlays.active?.anchor === icon) this.overlays.hideDetachedOverlay();
  }
}

function labelViewButton(row: HTMLElement, menu: HTMLElement): void {
  const details = row.querySelector<HTMLElement>(':scope > .transactionDropdown');
  const label = menu.querySelector('.transactionDropdownToggle > span');
  if (label) label.textContent = details && isTransactionDetailsOpen(details) ? 'Close Details' : 'View Details';
}

/** Moves from the item in focus, or to the first. */
function focusItem(menu: HTMLElement, step: number): void {
  const items = Array.from(menu.querySelectorAll<HTMLElement>('.menuItem'));
  const current = items.indexOf(document.activeElement as HTMLElement);
  items[current < 0 ? 0 : (current + step + items.length) % items.length]?.focus();
}
