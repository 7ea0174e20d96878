import { fillFields, readFields } from '#containers/shared-ui/unfinished/formFields';
import { HalfTyped } from '#containers/shared-ui/unfinished/halfTyped';
import { UiElement } from '#core/elements/element';
import { keepFocus } from '#core/elements/keepFocus';
import type { SettingsPanel, SettingsTab } from '../settingsTab';
import { buildBugReportDiagnostics } from './diagnostics';

type State = 'pending' | 'error' | 'success';

const notSent = 'Unable to send the report right now.';
const textIds = ['bugReportInputTitle', 'bugReportInputBody'];
const fieldIds = [...textIds, 'submitBugReport'];

/** Where the user tells what went wrong. */
export class BugReportTab implements SettingsTab {
  #isSubmitting = false;

  constructor(private readonly panel: SettingsPanel) {}

  onInit(): void {
    HalfTyped.keep('bugReport', {
      read: () => (textIds.some((id) => UiElement.getValue(id)) ? readFields(textIds) : undefined),
      putBack: fillFields,
    });
    UiElement.onEvent('bugReportForm', 'submit', 'Settings:bugReport', (event) => {
      event.preventDefault();
      void keepFocus(() => this.#submit());
    });
  }

  #setStatus(text: string, state: State): void {
    UiElement.getId('bugReportStatus').text(text).dataset('state', state);
  }

  #setSubmitting(isSubmitting: boolean): void {
    this.#isSubmitting = isSubmitting;
    for (const id of fieldIds) (document.getElementById(id) as HTMLInputElement).disabled = isSubmitting;
  }

  async #submit(): Promise<void> {
    if (this.#isSubmitting) return;
    const [titleField, bodyField] = textIds.map((id) => UiElement.getId<HTMLInputElement>(id));
    const [title, body] = [titleField, bodyField].map((field) => field.value()?.trim() ?? '');
    if (!title || !body) {
      (title ? bodyField : titleField).invalidInput().focus();
      return this.#setStatus('Add both a title and a message before sending your report.', 'error');
    }
    this.#setSubmitting(true);
    try {
      this.#setStatus('Collecting diagnostics...', 'pending');
      const diagnostics = await buildBugReportDiagnostics();
      this.#setStatus('Sending report...', 'pending');
      const reply = await this.panel.service.reportBug({ title, body, diagnostics });
      if (reply.success === true) {
        for (const field of [titleField, bodyField]) field.value('');
        this.#setStatus(reply.message || 'Report sent.', 'success');
      } else this.#setStatus(reply.message || notSent, 'error');
    } catch {
      this.#setStatus(notSent, 'error');
    }
    this.#setSubmitting(false);
  }
}
