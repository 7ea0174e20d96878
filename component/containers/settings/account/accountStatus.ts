import { UiElement } from '#core/elements/element';

type Tone = 'error' | 'success' | 'warning';

/** Without a tone it is only a note. */
export function writeStatus(id: string, text: string, tone?: Tone): void {
  const line = document.getElementById(id)!;
  line.textContent = text;
  if (tone) line.dataset.tone = tone;
  else delete line.dataset.tone;
}

const pageStatusId = 'accountSettingsStatus';

/** The line at the foot of the account's page, in sight wherever one has scrolled to. */
export const AccountStatus = {
  show(text: string, tone: Tone = 'error'): void {
    const line = document.getElementById(pageStatusId)!;
    // First, or a screen reader wouldn't read what comes in.
    line.hidden = false;
    writeStatus(pageStatusId, text, tone);
    new UiElement(line).fadeIn(100, 'block', 0, null, false);
  },

  clear(): void {
    document.getElementById(pageStatusId)!.hidden = true;
    writeStatus(pageStatusId, '');
  },
};

/** The button that had the focus has done its part, and is disabled. */
export const leadToSave = (): void => document.getElementById('saveSettings')?.focus({ preventScroll: true });
