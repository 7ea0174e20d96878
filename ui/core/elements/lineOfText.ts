import { UiElement } from './element';

/** Where Enter finishes what is typed. A date is one too, but the button of its calendar isn't: Enter presses that. */
export function isLineOfText(event: KeyboardEvent): boolean {
  const [place] = event.composedPath();
  return (event.target as HTMLElement).matches('input, custom-date') && place instanceof HTMLInputElement && place.type !== 'checkbox';
}

/** Enter in a form's line of text presses its main button. Lists and calendars take the key first. */
export function sendByEnter(form: string | HTMLElement): void {
  const send = (event: KeyboardEvent) => {
    if (event.defaultPrevented || event.isComposing || !isLineOfText(event)) return;
    // The same key would press the button that gets the focus next.
    event.preventDefault();
    const buttons = (event.currentTarget as HTMLElement).querySelectorAll<HTMLElement>('.button-primary');
    [...buttons].find((button) => button.checkVisibility())?.click();
  };
  UiElement.onEvent(form, 'keydown', 'sendByEnter', send, { key: 'Enter' });
}
