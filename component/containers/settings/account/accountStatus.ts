import { UiElement } from '#core/elements/element';

type Tone = 'error' | 'success' | 'warning';

/** The line at the foot of the account's page, in sight wherever one has scrolled to. */
export const AccountStatus = {
  show(text: string, tone: Tone = 'error'): void {
    const line = document.getElementById('accountSettingsStatus')!;
    line.hidden = false;
    line.dataset.tone = tone;
    line.textContent = text;
    new UiElement(line).fadeIn(100, 'block', 0, null, false);
  },

  clear(): void {
    const line = document.getElementById('accountSettingsStatus')!;
    line.hidden = true;
    line.textContent = '';
    delete line.dataset.tone;
  },
};
