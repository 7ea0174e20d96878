import { write } from '#core/elements/write';
import { html, type Markup } from '#core/markup';

const keyOf = (card: Element) => (card as HTMLElement).dataset.settingsConnectionKey;

/** A list of connections. A card that is new since the first time comes in softly. */
export class CardList {
  private keys: (string | undefined)[] | null = null;

  constructor(private readonly id: string) {}

  /** Draws a card anew next time, whatever it shows. */
  forget(key: string): void {
    document.querySelector(`#${this.id} > [data-settings-connection-key="${CSS.escape(key)}"]`)?.remove();
  }

  render(cards: readonly Markup[]): void {
    const list = document.getElementById(this.id);
    if (!list) return;
    const focusedCard = [...list.children].find((card) => card.contains(document.activeElement));
    write(list, html`${cards}`);
    for (const card of list.children) {
      const isNew = this.keys?.includes(keyOf(card)) === false;
      card.classList.toggle('is-settings-connection-entering', isNew || card.getAnimations().length > 0);
    }
    this.keys = [...list.children].map(keyOf);
    // Whoever presses Enter once more must not end the connection.
    if (focusedCard && document.activeElement === document.body)
      focusedCard.querySelector<HTMLElement>('button:not(.revokeConnection)')?.focus({ preventScroll: true });
  }
}
