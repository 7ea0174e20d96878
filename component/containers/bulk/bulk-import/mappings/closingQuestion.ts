import { Modal } from '#containers/shared-ui/modal';
import { UiEvents } from '#core/elements/uiEvents';

type Answer = 'discard' | 'keep' | 'save';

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

  ask({ text, canSave }: { text: string; canSave: boolean }): Promise<Answer> {
    this.#settle('keep');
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
