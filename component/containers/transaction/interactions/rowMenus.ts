import { UiEvents } from '#core/elements/uiEvents';
import type { DetachedOverlays } from './detachedOverlays';
import { writeContents } from './rowContents';
import { isTransactionDetailsOpen } from './transactionDetails';

const steps: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };

/** The menus of the rows: each shows as a copy beside its arrow. */
export class RowMenus {
  constructor(private readonly overlays: DetachedOverlays) {}

  rowDropdownToggle(icon: HTMLElement, isByKeyboard = false): void {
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
