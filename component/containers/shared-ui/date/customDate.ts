import type { Day } from '#domain/dates';
import { accessibleName, controlSheet, createSheet } from '../control/control';
import { DialogPanel } from '../floating/dialogPanel';
import { SharedLayer } from '../floating/sharedLayer';
import { Calendar } from './calendar';
import { placeCalendar } from './calendarPlacement';
import { CustomDateModel } from './customDateModel';
import dateStyles from './date.css?inline';
import { DateControls } from './dateControls';
import { DateField } from './dateField';
import { findFault, getDefaultDateValue, getRange, normaliseDateValue, toDate, toDisplay, toIso } from './dateRules';
import { customDateTemplate } from './dateTemplates';

export interface CustomDateEventDetail {
  /** dd/mm/yyyy, or empty. */
  value: string;
  /** yyyy-mm-dd, or empty. */
  isoValue: string;
  oldValue: string;
  oldIsoValue: string;
  date: Date | null;
}

const panelFadeMs = 100;

const sheet = createSheet(dateStyles);
const layer = new SharedLayer({ className: 'uiDateLayer', attribute: 'data-shared-date-root', sheet });

/**
 * The workspace's date input: typed in any common form, or picked from a calendar.
 * Left without a date it takes today's, unless it is marked `may-be-empty`.
 */
export class CustomDate extends HTMLElement {
  static readonly formAssociated = true;
  static readonly observedAttributes = ['value', 'min', 'max', 'name', 'placeholder', 'required', 'aria-label', 'aria-invalid'];
  /** The one control whose calendar is open. */
  static activeDate: CustomDate | null = null;

  readonly #internals = this.attachInternals();
  readonly #model: CustomDateModel;
  readonly #field: DateField;
  readonly #trigger: HTMLButtonElement;
  readonly #hidden: HTMLInputElement;
  readonly #panel: DialogPanel;
  readonly #calendar: Calendar;
  readonly #controls: DateControls;
  /** As the markup gave it; a reset of the form brings it back. */
  #initialValue: string | null = null;
  #isMirroring = false;

