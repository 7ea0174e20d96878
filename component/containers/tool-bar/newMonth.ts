import { EditedRow } from '#containers/transaction/editing/editedRow';
import { Calendar } from '#core/constants';
import { UiElement } from '#core/elements/element';
import { getToolbarDateFilters } from '#core/ledger/toolbarFilters';
import { isTourActive } from '#core/service/tourGate';
import { sameList } from '#core/state/selections';
import { refreshChoices, showFilterState, writeScope } from './filterControls';
import { announceYears } from './filterRequests';

const restMs = 5 * 60_000;
const lookMs = 60_000;
const signsOfUse = ['pointermove', 'pointerdown', 'keydown', 'wheel', 'visibilitychange'];

const present = () => [Calendar.MONTH, Calendar.THIS_YEAR];

/**
 * A workspace that stays open goes on with the new month, but not under the hands of somebody who is at work in it.
 * Whoever has chosen other months stays with them.
 */
export class NewMonth {
  #month = present();
  #lastUse = Date.now();
  #timer = 0;

  attachListeners(): void {
    for (const type of signsOfUse) UiElement.onEvent(document, type, 'newMonth', () => this.#noteUse(), { capture: true, passive: true });
    this.#timer = window.setInterval(() => this.#follow(), lookMs);
  }

  onDestroy(): void {
    window.clearInterval(this.#timer);
  }

  /** The first move of somebody who comes back, so that nothing changes under their first click. */
  #noteUse(): void {
    this.#follow();
    this.#lastUse = Date.now();
  }

  #follow(): void {
    if (Date.now() - this.#lastUse < restMs || document.hidden) return;
    const [month, year] = present();
    if (sameList(this.#month, [month, year]) || EditedRow.current || isTourActive()) return;
    const { selectedMonths, selectedYears } = getToolbarDateFilters();
    const isLookedAt = sameList([...selectedMonths, ...selectedYears], this.#month);
    this.#month = [month, year];
    refreshChoices();
    if (!isLookedAt) return showFilterState();
    writeScope({ months: [month], years: [year] });
    announceYears();
  }
}
