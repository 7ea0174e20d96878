import type { Size } from '#containers/shared-ui/floating/placement';
import { UiEvents } from '#core/elements/uiEvents';
import { RowMenu } from '../../rowMenu';
import { placeSubmenu } from './menuPlacement';

const SUBMENU = '.previewBudgetSubmenuPanel';
const TOGGLE = '.previewBudgetPeriodMenuToggle';

/** The menus of the preview's rows: each holds another one, of periods. */
export class PreviewBudgetMenu {
  readonly #menu = new RowMenu({
    items: '.previewBudgetMenuItem:enabled',
    leaveDistance: 28,
    minHeight: 80,
    submenu: SUBMENU,
    opened: (menu, signal) => itemOf(menu).addEventListener('pointerenter', () => toggleSubmenu(menu, true), { signal }),
    placed: placeBeside,
    actionOf,
    closed: (menu) => toggleSubmenu(menu, false),
  });

  attachListeners(): void {
    UiEvents.onClick('.previewBudgetMenuToggle', ({ detail }, toggle) => this.#menu.toggle(toggle, detail > 0));
    UiEvents.onClick(TOGGLE, ({ detail }, toggle) => {
      const menu = toggle.closest<HTMLElement>('.previewBudgetMenuPanel')!;
      const isOpen = itemOf(menu).matches('.is-submenu-open');
      // The pointer has opened it on its way to the click.
      if (detail === 0 || !isOpen) toggleSubmenu(menu, !isOpen);
    });
  }

  close(): void {
    this.#menu.close();
  }
}

const itemOf = (menu: HTMLElement) => menu.querySelector<HTMLElement>('.previewBudgetSubmenuItem')!;

function toggleSubmenu(menu: HTMLElement, isOpen: boolean): void {
  itemOf(menu).classList.toggle('is-submenu-open', isOpen);
  menu.querySelector(TOGGLE)!.ariaExpanded = String(isOpen);
}

function placeBeside(menu: HTMLElement, viewport: Size): void {
  const submenu = menu.querySelector<HTMLElement>(SUBMENU)!;
  const size = { width: submenu.offsetWidth, height: submenu.scrollHeight + 2 };
  const { isLeft, top } = placeSubmenu(menu.getBoundingClientRect(), itemOf(menu).getBoundingClientRect(), size, viewport);
  menu.parentElement!.classList.toggle('is-submenu-left', isLeft);
  submenu.style.top = `${Math.round(top)}px`;
}

/** In the periods' own menu, and on the way there and back. */
function actionOf(key: string, menu: HTMLElement): (() => void) | undefined {
  const toggle = menu.querySelector<HTMLElement>(TOGGLE)!;
  const periods = [...menu.querySelectorAll<HTMLElement>('.previewBudgetPeriodOption')];
  const place = periods.indexOf(document.activeElement as HTMLElement);
  if (place < 0) {
    if (document.activeElement !== toggle || !['ArrowRight', 'Enter', ' '].includes(key)) return undefined;
    return () => {
      toggleSubmenu(menu, true);
      (periods.find(({ ariaChecked }) => ariaChecked === 'true') ?? periods[0]).focus();
    };
  }
  const leave = () => {
    toggle.focus();
    toggleSubmenu(menu, false);
  };
  const steps: Record<string, number> = { ArrowDown: place + 1, ArrowUp: place - 1, Home: 0, End: -1 };
  if (key in steps) return () => periods.at(steps[key] % periods.length)!.focus();
  return key === 'ArrowLeft' || key === 'Escape' ? leave : undefined;
}
