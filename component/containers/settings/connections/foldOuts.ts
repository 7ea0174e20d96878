/** The cards of one list whose settings are open. They stay so when the cards are drawn anew. */
export class FoldOuts {
  private readonly open = new Set<string>();

  /** Named by the attributes that carry a card's id on its settings and on the button that opens them. */
  constructor(
    private readonly settingsAttribute: string,
    private readonly buttonAttribute: string,
  ) {}

  isOpen(id: string): boolean {
    return this.open.has(id);
  }

  /** From the next time on that its card is drawn. */
  keepOpen(id: string): void {
    this.open.add(id);
  }

  toggle(id: string): void {
    const find = (attribute: string) => document.querySelector<HTMLElement>(`[${attribute}="${CSS.escape(id)}"]`);
    const [settings, button] = [find(this.settingsAttribute), find(this.buttonAttribute)];
    if (!settings || !button) return;
    if (!this.open.delete(id)) this.open.add(id);
    const isOpen = this.isOpen(id);
    settings.classList.toggle('is-open', isOpen);
    settings.inert = !isOpen;
    button.textContent = isOpen ? 'Done' : 'Manage';
    button.ariaExpanded = String(isOpen);
  }
}
