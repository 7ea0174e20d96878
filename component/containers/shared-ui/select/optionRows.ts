import type { CustomSelectOption } from './selectOptions';
import { listMarkup } from './selectTemplates';

const MAX_WITHOUT_SEARCH = 12;
let drawn = 0;

interface RowsOwner {
  describe(): { label: string; multiple: boolean };
  isSelected(option: CustomSelectOption): boolean;
  onFocus(row: HTMLElement | null, shown: readonly HTMLElement[]): void;
}

/** The rows of an open list: which are shown, and which one has the focus. */
export class OptionRows {
  #options: readonly CustomSelectOption[] = [];
  #isDrawn = false;
  #rows: HTMLElement[] = [];
  #focused: HTMLElement | null = null;
  /** Keys have led to the focused row, and no pointer that happened to pass. */
  #isSought = false;
  #query = '';

  constructor(
    readonly list: HTMLElement,
    private readonly owner: RowsOwner,
  ) {}

  get focused(): HTMLElement | null {
    return this.#focused;
  }

  get sought(): HTMLElement | null {
    return this.#isSought ? this.#focused : null;
  }

  get search(): HTMLInputElement | null {
    return this.list.querySelector('input');
  }

  /** Draws the rows at once only if they can be seen: a page may hold hundreds of closed lists. */
  update(options: readonly CustomSelectOption[]): void {
    this.#options = options;
    this.#isDrawn = false;
    if (!this.list.classList.contains('open')) return;
    const [before, isSought, wasEmpty] = [this.#focused?.dataset.value, this.#isSought, this.#rows.length === 0];
    this.renderOptions();
    // Whoever is at a row chooses that one, or none if it is gone.
    if (before !== undefined) this.focus(this.#shown().find((row) => isEnabled(row) && row.dataset.value === before) ?? null, isSought);
    else if (wasEmpty && !this.#focused) this.focusSelected();
  }

  renderOptions(): void {
    if (this.#isDrawn) return;
    this.#isDrawn = true;
    const isSearching = this.search?.matches(':focus');
    const needsSearch = this.#options.filter((option) => !option.removed).length > MAX_WITHOUT_SEARCH;
    this.list.innerHTML = listMarkup(this.#options, { id: `list-${++drawn}`, needsSearch, ...this.owner.describe() }).text;
    this.#rows = [...this.list.querySelectorAll<HTMLElement>('.select-option')];
    this.#sayIfEmpty('Nothing to choose from');
    this.#focused = null;
    this.mark();
    if (!needsSearch) this.#query = '';
    if (this.search && this.#query) {
      this.search.value = this.#query;
      this.applySearchFilter(this.#query);
    }
    if (isSearching) this.search?.focus({ preventScroll: true });
  }

  /** Shows again what is selected and what needs attention. */
  mark(): void {
    if (!this.#isDrawn) return;
    for (const row of this.#rows) {
      const option = this.#options[Number(row.dataset.index)]!;
      const selected = this.owner.isSelected(option);
      row.classList.toggle('selected', selected);
      row.setAttribute('aria-selected', String(selected));
      row.classList.toggle('needs-attention', option.attention);
      if (option.attention) row.setAttribute('aria-label', `${option.text}, needs review`);
      else row.removeAttribute('aria-label');
    }
  }

  applySearchFilter(query: string): void {
    this.#query = query.trim().toLowerCase();
    for (const row of this.#rows) {
      const { keywords } = this.#options[Number(row.dataset.index)];
      // "Ita" means Italy, not Great Britain.
      const isMeant = ` ${keywords}`.toLowerCase().includes(` ${this.#query}`);
      row.hidden = !labelOf(row).toLowerCase().includes(this.#query) && !isMeant;
    }
    this.#sayIfEmpty('Nothing found');
    this.focus(null);
    // "Ireland" means Ireland, although the United Kingdom is found by it too.
    const isMeant = (row: HTMLElement) => isEnabled(row) && labelOf(row).toLowerCase() === this.#query;
    this.#move(this.#shown().find(isMeant) ?? this.#shown().find(isEnabled));
    if (!this.#query) this.#isSought = false;
  }

  clearSearch(): void {
    if (this.search) this.search.value = '';
    this.#query = '';
    for (const row of this.#rows) row.hidden = false;
    this.#sayIfEmpty('Nothing to choose from');
  }

  /** The enabled row that an event happened on. */
  at(event: Event): HTMLElement | null {
    const row = event.composedPath().find((node) => this.#rows.includes(node as HTMLElement)) as HTMLElement | undefined;
    return row && isEnabled(row) ? row : null;
  }

  focus(row: HTMLElement | null, isSought = false): void {
    this.#focused?.classList.remove('focused');
    this.#focused = row;
    this.#isSought = isSought;
    row?.classList.add('focused');
    if (row) this.search?.setAttribute('aria-activedescendant', row.id);
    else this.search?.removeAttribute('aria-activedescendant');
    this.owner.onFocus(row, this.#shown());
    if (row && isSought) this.scrollTo(row);
  }

  /** The row that the user most likely looks for when the list opens. */
  focusSelected(): void {
    this.focus(this.#shown().find((row) => row.classList.contains('selected')) ?? this.#shown().find(isEnabled) ?? null);
  }

  focusNextOption(): void {
    const shown = this.#shown();
    this.#move(shown.slice(shown.indexOf(this.#focused!) + 1).find(isEnabled));
  }

  focusPrevOption(): void {
    const shown = this.#shown();
    this.#move(shown.slice(0, Math.max(shown.indexOf(this.#focused!), 0)).findLast(isEnabled));
  }

  focusFirstOption(): void {
    this.#move(this.#shown().find(isEnabled));
  }

  focusLastOption(): void {
    this.#move(this.#shown().findLast(isEnabled));
  }

  findByName(beginning: string): HTMLElement | undefined {
    return this.#shown().find((row) => isEnabled(row) && labelOf(row).toLowerCase().startsWith(beginning));
  }

  focusByName(beginning: string): void {
    this.#move(this.findByName(beginning));
  }

  /** Scrolls just as far as it takes to see the row, which the search field may cover. */
  scrollTo(row: HTMLElement): void {
    const { list } = this;
    const top = row.offsetTop - this.#searchHeight();
    const bottom = row.offsetTop + row.offsetHeight - list.clientHeight;
    if (top < list.scrollTop) list.scrollTop = Math.max(0, top);
    else if (bottom > list.scrollTop) list.scrollTop = bottom;
  }

  centre(row: HTMLElement): void {
    const { list } = this;
    const covered = this.#searchHeight();
    const view = Math.max(0, list.clientHeight - covered);
    if (view > 0) list.scrollTop = row.offsetTop + row.offsetHeight / 2 - covered - view / 2;
  }

  firstSelected(): HTMLElement | undefined {
    return this.#rows.find((row) => row.classList.contains('selected'));
  }

  #sayIfEmpty(text: string): void {
    const note = this.list.querySelector('.select-empty');
    if (note) note.textContent = this.#shown().length > 0 ? '' : text;
  }

  #move(row: HTMLElement | undefined): void {
    if (row) this.focus(row, true);
  }

  #shown(): HTMLElement[] {
    return this.#rows.filter((row) => !row.hidden);
  }

  #searchHeight(): number {
    return this.search?.parentElement?.offsetHeight ?? 0;
  }
}

const isEnabled = (row: HTMLElement) => !row.classList.contains('disabled');
const labelOf = (row: HTMLElement) => row.querySelector('.select-option-label')!.textContent.trim();
