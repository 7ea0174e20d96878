import type { CustomSelect } from './customSelect';
import type { OptionRows } from './optionRows';
import type { SelectPopup } from './selectPopup';

/** A press picks at once; the click that follows it must not open or pick again. */
const CLICK_SUPPRESSION_MS = 400;
/** Letters that follow each other sooner belong to one word. */
const TYPING_PAUSE_MS = 700;

/** Keyboard, pointer and focus of one select, from the moment it stands in the page until it leaves it. */
export class SelectControls {
  #connection = new AbortController();
  #isByKeyboard = false;
  #clicksCountFrom = 0;
  #pointer = '';
  #typed = '';
  #typedAt = 0;

  constructor(
    private readonly select: CustomSelect,
    private readonly trigger: HTMLElement,
    private readonly rows: OptionRows,
    private readonly popup: SelectPopup,
  ) {}

  connect(): void {
    this.#connection = new AbortController();
    const { signal } = this.#connection;
    const { select, trigger, rows } = this;
    const { list } = rows;
    trigger.addEventListener('click', () => this.#isSuppressed() || select.disabled || select.toggleDropdown(), { signal });
    trigger.addEventListener('keydown', (event) => select.disabled || this.#handleTriggerKey(event), { signal });

    list.addEventListener('pointerdown', (event) => this.#handlePress(event), { signal });
    // Keeps the focus where it is, so that the keys go on working.
    list.addEventListener('mousedown', (event) => event.target === rows.search || event.preventDefault(), { signal });
    list.addEventListener('click', (event) => this.#isSuppressed() || this.#pick(rows.at(event)), { signal });
    list.addEventListener('mousemove', (event) => this.#followPointer(event), { signal });
    list.addEventListener('mouseleave', () => this.#isByKeyboard || rows.focus(null), { signal });
    list.addEventListener('input', (event) => this.#filter(event), { signal });
    list.addEventListener('keydown', (event) => this.#handleSearchKey(event), { signal });

    for (const part of [select.shadowRoot!, list] as HTMLElement[]) {
      part.addEventListener('focusin', (event) => this.#noteFocus(event), { signal });
      part.addEventListener('focusout', (event) => this.#noteBlur(event), { signal });
    }
    document.addEventListener('click', (event) => this.#closeFromOutside(event), { signal });
  }

  disconnect(): void {
    this.#connection.abort();
    this.#clicksCountFrom = 0;
    this.select.classList.remove('is-focused', 'is-focus-visible');
  }

  /** Before the list goes: what has the focus in it would lose it to nowhere. */
  keepFocus(): void {
    if (!this.rows.search?.matches(':focus')) return;
    this.trigger.focus({ preventScroll: true });
    this.select.classList.toggle('is-focus-visible', this.#isByKeyboard);
  }

  #pick(row: HTMLElement | null): void {
    if (!row) return;
    this.select.selectValue(row.dataset.value!);
    if (!this.select.multiple) this.select.closeDropdown();
  }

  #pickFocused(): void {
    this.#pick(this.rows.focused);
    if (!this.select.multiple) this.select.closeDropdown();
  }

  #handlePress(event: PointerEvent): void {
    const row = event.button === 0 ? this.rows.at(event) : null;
    if (!row) return;
    event.preventDefault();
    event.stopPropagation();
    this.#isByKeyboard = false;
    this.#clicksCountFrom = performance.now() + CLICK_SUPPRESSION_MS;
    this.#pick(row);
    if (this.select.multiple) this.rows.search?.focus({ preventScroll: true });
  }

  #isSuppressed(): boolean {
    return performance.now() < this.#clicksCountFrom;
  }

  /** Rows that scroll under a resting pointer leave the focus alone. */
  #followPointer(event: MouseEvent): void {
    const pointer = `${event.clientX},${event.clientY}`;
    const row = pointer === this.#pointer ? null : this.rows.at(event);
    this.#pointer = pointer;
    if (row) this.rows.focus(row);
  }

  #handleTriggerKey(event: KeyboardEvent): void {
    const { select, rows, popup } = this;
    const whenOpen: Record<string, () => void> = {
      Enter: () => this.#pickFocused(),
      ' ': () => this.#pickFocused(),
      ArrowDown: () => rows.focusNextOption(),
      ArrowUp: () => rows.focusPrevOption(),
      Home: () => rows.focusFirstOption(),
      End: () => rows.focusLastOption(),
      Escape: () => select.closeDropdown(),
    };
    const act = whenOpen[event.key];
    if (!act) return this.#followTyping(event);
    this.#isByKeyboard = true;
    if (event.key !== 'Escape') event.preventDefault();
    // The dialog around the select has an Escape of its own.
    else if (popup.isOpen) event.stopPropagation();
    if (popup.isOpen) act();
    else if (['Enter', ' ', 'ArrowDown'].includes(event.key)) select.openDropdown();
  }

  /** Short lists have no search field; typing then leads to the row that begins so. */
  #followTyping({ key, timeStamp, ctrlKey, metaKey, altKey }: KeyboardEvent): void {
    if (key.length !== 1 || ctrlKey || metaKey || altKey || !this.popup.isOpen) return;
    this.#typed = (timeStamp - this.#typedAt < TYPING_PAUSE_MS ? this.#typed : '') + key.toLowerCase();
    this.#typedAt = timeStamp;
    this.#isByKeyboard = true;
    this.rows.focusByName(this.#typed);
  }

  #handleSearchKey(event: KeyboardEvent): void {
    const { select, trigger, rows } = this;
    const keys: Record<string, () => void> = {
      ArrowDown: () => (rows.focused ? rows.focusNextOption() : rows.focusFirstOption()),
      ArrowUp: () => (rows.focused ? rows.focusPrevOption() : rows.focusLastOption()),
      Home: () => rows.focusFirstOption(),
      End: () => rows.focusLastOption(),
      Enter: () => this.#pickFocused(),
      Escape: () => {
        select.closeDropdown();
        trigger.focus();
      },
    };
    this.#isByKeyboard = true;
    // The list stands at the end of the page; the next field is the one after the trigger.
    if (event.key === 'Tab') select.closeDropdown();
    const act = keys[event.key];
    if (!act) return;
    event.preventDefault();
    event.stopPropagation();
    act();
  }

  #filter(event: Event): void {
    event.stopPropagation();
    this.rows.applySearchFilter(this.rows.search!.value);
    this.popup.requestPlacement();
  }

  /** The search field shows its own ring. */
  #noteFocus({ target }: FocusEvent): void {
    this.select.classList.add('is-focused');
    this.select.classList.toggle('is-focus-visible', target === this.trigger && this.trigger.matches(':focus-visible'));
  }

  #noteBlur({ relatedTarget }: FocusEvent): void {
    const next = relatedTarget as Node | null;
    const { list } = this.rows;
    // From inside one tree, whatever lies in the other looks like its host.
    const hosts = [this.select, (list.getRootNode() as ShadowRoot).host];
    if (next && (hosts.includes(next as Element) || this.select.shadowRoot!.contains(next) || list.contains(next))) return;
    this.select.classList.remove('is-focused', 'is-focus-visible');
    // Without a next element the whole window lost the focus, and gets it back.
    if (next) this.select.closeDropdown();
  }

  #closeFromOutside(event: MouseEvent): void {
    const path = event.composedPath();
    if (!path.includes(this.select) && !path.includes(this.rows.list)) this.select.closeDropdown();
  }
}
