import { UiElement } from '#core/elements/element';
import { EventBus } from '#core/eventBus';
import { isOffline } from '#core/hostBridge';

const openMs = 5000;

/** Whoever submits from elsewhere goes on where something is missing, or else where the last entry was wrong. */
function leadTo(fieldIds: readonly string[]): void {
  if (fieldIds.includes(document.activeElement?.id ?? '')) return;
  const fields = fieldIds.map((id) => document.getElementById(id)).filter((field) => field instanceof HTMLInputElement);
  const field = fields.find(({ value }) => !value) ?? fields.at(-1);
  field?.focus();
  field?.select();
}

/** The answer may come when the user has already left the page it is about; on another one it would mislead. */
const areInUse = (fieldIds: readonly string[]) => fieldIds.some((id) => document.getElementById(id)?.closest('.authForm.isActive'));

/** The one line that every message of the sign-in pages appears in, below the field that it is about. */
export class AuthAlert {
  private authAlertTimeout: number | undefined;
  private authAlertFrame = 0;

  constructor() {
    // Under the cover of a lost connection nobody could read it.
    EventBus.subscribe('Network:Restored', () => this.closeLater());
  }

  /** A notice stands below the submit button. */
  showAuthAlert(text: string): void {
    this.open(text, [], false);
  }

  /** Rings the fields and says what is wrong with them; without fields, what went wrong. */
  showAuthIssue(text: string, fieldIds: readonly string[] = []): void {
    if (fieldIds.length > 0 && !areInUse(fieldIds)) return;
    for (const id of fieldIds) UiElement.getId(id).invalidInput();
    this.open(text, fieldIds, true);
    leadTo(fieldIds);
  }

  close(): void {
    window.clearTimeout(this.authAlertTimeout);
    cancelAnimationFrame(this.authAlertFrame);
    const line = document.getElementById('signupErrorAlert');
    if (line) line.dataset.state = 'closed';
    for (const anchor of document.querySelectorAll('.authForm .hasMessage')) anchor.classList.remove('hasMessage');
    for (const form of document.querySelectorAll<HTMLElement>('.authForm')) form.style.removeProperty('--message-room');
  }

  private open(text: string, fieldIds: readonly string[], isIssue: boolean): void {
    this.close();
    const line = document.getElementById('signupErrorAlert');
    if (!line || !text.trim()) return;
    line.textContent = text.trim();
    line.classList.toggle('isIssue', isIssue);
    this.makeRoom(line, fieldIds.at(-1));
    this.authAlertFrame = requestAnimationFrame(() => (line.dataset.state = 'open'));
    this.closeLater();
  }

  private closeLater(): void {
    window.clearTimeout(this.authAlertTimeout);
    this.authAlertTimeout = window.setTimeout(() => isOffline() || this.close(), openMs);
  }

  private makeRoom(line: HTMLElement, fieldId: string | undefined): void {
    const form = document.querySelector<HTMLElement>('.authForm.isActive');
    const field = fieldId && form?.querySelector(`#${fieldId}`)?.closest('.authField');
    const anchor = field || form?.querySelector('[type=submit]');
    if (!form || !anchor) return;
    anchor.classList.add('hasMessage');
    if (field) form.style.setProperty('--message-room', `${line.offsetHeight + 6}px`);
  }
}
