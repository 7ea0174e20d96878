import { Modal } from '#containers/shared-ui/modal';
import { UiElement } from '#core/elements/element';

/** What a question says, by the last word of the id of the element that shows it. */
export type QuestionTexts = Record<'Eyebrow' | 'Title' | 'Text' | 'Yes' | 'No', string>;

/** A dialog with two ways out. Everything but its main answer leaves things as they are. */
export class Question {
  #answer: ((isYes: boolean) => void) | null = null;
  readonly #modal: Modal;

  constructor(
    popupId: string,
    private readonly yesButtonId: string,
    noButtonId: string,
  ) {
    this.#modal = new Modal({ id: popupId, closeButtonId: noButtonId, fadeMs: 120, onDismiss: () => this.close() });
  }

  get isOpen(): boolean {
    return this.#modal.isOpen;
  }

  /** Without texts it says what its page says. */
  ask(texts: Partial<QuestionTexts> = {}): Promise<boolean> {
    this.close();
    for (const [part, text] of Object.entries(texts)) UiElement.getId(`settingsQuestion${part}`).text(text);
    UiElement.onEvent(this.yesButtonId, 'click', 'Settings:yes', () => this.#settle(true));
    this.#modal.open();
    return new Promise((resolve) => (this.#answer = resolve));
  }

  close(): void {
    this.#settle(false);
  }

  #settle(isYes: boolean): void {
    this.#modal.close();
    this.#answer?.(isYes);
    this.#answer = null;
  }
}
