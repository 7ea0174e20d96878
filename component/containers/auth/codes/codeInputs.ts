import { fill, typed } from '../authFields';

export const verificationInputIds = [0, 1, 2, 3, 4].map((position) => `verificationDigit${position}`);

const input = (position: number) => document.getElementById(verificationInputIds[position] ?? '') as HTMLInputElement | null;
const last = verificationInputIds.length - 1;

/** Five inputs of one digit each that behave like one. */
export class CodeInputs {
  get code(): string {
    return verificationInputIds.map((id) => typed(id).charAt(0)).join('');
  }

  get isComplete(): boolean {
    return this.code.length === verificationInputIds.length;
  }

  clear(): void {
    for (const id of verificationInputIds) fill(id, '');
  }

  focusFirst(): void {
    requestAnimationFrame(() => input(0)?.focus());
  }

  focusFirstEmpty(): void {
    input(verificationInputIds.findIndex((id) => !typed(id)))?.focus();
  }

  attachListeners(): void {
    verificationInputIds.forEach((_, position) => {
      const digit = input(position);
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
      const target = typed(verificationInputIds[position]) ? position : Math.max(0, position - 1);
      fill(verificationInputIds[target], '');
      input(target)?.focus();
    } else if (event.key === 'ArrowLeft' || event.key === 'ArrowRight') {
      event.preventDefault();
      input(position + (event.key === 'ArrowLeft' ? -1 : 1))?.focus();
    } else if (event.key.length === 1 && !/\d/.test(event.key)) {
      event.preventDefault();
    }
  }

  private distribute(text: string, from: number): void {
    const digits = text.replace(/\D/g, '').slice(0, verificationInputIds.length - from);
    if (!digits) return fill(verificationInputIds[from], '');
    [...digits].forEach((digit, index) => fill(verificationInputIds[from + index], digit));
    const next = input(Math.min(from + digits.length, last));
    next?.focus();
    next?.select();
  }
}
