import { now } from '#core/constants';
import {
  addDays,
  addMonths,
  dateOf,
  dateText,
  dayOf,
  firstDayOfMonth,
  formatIsoDay,
  monthNames,
  monthOf,
  yearOf,
  type Day,
} from '#domain/dates';
import { canMoveMonth, firstShownDay, getFocusableDate, isDateDisabled, type DateRange } from './dateRules';
import { weeksTemplate } from './dateTemplates';

/** The month that the panel shows, and the day in it that the keys move from. */
export class Calendar {
  readonly grid: HTMLElement;
  readonly #title: HTMLElement;
  readonly #previous: HTMLButtonElement;
  readonly #next: HTMLButtonElement;
  #days: HTMLButtonElement[] = [];
  #focused: Day = dayOf(now());
  #selected: Day | null = null;

  constructor(
    panel: HTMLElement,
    private readonly getRange: () => DateRange,
  ) {
    this.grid = panel.querySelector<HTMLElement>('.date-grid')!;
    this.#title = panel.querySelector<HTMLElement>('.date-title')!;
    this.#previous = panel.querySelector<HTMLButtonElement>('.date-prev')!;
    this.#next = panel.querySelector<HTMLButtonElement>('.date-next')!;
  }

  get focusedDate(): Day {
    return this.#focused;
  }

  /** Shows the month of the selected day, or of today. */
  show(selected: Day | null): void {
    this.#selected = selected;
    this.#focused = getFocusableDate(selected ?? dayOf(now()), this.getRange());
    this.renderCalendar();
  }

  renderCalendar(): void {
    const range = this.getRange();
    const month = firstDayOfMonth(this.#focused);
    const first = firstShownDay(month);
    const today = dayOf(now());
    const title = `${monthNames[monthOf(month) - 1]} ${yearOf(month)}`;
    // It is read out each time it is written.
    if (this.#title.textContent !== title) this.#title.textContent = title;
    this.#previous.disabled = !canMoveMonth(month, -1, range);
    this.#next.disabled = !canMoveMonth(month, 1, range);
    // Most controls of a page are never opened.
    if (this.#days.length === 0) {
      this.grid.innerHTML = weeksTemplate.text;
      this.#days = [...this.grid.querySelectorAll<HTMLButtonElement>('.date-day')];
    }
    this.#days.forEach((button, index) => {
      const day = addDays(first, index);
      button.textContent = String(dateOf(day));
      button.dataset.date = formatIsoDay(day);
      button.disabled = isDateDisabled(day, range);
      button.ariaLabel = `${dateText(day)} ${yearOf(day)}`;
      button.ariaSelected = String(day === this.#selected);
      button.ariaCurrent = day === today ? 'date' : null;
      button.classList.toggle('outside-month', firstDayOfMonth(day) !== month);
      button.classList.toggle('today', day === today);
      button.classList.toggle('selected', day === this.#selected);
    });
    this.#markFocused();
  }

  /** Moves the keys' day, and the page to its month; days that can't be chosen hold it back. */
  focusDate(day: Day): void {
    const month = firstDayOfMonth(this.#focused);
    this.#focused = getFocusableDate(day, this.getRange());
    if (firstDayOfMonth(this.#focused) === month) this.#markFocused();
    else this.renderCalendar();
    this.focus();
  }

  moveMonth(step: 1 | -1): void {
    const button = step === 1 ? this.#next : this.#previous;
    // Who turns the pages by keyboard presses the same button again.
    const staysOnButton = button.matches(':focus-visible');
    this.#focused = getFocusableDate(addMonths(this.#focused, step), this.getRange());
    this.renderCalendar();
    if (!staysOnButton || button.disabled) this.focus();
  }

  focus(): void {
    const day = this.#days.find((button) => button.tabIndex === 0);
    day?.focus({ preventScroll: true });
    // In a low window the weeks scroll, and they alone.
    day?.scrollIntoView({ block: 'nearest' });
  }

  #markFocused(): void {
    const focused = formatIsoDay(this.#focused);
    for (const button of this.#days) {
      const isFocused = button.dataset.date === focused;
      button.tabIndex = isFocused ? 0 : -1;
      button.classList.toggle('focused', isFocused);
    }
  }
}
