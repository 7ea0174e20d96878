import type { CustomDate } from '#containers/shared-ui/date/customDate';
import { UiElement } from '#core/elements/element';
import { dayOf, formatDay } from '#domain/dates';

const id = 'spentDateInput';
const control = () => document.getElementById(id) as CustomDate | null;
const today = () => formatDay(dayOf(new Date()));

let isChosen = false;

/** The date of an entry: today's, whatever day Lumeto was started on, until somebody chooses another. */
export const SpentDateInput = {
  id,

  attach(): void {
    for (const type of ['input', 'change']) UiElement.onEvent(id, type, 'chosenDate', () => (isChosen = control()?.value !== today()));
  },

  /** A text that is no date yet stays: in its place, today's would be taken for what was typed. */
  followToday(): void {
    const date = control();
    if (date?.isValidDateInput() && !isChosen && date.value !== today()) date.value = today();
  },

  /** "DD/MM/YYYY", or empty for a text that is no date. */
  getValue(): string {
    const date = control();
    return date?.isValidDateInput() ? date.value : '';
  },
};
