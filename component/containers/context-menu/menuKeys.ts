const steps: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };

/**
 * Moves through the menu's items while the focus stays in the page: taking it
 * away would end an edit or close a list that the menu was opened for.
 */
export class MenuKeys {
  private current: HTMLElement | null = null;

  constructor(
    private readonly menu: HTMLElement,
    private readonly choose: (item: HTMLElement) => void,
    private readonly close: () => void,
  ) {}

  press(event: KeyboardEvent): void {
    // Every key is the menu's as long as it is open.
    event.preventDefault();
    event.stopImmediatePropagation();
    const { key } = event;
    const items = this.items;
    if (key in steps) this.mark(this.neighbour(items, steps[key]));
    else if (key === 'Home') this.mark(items[0]);
    else if (key === 'End') this.mark(items.at(-1) ?? null);
    else if (key === 'Enter' || key === ' ') this.current && this.choose(this.current);
    else if (key === 'Escape' || key === 'Tab') this.close();
  }

  mark(item: HTMLElement | null): void {
    if (item === this.current) return;
    this.current?.classList.remove('is-focused');
    this.current = item;
    item?.classList.add('is-focused');
    item?.scrollIntoView({ block: 'nearest' });
    // A screen reader follows the focus, and reads what the focused element points at.
    if (document.activeElement) document.activeElement.ariaActiveDescendantElement = item;
  }

  private get items(): HTMLElement[] {
    return Array.from(this.menu.querySelectorAll<HTMLElement>('button:enabled')).filter((item) => item.checkVisibility());
  }

  private neighbour(items: HTMLElement[], step: number): HTMLElement | null {
    const place = this.current ? items.indexOf(this.current) : step > 0 ? -1 : 0;
    return items.at((place + step) % items.length) ?? null;
  }
}
