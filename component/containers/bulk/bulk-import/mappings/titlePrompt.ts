import { Modal } from '#containers/shared-ui/modal';

const field = () => document.getElementById('bulkImportSaveMappingTitleInput') as HTMLInputElement;

/** Asks under which title a mapping is kept. */
export class TitlePrompt {
  #answer: ((title: string) => void) | null = null;
  readonly #modal = new Modal({
    id: 'bulkImportSaveMappingPrompt',
    closeButtonId: 'bulkImportSaveMappingCancel',
    firstFocusId: 'bulkImportSaveMappingTitleInput',
    fadeMs: 100,
    onDismiss: () => this.#settle(''),
  });

  constructor(private readonly warn: (message: string) => void) {}

  attach(): void {
    document.getElementById('bulkImportSaveMappingForm')!.addEventListener('submit', (event) => {
      event.preventDefault();
      const title = field().value.trim();
      if (title) return this.#settle(title);
      this.warn('Add a mapping title before saving.');
      field().focus();
    });
  }

  /** Empty when the person thinks better of it. */
  ask(proposal: string): Promise<string> {
    this.#settle('');
    field().value = proposal.slice(0, field().maxLength);
    this.#modal.open();
    field().select();
    return new Promise((resolve) => (this.#answer = resolve));
  }

  #settle(title: string): void {
    this.#modal.close();
    this.#answer?.(title);
    this.#answer = null;
  }
}