  constructor() {
    super();
    const tree = this.attachShadow({ mode: 'open' });
    tree.adoptedStyleSheets = [controlSheet, sheet];
    tree.innerHTML = customDateTemplate.text;
    const input = tree.querySelector<HTMLInputElement>('.date-input')!;
    const panel = tree.querySelector<HTMLElement>('.date-panel')!;
    this.#field = new DateField(input);
    this.#trigger = tree.querySelector<HTMLButtonElement>('.date-trigger')!;
    this.#hidden = tree.querySelector<HTMLInputElement>('.date-hidden')!;
    const range = () => getRange(this.min, this.max);
    this.#model = new CustomDateModel({
      getDefault: () => (this.hasAttribute('may-be-empty') ? null : getDefaultDateValue(range())),
      show: (text) => this.#show(text),
      announce: (name, from) => this.#announce(name, from),
    });
    this.#calendar = new Calendar(panel, range);
    this.#panel = new DialogPanel({
      control: this,
      trigger: this.#trigger,
      panel,
      anchors: [this, input],
      layer,
      fade: { duration: panelFadeMs, display: 'flex' },
      place: (anchor, viewport) => placeCalendar(panel, anchor, viewport),
      dismiss: (by) => this.closePanel({ restoreFocus: by === 'escape' }),
    });
    this.#controls = new DateControls(this, { field: this.#field, trigger: this.#trigger, panel }, this.#model, this.#calendar);
  }

  get value(): string {
    return this.#model.isTextInvalid ? '' : toDisplay(this.#model.value);
  }

  /** Takes every form that can be typed; anything else selects the default date. */
  set value(value: unknown) {
    this.#model.write(normaliseDateValue(value));
  }

  get valueAsDate(): Date | null {
    return this.#model.value === null ? null : toDate(this.#model.value);
  }

  set valueAsDate(date: Date | null) {
    this.#model.write(date instanceof Date ? normaliseDateValue(date) : null);
  }

  get valueAsNumber(): number {
    return this.valueAsDate?.getTime() ?? Number.NaN;
  }

  set valueAsNumber(time: number) {
    this.valueAsDate = Number.isFinite(time) ? new Date(time) : null;
  }

  get disabled(): boolean {
    return this.hasAttribute('disabled');
  }

  set disabled(disabled: boolean) {
    this.toggleAttribute('disabled', Boolean(disabled));
  }

  get required(): boolean {
    return this.hasAttribute('required');
  }

  set required(required: boolean) {
    this.toggleAttribute('required', Boolean(required));
  }

  get min(): string {
    return this.getAttribute('min') ?? '';
  }

  set min(value: unknown) {
    this.#setBound('min', value);
  }

  get max(): string {
    return this.getAttribute('max') ?? '';
  }

  set max(value: unknown) {
    this.#setBound('max', value);
  }

  override focus(options?: FocusOptions): void {
    this.#field.focus(options);
  }

  get validationMessage(): string {
    return this.#internals.validationMessage;
  }

  checkValidity(): boolean {
    return this.#internals.checkValidity();
  }

  reportValidity(): boolean {
    return this.#internals.reportValidity();
  }

  isValidDateInput(): boolean {
    return !this.#model.isTextInvalid && normaliseDateValue(this.#field.text) !== null && this.checkValidity();
  }

  /** Takes yyyy-mm-dd alone; anything else gives an empty text. */
  formatDisplayDate(isoValue: string): string {
    const day = normaliseDateValue(isoValue);
    return toIso(day) === isoValue ? toDisplay(day) : '';
  }

  isPanelOpen(): boolean {
    return this.#panel.isOpen;
  }

  openPanel(): void {
    if (!this.isConnected || this.matches(':disabled') || this.#panel.isClosing) return;
    if (!this.#panel.isOpen) {
      CustomDate.activeDate?.closePanel();
      CustomDate.activeDate = this;
      this.#calendar.show(this.#model.value);
      this.#panel.open();
    }
    this.#calendar.focus();
  }

  closePanel({ restoreFocus = false } = {}): void {
    if (!this.#panel.isOpen) return;
    // First, as a panel on its way out can't keep the focus.
    if (restoreFocus) this.#field.focusAgain();
    CustomDate.activeDate = null;
    this.#panel.close();
  }

  togglePanel(): void {
    if (this.#panel.isOpen) this.closePanel();
    else this.openPanel();
  }

  connectedCallback(): void {
    this.#model.settleDefault();
    this.#label();
    this.#controls.connect();
  }

  disconnectedCallback(): void {
    this.#controls.disconnect();
    if (this.#panel.isOpen) CustomDate.activeDate = null;
    this.#panel.reset();
  }

  attributeChangedCallback(name: string, before: string | null, value: string | null): void {
    if (before === value) return;
    const { input } = this.#field;
    // Writing it back lets the news of other attributes through, which must not be missed.
    if (name === 'value' && !this.#isMirroring) {
      this.#initialValue = value;
      this.value = value;
    }
    if (name === 'name') this.#hidden.name = value ?? '';
    if (name === 'placeholder') input.placeholder = value ?? 'dd/mm/yyyy';
    if (name === 'aria-label') this.#label();
    if (name === 'required') input.required = value !== null;
    if (['min', 'max', 'required', 'aria-invalid'].includes(name)) this.#refresh();
  }

  /** Disabled by itself or by the group of fields around it. */
  formDisabledCallback(isDisabled: boolean): void {
    for (const part of [this.#field.input, this.#trigger, this.#hidden]) part.disabled = isDisabled;
    if (isDisabled) this.closePanel();
  }

  formResetCallback(): void {
    this.value = this.#initialValue;
  }

  #setBound(name: 'min' | 'max', value: unknown): void {
    const day = normaliseDateValue(value);
    if (day === null) this.removeAttribute(name);
    else this.setAttribute(name, toIso(day));
  }

  #label(): void {
    this.#field.input.ariaLabel = accessibleName(this, this.#internals, 'Date');
  }

  #show(text: 'rewrite' | 'leave'): void {
    const { value } = this.#model;
    const isoValue = toIso(value);
    this.#mirrorValue(isoValue);
    this.#internals.setFormValue(isoValue);
    this.#hidden.value = isoValue;
    if (text === 'rewrite') this.#field.show(toDisplay(value));
    this.#refresh();
  }

  /** Shows whether the date is sound, and where it lies in the open calendar. */
  #refresh(): void {
    const { value, isTextInvalid } = this.#model;
    const fault = findFault({ value, isTextInvalid, isRequired: this.required, range: getRange(this.min, this.max) });
    this.#field.mark(fault?.message ?? '', this.ariaInvalid === 'true');
    this.#internals.setValidity(fault ? { [fault.flag]: true } : {}, fault?.message, this.#field.input);
    if (this.#panel.isOpen) this.#calendar.show(value);
  }

  #mirrorValue(isoValue: string): void {
    this.#isMirroring = true;
    if (!isoValue) this.removeAttribute('value');
    else if (isoValue !== this.getAttribute('value')) this.setAttribute('value', isoValue);
    this.#isMirroring = false;
  }

  #announce(name: 'input' | 'change', from: Day | null): void {
    const detail: CustomDateEventDetail = {
      value: this.value,
      isoValue: toIso(this.#model.value),
      oldValue: toDisplay(from),
      oldIsoValue: toIso(from),
      date: this.valueAsDate,
    };
    this.dispatchEvent(new CustomEvent(name, { bubbles: true, composed: true, detail }));
  }
}

customElements.define('custom-date', CustomDate);

declare global {
  interface HTMLElementTagNameMap {
    'custom-date': CustomDate;
  }
}
