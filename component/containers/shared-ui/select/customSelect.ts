import { controlSheet, nameFromSurroundings } from '../control/control';
import { OptionRows } from './optionRows';
import { RowEcho } from './rowEcho';
import { SelectControls } from './selectControls';
import { optionElements, readOption, type CustomSelectOption } from './selectOptions';
import { SelectPopup, selectSheet } from './selectPopup';
import { customSelectTemplate, labelMarkup } from './selectTemplates';
import { normaliseValues, readValues, toggleValue } from './selectValues';

export interface CustomSelectEventDetail {
  value: string | string[];
  /** Of a multiple select alone: the new values. */
  values?: string[];
  oldValue: string | string[];
}

const MAINTAINED_VALUE = 'default';

/**
 * The workspace's drop-down choice. Its `option` elements say what there is to
 * choose, and are kept up to date with what is chosen.
 */
export class CustomSelect extends HTMLElement {
  static readonly observedAttributes = ['value', 'disabled', 'placeholder', 'multiple', 'aria-invalid', 'aria-label'];
  /** The one select whose list is open. */
  static activeSelect: CustomSelect | null = null;

  readonly _dropdown: HTMLElement;
  readonly #trigger: HTMLElement;
  readonly #rows: OptionRows;
  readonly #popup: SelectPopup;
  readonly #controls: SelectControls;
  readonly #echo: RowEcho;
  /** For those who take options away and add none, and so have nothing to be read again. */
  readonly #children = new MutationObserver(() => {
    if (optionElements(this).length !== this.#options.length) this.parseOptions();
  });
  #options: CustomSelectOption[] = [];
  #value = '';
  #values: string[] = [];
  #placeholder = '';
  #label = '';
  #isMounted = false;
  #isMirroring = false;

  constructor() {
    super();
    const tree = this.attachShadow({ mode: 'open' });
    tree.adoptedStyleSheets = [controlSheet, selectSheet];
    tree.innerHTML = customSelectTemplate.text;
    this.#trigger = tree.querySelector<HTMLElement>('.select-trigger')!;
    this._dropdown = tree.querySelector<HTMLElement>('.select-dropdown')!;
    this.#echo = new RowEcho(this.#trigger, tree.querySelector<HTMLElement>('.select-echo')!);
    this.#rows = new OptionRows(this._dropdown, {
      describe: () => ({ label: this.#label, multiple: this.multiple }),
      isSelected: ({ value }) => this.#isSelected(value),
      onFocus: (row, shown) => this.#echo.repeat(row, shown),
    });
    this.#popup = new SelectPopup(
      this,
      this._dropdown,
      () => this.closeDropdown(),
      (event) => this.#takeSought(event),
    );
    this.#controls = new SelectControls(this, this.#trigger, this.#rows, this.#popup);
  }

  get value(): string | string[] {
    return this.multiple ? [...this.#values] : this.#value;
  }

  set value(value: unknown) {
    if (this.multiple) this.#values = this.#isMounted ? normaliseValues(value, this.#options) : this.#readEarly(value);
    else this.#value = this.isMenu ? MAINTAINED_VALUE : String(value ?? '');
    this.#mirrorValue();
    if (this.#isMounted) this.#showValue();
  }

  setValue(value: unknown): this {
    this.value = value;
    return this;
  }

  get disabled(): boolean {
    return this.hasAttribute('disabled');
  }

  set disabled(disabled: boolean) {
    this.toggleAttribute('disabled', Boolean(disabled));
  }

  get multiple(): boolean {
    return this.hasAttribute('multiple');
  }

  set multiple(multiple: boolean) {
    this.toggleAttribute('multiple', Boolean(multiple));
  }

  get options(): CustomSelectOption[] {
    return [...this.#options];
  }

  get visibleOptions(): CustomSelectOption[] {
    return this.#options.filter((option) => !option.removed);
  }

  get optionCount(): number {
    return this.#options.length;
  }

  get visibleOptionCount(): number {
    return this.visibleOptions.length;
  }

  getOptionCount({ visible = true } = {}): number {
    return visible ? this.visibleOptionCount : this.optionCount;
  }

  getSelectedOptions(): CustomSelectOption[] {
    return this.#options.filter((option) => this.#isSelected(option.value));
  }

  /** Reads the `option` elements again; to be called after they changed. */
  parseOptions(): void {
    this.#options = optionElements(this).map(readOption);
    const selected = this.#options.filter((option) => option.selected);
    if (this.multiple) {
      const chosen = this.getAttribute('value') ?? selected.filter((option) => !option.disabled).map((option) => option.value);
      this.#values = normaliseValues(chosen, this.#options);
    } else if (this.isMenu) {
      this.#value = MAINTAINED_VALUE;
    } else if (!this.hasAttribute('value') && selected[0]) {
      if (selected[0].disabled) this.#placeholder = selected[0].text;
      this.#value = selected[0].disabled ? '' : selected[0].value;
    }
    this.#mirrorValue();
    this.#rows.update(this.#options);
    this._dropdown.classList.toggle('multiple', this.multiple);
    this.#trigger.classList.toggle('multiple', this.multiple);
    this.#showValue();
    this.#popup.requestPlacement();
  }

  setOptionAttention(value: string, flag: boolean): void {
    const option = this.#options.find((candidate) => candidate.value === value);
    if (!option) return;
    option.attention = flag === true;
    for (const element of optionElements(this)) if (element.value === value) element.dataset.attention = String(option.attention);
    this.#rows.mark();
  }

  /** A pick by the user, which listeners hear of. */
  selectValue(picked: string): void {
    const oldValue = this.value;
    if (this.multiple) {
      this.value = toggleValue(this.#values, picked, this.#options);
      const values = [...this.#values];
      this.#announce(['change', 'select'], { value: values, values, oldValue });
      return;
    }
    this.value = picked;
    this.#announce(this.isMenu ? ['select', 'change'] : ['change', 'select'], { value: picked, oldValue });
  }

  openDropdown(): void {
    if (this.#popup.isOpen || this.#popup.isClosing || !this.isConnected) return;
    CustomSelect.activeSelect?.closeDropdown();
    CustomSelect.activeSelect = this;
    this.#trigger.classList.add('open');
    this.#trigger.setAttribute('aria-expanded', 'true');
    this.#rows.renderOptions();
    this.#popup.open(() => this.closeDropdown());

    this.#rows.focusSelected();
    const { focused, search } = this.#rows;
    search?.focus({ preventScroll: true });
    search?.select();
    const first = this.multiple ? (this.#rows.firstSelected() ?? focused) : focused;
    if (!first) return;
    if (this.multiple) this.centerOptionInDropdown(first);
    else this.#rows.scrollTo(first);
  }

  closeDropdown(): void {
    if (!this.#popup.isOpen) return;
    this.#controls.keepFocus();
    this.#release();
    // The rows that a search left out come back unseen, when the list has faded.
    this.#popup.close(() => this.#rows.clearSearch());
  }

  toggleDropdown(): void {
    if (this.#popup.isOpen) this.closeDropdown();
    else this.openDropdown();
  }

  /** Keeps the list open wherever the pointer goes, until it is opened again. */
  stopDropdownMouseTracking(): void {
    this.#popup.stopPointerTracking();
  }

  positionDropdown(): void {
    this.#popup.requestPlacement();
  }

  centerOptionInDropdown(row: HTMLElement): void {
    this.#rows.centre(row);
  }

  override focus(options?: FocusOptions): void {
    if (!this.disabled) this.#trigger.focus(options);
  }

  connectedCallback(): void {
    this.#isMounted = true;
    this.#applyName();
    this.parseOptions();
    this.#applyDisabled();
    this.#controls.connect();
    this.#children.observe(this, { childList: true });
  }

  disconnectedCallback(): void {
    this.#children.disconnect();
    this.#controls.disconnect();
    if (this.#popup.isOpen) this.#release();
    this.#popup.reset();
    this.#rows.clearSearch();
  }

  attributeChangedCallback(name: string, before: string | null, value: string | null): void {
    if (this.#isMirroring || before === value) return;
    if (name === 'aria-invalid') this.#trigger.ariaInvalid = value;
    if (name === 'value' && (this.#isMounted || !this.multiple)) this.value = value;
    if (!this.#isMounted) return;
    if (name === 'aria-label') this.#applyName();
    if (name === 'placeholder') this.#updateDisplay();
    if (name === 'disabled') this.#applyDisabled();
    if (name === 'multiple') this.parseOptions();
  }

  #applyName(): void {
    this.#label = nameFromSurroundings(this, 'Options');
    this.#trigger.ariaLabel = this.#label;
    this.#echo.name(this.#label);
  }

  /** Whoever has typed for a row and goes on with Tab means that row. In a menu it would be an order. */
  #takeSought(event: KeyboardEvent): void {
    const { sought } = this.#rows;
    if (!sought || this.multiple || this.isMenu) return;
    this.closeDropdown();
    this.selectValue(sought.dataset.value!);
    // The choice may have led to another field already.
    if (!this.matches(':focus-within')) event.preventDefault();
  }

  /** Everything of a closed list that shows at once. */
  #release(): void {
    if (CustomSelect.activeSelect === this) CustomSelect.activeSelect = null;
    this.#trigger.classList.remove('open');
    this.#trigger.setAttribute('aria-expanded', 'false');
    this.#rows.focus(null);
  }

  #announce(names: string[], detail: CustomSelectEventDetail): void {
    for (const name of names) this.dispatchEvent(new CustomEvent(name, { bubbles: true, composed: true, detail }));
  }

  /** A text with a comma may be one value, which only the options tell. */
  #readEarly(value: unknown): string[] {
    return readValues(value, optionElements(this).map(readOption));
  }

  #isSelected(value: string): boolean {
    return this.multiple ? this.#values.includes(value) : value === this.#value;
  }

  /** A menu that keeps its label, whatever is picked from it. */
  get isMenu(): boolean {
    if (this.multiple) return false;
    return (
      this.dataset.maintain === 'true' ||
      optionElements(this).some((option) => option.value === MAINTAINED_VALUE && option.dataset.maintain === 'true')
    );
  }

  #mirrorValue(): void {
    const text = this.multiple && this.#values.length > 0 ? JSON.stringify(this.#values) : String(this.multiple ? '' : this.#value);
    this.#isMirroring = true;
    if (!text) this.removeAttribute('value');
    else if (text !== this.getAttribute('value')) this.setAttribute('value', text);
    this.#isMirroring = false;
  }

  #showValue(): void {
    this.#rows.mark();
    for (const option of optionElements(this)) {
      const selected = this.#isSelected(option.value);
      option.toggleAttribute('selected', selected);
      option.selected = selected;
    }
    this.#updateDisplay();
  }

  #updateDisplay(): void {
    const chosen = this.getSelectedOptions();
    const [first] = chosen;
    const text = this.#trigger.querySelector<HTMLElement>('.select-value')!;
    text.classList.toggle('placeholder', !first);
    text.classList.toggle('has-detail', !this.multiple && Boolean(first?.detail));
    if (!first) text.textContent = this.#placeholder || this.getAttribute('placeholder') || 'Select an option';
    else if (!this.multiple) text.innerHTML = labelMarkup(first).text;
    else text.textContent = chosen.length > 2 ? `${chosen.length} selected` : chosen.map((option) => option.text).join(', ');
  }

  #applyDisabled(): void {
    this.#trigger.classList.toggle('disabled', this.disabled);
    this.#trigger.setAttribute('aria-disabled', String(this.disabled));
    this.#trigger.tabIndex = this.disabled ? -1 : 0;
  }
}

customElements.define('custom-select', CustomSelect);

declare global {
  interface HTMLElementTagNameMap {
    'custom-select': CustomSelect;
  }
}
