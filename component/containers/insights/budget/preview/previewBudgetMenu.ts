import { AnchorWatch } from '#containers/shared-ui/floating/anchorWatch';
import { placePanel, type Size } from '#containers/shared-ui/floating/placement';
import { UiEvents } from '#core/elements/uiEvents';
import { placeSubmenu } from './menuPlacement';

interface OpenMenu {
  root: HTMLElement;
  toggle: HTMLElement;
  panel: HTMLElement;
  watch: AnchorWatch;
  listening: AbortController;
}

const LEAVE_DISTANCE = 28;
const SUBMENU = '.previewBudgetSubmenuItem';
const OPTION = '.previewBudgetPeriodOption';

const naturalSize = (element: HTMLElement) => ({ width: element.offsetWidth, height: element.scrollHeight + 2 });

/** The menus of the preview's rows; one is open at a time. */
export class PreviewBudgetMenu {
  #open: OpenMenu | null = null;

  attachListeners(): void {
    UiEvents.onClick('.previewBudgetMenuToggle', (event, toggle) => {
      if (this.#open?.toggle === toggle) this.close();
      else this.#show(toggle, event.detail > 0);
    });
    UiEvents.onClick('.previewBudgetPeriodMenuToggle', (event, { parentElement }) => {
      const isOpen = parentElement!.classList.contains('is-submenu-open');
      // The pointer has opened it on its way to the click.
      if (event.detail === 0 || !isOpen) this.#toggleSubmenu(!isOpen);
    });
  }

  /** The focus goes back to where it came from. */
  close(): void {
    if (!this.#open) return;
    const { root, toggle, panel, watch, listening } = this.#open;
    const hadFocus = panel.contains(document.activeElement);
    this.#toggleSubmenu(false);
    this.#open = null;
    listening.abort();
    watch.stop();
    if (panel.isConnected) panel.hidePopover();
    panel.ariaHidden = 'true';
    toggle.ariaExpanded = 'false';
    root.classList.remove('is-open');
    if (hadFocus) toggle.focus({ preventScroll: true });
  }

  #show(toggle: HTMLElement, isByPointer: boolean): void {
    this.close();
    const root = toggle.closest<HTMLElement>('.previewBudgetActionMenu')!;
    const panel = root.querySelector<HTMLElement>('.previewBudgetMenuPanel')!;
    const watch = new AnchorWatch({
      anchors: [toggle],
      onMove: (anchor, viewport) => this.#place(anchor, viewport),
      onLost: () => this.close(),
    });
    const listening = new AbortController();
    this.#open = { root, toggle, panel, watch, listening };
    root.classList.add('is-open');
    toggle.ariaExpanded = 'true';
    panel.ariaHidden = 'false';
    panel.showPopover();
    watch.start();

    const { signal } = listening;
    root.addEventListener('keydown', (event) => this.#followKey(event), { signal });
    root.querySelector(SUBMENU)!.addEventListener('pointerenter', () => this.#toggleSubmenu(true), { signal });
    const closeFromOutside = ({ target }: Event) => target instanceof Node && !root.contains(target) && this.close();
    document.addEventListener('pointerdown', closeFromOutside, { signal, capture: true });
    document.addEventListener('focusin', closeFromOutside, { signal });
    this.#itemsOf(panel)[0]?.focus({ preventScroll: true });
    if (!isByPointer) return;
    const closeIfOpen = () => this.#open?.panel === panel && this.close();
    UiEvents.mouseOutDistance([toggle, panel, panel.querySelector('.previewBudgetSubmenuPanel')], closeIfOpen, LEAVE_DISTANCE);
  }

  #place(anchor: DOMRect, viewport: Size): void {
    if (!this.#open) return;
    const { root, panel } = this.#open;
    const size = naturalSize(panel);
    const place = { anchor, viewport, size, gap: 10, minHeight: 80, maxHeight: size.height, alignment: 'right' } as const;
    const { left, top, opensUpward } = placePanel(place);
    panel.dataset.position = opensUpward ? 'top' : 'bottom';
    Object.assign(panel.style, { left: `${left}px`, top: `${top}px` });

    const item = root.querySelector<HTMLElement>(SUBMENU)!;
    const submenu = item.querySelector<HTMLElement>('.previewBudgetSubmenuPanel')!;
    const beside = placeSubmenu(panel.getBoundingClientRect(), item.getBoundingClientRect(), naturalSize(submenu), viewport);
    root.classList.toggle('is-submenu-left', beside.isLeft);
    submenu.style.top = `${Math.round(beside.top)}px`;
  }

  #toggleSubmenu(isOpen: boolean): void {
    const item = this.#open?.root.querySelector(SUBMENU);
    item?.classList.toggle('is-submenu-open', isOpen);
    const toggle = item?.querySelector('.previewBudgetPeriodMenuToggle');
    if (toggle) toggle.ariaExpanded = String(isOpen);
  }

  /** Those of the menu itself, or of the submenu. */
  #itemsOf(menu: HTMLElement): HTMLElement[] {
    const isSubmenu = menu.classList.contains('previewBudgetSubmenuPanel');
    return [...menu.querySelectorAll<HTMLElement>(isSubmenu ? OPTION : '.previewBudgetMenuItem:enabled')];
  }

  #followKey(event: KeyboardEvent): void {
    const { panel } = this.#open!;
    const focused = document.activeElement as HTMLElement;
    const submenu = focused.closest<HTMLElement>('.previewBudgetSubmenuPanel');
    const items = this.#itemsOf(submenu ?? panel);
    const place = items.indexOf(focused);
    const leaveSubmenu = () => {
      submenu!.parentElement!.querySelector<HTMLElement>('.previewBudgetPeriodMenuToggle')!.focus();
      this.#toggleSubmenu(false);
    };
    const enterSubmenu = () => {
      this.#toggleSubmenu(true);
      const options = panel.querySelector<HTMLElement>('.previewBudgetSubmenuPanel')!;
      (options.querySelector<HTMLElement>('[aria-checked="true"]') ?? this.#itemsOf(options)[0]).focus();
    };
    const actions: Record<string, (() => void) | undefined> = {
      ArrowDown: () => items[(place + 1) % items.length]?.focus(),
      ArrowUp: () => items.at((place > 0 ? place : items.length) - 1)?.focus(),
      Home: () => items[0]?.focus(),
      End: () => items.at(-1)?.focus(),
      ArrowLeft: submenu ? leaveSubmenu : undefined,
      Escape: submenu ? leaveSubmenu : () => this.close(),
      Tab: () => this.close(),
    };
    const opensSubmenu = focused.matches('.previewBudgetPeriodMenuToggle') && ['ArrowRight', 'Enter', ' '].includes(event.key);
    const action = opensSubmenu ? enterSubmenu : actions[event.key];
    if (!action) return;
    event.preventDefault();
    event.stopPropagation();
    action();
  }
}
