import { UiElement } from '#core/elements/element';
import type { Markup } from '#core/markup';

interface Card {
  /** Stays the same for as long as the card stands for the same thing. */
  key: string;
  markup: Markup;
}

/** Where the focus is within a card that is drawn anew: its control, by its classes and data. */
function focusedControl(card: Element): string | null {
  const control = card.contains(document.activeElement) ? document.activeElement : null;
  if (!control) return null;
  const names = control.getAttributeNames().filter((name) => name.startsWith('data-'));
  // Buttons of one connection have the same data, and one of them ends it.
  const classes = control.localName === 'button' ? [...control.classList].map((name) => `.${CSS.escape(name)}`).join('') : '';
  return `${control.localName}${classes}${names.map((name) => `[${name}="${CSS.escape(control.getAttribute(name)!)}"]`).join('')}`;
}

/** A list of connections. Only what has changed is drawn anew, and a card that is new since the first time comes in softly. */
export class CardList {
  private drawn: Map<string, string> | null = null;

  constructor(private readonly id: string) {}

  /** Draws a card anew next time, whatever it shows. */
  forget(key: string): void {
    this.drawn?.delete(key);
  }

  render(cards: readonly Card[]): void {
    const list = document.getElementById(this.id);
    if (!list) return;
    const shown = [...list.children] as HTMLElement[];
    const known = new Map(shown.map((card) => [card.dataset.settingsConnectionKey, card]));
    const elements = cards.map(({ key, markup }) => {
      const old = known.get(key);
      if (old && this.drawn?.get(key) === markup.text) return old;
      const holder = document.createElement('div');
      new UiElement(holder).html(markup);
      const card = holder.firstElementChild as HTMLElement;
      card.dataset.settingsConnectionKey = key;
      if (this.drawn && !old) card.classList.add('is-settings-connection-entering');
      return card;
    });
    const focusedCard = shown.find((card) => card.contains(document.activeElement));
    const focused = focusedCard && focusedControl(focusedCard);
    for (const card of shown) if (!elements.includes(card)) card.remove();
    // What stands in its place already keeps its focus and its motion.
    for (const [index, card] of elements.entries())
      if (list.children[index] !== card) list.insertBefore(card, list.children[index] ?? null);
    if (focused && document.activeElement === document.body) {
      const card = elements.find(({ dataset }) => dataset.settingsConnectionKey === focusedCard.dataset.settingsConnectionKey);
      // Whoever presses Enter once more must not end the connection.
      const control = list.querySelector<HTMLElement>(focused) ?? card?.querySelector<HTMLElement>('button:not(.revokeConnection)');
      control?.focus({ preventScroll: true });
    }
    this.drawn = new Map(cards.map(({ key, markup }) => [key, markup.text]));
  }
}
