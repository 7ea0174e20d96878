import { giveFocus, keepTabInside } from '#containers/shared-ui/dialogKeyboard';
import { isInSight } from '#containers/shared-ui/shortcuts/inSight';
import { UiElement } from '#core/elements/element';

const panelId = 'addToLedgerInputs';
const scheduleId = 'applyDpaContainer';
const edge = 8;

/** Puts both panels over the main area: the form hangs from the tool bar beside the ledger, the schedule lies around the middle. */
export function anchorPanels(): void {
  const main = document.querySelector<HTMLElement>('.main');
  const panel = document.getElementById(panelId);
  const schedule = document.getElementById(scheduleId);
  if (!main || !panel || !schedule) return;
  // Where it will be: it may still be moving in.
  const { offsetLeft: left, offsetTop: top, offsetWidth: width, offsetHeight: height } = main;
  const room = `(100vw - min(400px, 100vw - ${2 * edge}px))`;
  // Where hardly anything is left beside it, it stands in the middle.
  panel.style.left = width < 600 ? `calc(${room} / 2)` : `min(${left + 0.3 * width + 15}px, calc(${room} - ${edge}px))`;
  panel.style.setProperty('--main-top', `${top}px`);
  schedule.style.left = `${left + width / 2}px`;
  schedule.style.top = `${top + 0.3 * height}px`;
}

/** The floating form, as a whole. */
export class EntryPanel {
  /** Has the focus again once the form is closed. */
  #opener: Element | null = null;
  #isOpen = false;

  get isOpen(): boolean {
    return this.#isOpen;
  }

  open(): void {
    const panel = document.getElementById(panelId);
    if (!panel) return;
    // In the menu that it is opened from, some shortcuts rest.
    if (!this.isOpen) this.#opener = document.activeElement?.matches('#selectLedger') ? null : document.activeElement;
    this.#isOpen = true;
    new UiElement(panel).fadeIn(100, 'flex', 0, null, false);
  }

  close(): void {
    const panel = document.getElementById(panelId);
    if (!panel || !this.isOpen) return;
    this.#isOpen = false;
    new UiElement(panel).fadeOut(100, 0, false);
    // Keys may have opened it from nowhere, or from what is gone by now.
    const heirs = [this.#opener, document.getElementById('transactionContent')].filter((heir) => heir instanceof HTMLElement);
    for (const heir of heirs) if (panel.contains(document.activeElement)) giveFocus(heir, { preventScroll: true });
    if (panel.contains(document.activeElement)) (document.activeElement as HTMLElement).blur();
  }

  /** Tab goes round in the open form and in its schedule, and Escape closes the form. Lists and calendars take their own keys first. */
  followKey(event: KeyboardEvent, close: () => void): void {
    if (!this.isOpen || event.defaultPrevented || !isInSight()) return;
    const { activeElement, body } = document;
    const [panel, schedule] = [panelId, scheduleId].map((id) => document.getElementById(id));
    const place = activeElement === body ? panel : [panel, schedule].find((each) => each?.contains(activeElement));
    if (!place) return;
    if (event.key === 'Tab') keepTabInside(place, event);
    if (event.key !== 'Escape') return;
    event.preventDefault();
    close();
  }
}
