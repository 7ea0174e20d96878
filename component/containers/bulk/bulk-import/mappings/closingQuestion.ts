import { Modal } from '#containers/shared-ui/modal';
import { UiEvents } from '#core/elements/uiEvents';

type Answer = 'discard' | 'keep' | 'save';

/** What closing would take with it. */
export interface Loss {
  title: string;
  text: string;
  canSave: boolean;
}

const buttons: Record<Answer, string> = {
  discard: 'bulkImportCloseDiscard',
  keep: 'bulkImportCloseKeep',
  save: 'bulkImportCloseSave',
};

/** Asks before the import closes and takes something with it. */
export class ClosingQuestion {
  #answer: ((answer: Answer) => void) | null = null;
  readonly #modal = new Modal({
    id: 'bulkImportCloseConfirm',
    firstFocusId: buttons.keep,
    fadeMs: 120,
    onDismiss: () => this.#settle('keep'),
  });

  attach(): void {
    for (const answer of ['discard', 'keep', 'save'] as const) UiEvents.onClick(`#${buttons[answer]}`, () => this.#settle(answer));
  }

  ask({ title, text, canSave }: Loss): Promise<Answer> {
    this.#settle('keep');
    document.getElementById('bulkImportCloseConfirmTitle')!.textContent = title;
    document.getElementById('bulkImportCloseConfirmText')!.textContent = text;
    document.getElementById(buttons.save)!.hidden = !canSave;
    this.#modal.open();
    return new Promise((resolve) => (this.#answer = resolve));
  }

  #settle(answer: Answer): void {
    this.#modal.close();
    this.#answer?.(answer);
    this.#answer = null;
  }
}
