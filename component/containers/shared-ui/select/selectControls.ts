import { markFocus, unmarkFocus } from '../control/focusMarks';
import type { CustomSelect } from './customSelect';
import type { OptionRows } from './optionRows';
import type { SelectPopup } from './selectPopup';

/** Letters that follow each other sooner belong to one word. */
const TYPING_PAUSE_MS = 700;

/** Keyboard, pointer and focus of one select, from the moment it stands in the page until it leaves it. */
export class SelectControls {
  #connection = new AbortController();
  #isByKeyboard = false;
  /** A press picks at once; its click, however late it comes, must not open or pick again. */
  #hasPressPicked = false;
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
    trigger.addEventListener('pointerdown', () => (this.#hasPressPicked = false), { signal });
    trigger.addEventListener('click', (event) => this.#belongsToPick(event) || select.disabled || select.toggleDropdown(), { signal });
    trigger.addEventListener('keydown', (event) => select.disabled || this.#handleTriggerKey(event), { signal });

    list.addEventListener('pointerdown', (event) => this.#handlePress(event), { signal });
    // Keeps the focus where it is, so that the keys go on working.
    list.addEventListener('mousedown', (event) => event.target === rows.search || event.preventDefault(), { signal });
    list.addEventListener('click', (event) => this.#belongsToPick(event) || this.#pick(rows.at(event)), { signal });
    list.addEventListener('mousemove', (event) => this.#followPointer(event), { signal });
    list.addEventListener('mouseleave', () => this.#isByKeyboard || rows.focus(null), { signal });
    list.addEventListener('input', (event) => this.#filter(event), { signal });
    list.addEventListener('keydown', (event) => this.#handleSearchKey(event), { signal });

    markFocus({ control: select, main: trigger, panel: list, onLeave: (next) => next && select.closeDropdown() }, signal);
    document.addEventListener('click', (event) => this.#closeFromOutside(event), { signal });
  }

  disconnect(): void {
    this.#connection.abort();
    this.#hasPressPicked = false;
    unmarkFocus(this.select);
  }

  /** Before the list goes: what has the focus in it would lose it to nowhere. */
  keepFocus(): void {
    if (this.rows.search?.matches(':focus')) this.trigger.focus({ preventScroll: true });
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
    this.#hasPressPicked = row !== null;
    if (!row) return;
    event.preventDefault();
    event.stopPropagation();
    this.#isByKeyboard = false;
    this.#pick(row);
    if (this.select.multiple) this.rows.search?.focus({ preventScroll: true });
  }

  /** Clicks that no press led to come from scripts and from aids to those who can't press. */
  #belongsToPick({ detail }: MouseEvent): boolean {
    return this.#hasPressPicked && detail > 0;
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
    };
    const act = whenOpen[event.key];
    if (!act || this.#isBlankInName(event)) return this.#followTyping(event);
    this.#isByKeyboard = true;
    event.preventDefault();
    if (popup.isOpen) act();
    else if (['Enter', ' ', 'ArrowDown'].includes(event.key)) select.openDropdown();
  }

  /** Typing opens the list, and leads to the row that begins so; a long list has a search field, which takes the letters itself. */
  #followTyping(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey, altKey } = event;
    if (key.length !== 1 || ctrlKey || metaKey || altKey) return;
    // The rows of a menu are orders: whoever types letters hasn't asked for any.
    if (!this.popup.isOpen && !this.select.isMenu) this.select.openDropdown();
    if (!this.popup.isOpen || this.rows.search) return;
    event.preventDefault();
    this.#typed = this.#typedWith(event);
    this.#typedAt = event.timeStamp;
    this.#isByKeyboard = true;
    this.rows.focusByName(this.#typed);
  }

  #typedWith({ key, timeStamp }: KeyboardEvent): string {
    return (timeStamp - this.#typedAt < TYPING_PAUSE_MS ? this.#typed : '') + key.toLowerCase();
  }

  /** Whoever types "Barclays Savings" must not be given "Barclays Current" at the blank. */
  #isBlankInName(event: KeyboardEvent): boolean {
    return event.key === ' ' && this.popup.isOpen && this.rows.findByName(this.#typedWith(event)) !== undefined;
  }

  #handleSearchKey(event: KeyboardEvent): void {
    const { rows } = this;
    const keys: Record<string, () => void> = {
      ArrowDown: () => (rows.focused ? rows.focusNextOption() : rows.focusFirstOption()),
      ArrowUp: () => (rows.focused ? rows.focusPrevOption() : rows.focusLastOption()),
      Home: () => rows.focusFirstOption(),
      End: () => rows.focusLastOption(),
      Enter: () => this.#pickFocused(),
    };
    this.#isByKeyboard = true;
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

  #closeFromOutside(event: MouseEvent): void {
    const path = event.composedPath();
    if (!path.includes(this.select) && !path.includes(this.rows.list)) this.select.closeDropdown();
  }
}
