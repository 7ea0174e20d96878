import { clearProblem, showProblem } from '#core/elements/fieldProblem';
import { leadsInto, markFocus, unmarkFocus } from '../control/focusMarks';
import type { Calendar } from './calendar';
import type { CustomDate } from './customDate';
import type { CustomDateModel } from './customDateModel';
import type { DateField } from './dateField';
import { keySteps, normaliseDateValue, toDisplay } from './dateRules';

interface DateParts {
  field: DateField;
  trigger: HTMLElement;
  panel: HTMLElement;
}

/** On the control's own edge, or on its label. */
const isBesideParts = (event: Event, control: HTMLElement) => event.composedPath()[0] === control;

/** Keyboard, pointer and focus of one date control, from the moment it stands in the page until it leaves it. */
export class DateControls {
  #connection = new AbortController();

  constructor(
    private readonly control: CustomDate,
    private readonly parts: DateParts,
    private readonly model: CustomDateModel,
    private readonly calendar: Calendar,
  ) {}

  connect(): void {
    this.#connection = new AbortController();
    const { signal } = this.#connection;
    const { control, calendar } = this;
    const { field, trigger, panel } = this.parts;
    const { input } = field;
    field.listen(signal);
    input.addEventListener('input', (event) => this.#followTyping(event), { signal });
    input.addEventListener('keydown', (event) => this.#handleFieldKey(event), { signal });
    input.addEventListener('blur', (event) => this.#leaveField(event), { signal });
    // The browser's own comes with the blur; this one is of scripts that fill in forms.
    input.addEventListener('change', (event) => event.isTrusted || this.#commit(), { signal });

    trigger.addEventListener('click', () => control.togglePanel(), { signal });
    control.addEventListener('mousedown', (event) => isBesideParts(event, control) && event.preventDefault(), { signal });
    control.addEventListener('click', (event) => isBesideParts(event, control) && !field.isActive && control.focus(), { signal });
    panel.querySelector('.date-prev')!.addEventListener('click', () => calendar.moveMonth(-1), { signal });
    panel.querySelector('.date-next')!.addEventListener('click', () => calendar.moveMonth(1), { signal });
    calendar.grid.addEventListener('click', (event) => this.#pick(event.target as Element), { signal });
    calendar.grid.addEventListener('keydown', (event) => this.#handleCalendarKey(event), { signal });
    markFocus({ control, main: input, panel, onLeave: () => this.#leave() }, signal);
  }

  disconnect(): void {
    this.#connection.abort();
    unmarkFocus(this.control);
  }

  #commit(): void {
    this.model.commitInputValue(this.parts.field.text);
    if (this.model.isTextInvalid) showProblem(this.control, this.control.validationMessage);
  }

  #followTyping(event: Event): void {
    const { field } = this.parts;
    const day = normaliseDateValue(field.text);
    if (day !== null) field.showWhileTyping(toDisplay(day), event);
    this.model.type(field.text);
  }

  #leaveField({ relatedTarget }: FocusEvent): void {
    const { field, panel } = this.parts;
    if (!field.isActive && !leadsInto(panel, relatedTarget)) this.#commit();
  }

  #leave(): void {
    this.#commit();
    this.control.closePanel();
  }

  #handleFieldKey(event: KeyboardEvent): void {
    if (event.key === 'ArrowDown') {
      event.preventDefault();
      this.control.openPanel();
    }
    if (event.key === 'Enter') {
      this.#commit();
      this.control.closePanel();
      this.control.focus();
    }
  }

  #handleCalendarKey(event: KeyboardEvent): void {
    const step = keySteps[event.key];
    const picks = event.key === 'Enter' || event.key === ' ';
    if (!step && !picks) return;
    event.preventDefault();
    if (step) this.calendar.focusDate(step(this.calendar.focusedDate));
    else this.#pick(event.target as Element);
  }

  #pick(target: Element): void {
    const button = target.closest<HTMLButtonElement>('.date-day');
    const day = button?.disabled ? null : normaliseDateValue(button?.dataset.date);
    if (day === null) return;
    this.model.selectDate(day);
    // Nobody hears of a pick that changes nothing, and the note would stay.
    clearProblem(this.control);
    this.control.closePanel({ restoreFocus: true });
  }
}
