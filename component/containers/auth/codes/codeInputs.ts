import { fill, typed } from '../authFields';

export const verificationInputIds = [0, 1, 2, 3, 4].map((position) => `verificationDigit${position}`);

/** Five inputs of one digit each that behave like one. */
export class CodeInputs {
  /** `onEdit` hears of every digit that is typed, pasted or taken away. */
  constructor(
    private readonly ids = verificationInputIds,
    private readonly onEdit = () => {},
  ) {}

  get code(): string {
    return this.ids.map((id) => typed(id).charAt(0)).join('');
  }

  get isComplete(): boolean {
    return this.code.length === this.ids.length;
  }

  clear(): void {
    for (const id of this.ids) fill(id, '');
  }

  focusFirst(): void {
    requestAnimationFrame(() => this.input(0)?.focus());
  }

  focusFirstEmpty(): void {
    this.input(this.ids.findIndex((id) => !typed(id)))?.focus();
  }

  attachListeners(): void {
    this.ids.forEach((_, position) => {
      const digit = this.input(position);
      digit?.addEventListener('focus', () => digit.select());
      digit?.addEventListener('click', () => digit.select());
      digit?.addEventListener('keydown', (event) => this.handleKey(event, position));
      digit?.addEventListener('input', () => this.distribute(digit.value, position));
      digit?.addEventListener('paste', (event) => {
        event.preventDefault();
        this.distribute(event.clipboardData?.getData('text') ?? '', position);
      });
    });
  }

  private handleKey(event: KeyboardEvent, position: number): void {
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    if (event.key === 'Backspace') {
      event.preventDefault();
      const target = typed(this.ids[position]) ? position : Math.max(0, position - 1);
      fill(this.ids[target], '');
      this.input(target)?.focus();
      this.onEdit();
    } else if (event.key === 'ArrowLeft' || event.key === 'ArrowRight') {
      event.preventDefault();
      this.input(position + (event.key === 'ArrowLeft' ? -1 : 1))?.focus();
    } else if (event.key.length === 1 && !/\d/.test(event.key)) {
      event.preventDefault();
    }
  }

  private distribute(text: string, from: number): void {
    const digits = text.replace(/\D/g, '').slice(0, this.ids.length - from);
    if (!digits) fill(this.ids[from], '');
    else this.write(digits, from);
    this.onEdit();
  }

  private write(digits: string, from: number): void {
    [...digits].forEach((digit, index) => fill(this.ids[from + index], digit));
    const next = this.input(Math.min(from + digits.length, this.ids.length - 1));
    next?.focus();
    next?.select();
  }

  private input(position: number): HTMLInputElement | null {
    return document.getElementById(this.ids[position] ?? '') as HTMLInputElement | null;
  }
}
