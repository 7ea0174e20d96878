/*
 * Runs the search field: typing or focusing it looks the query up in an index and lists the hits,
 * and the keyboard moves through them. Rendering, closing and highlighting share the results and
 * the active position, which must match the options in the list. The focus stays in the field
 * throughout, and assistive technology learns of the active option through an attribute. The index
 * starts out empty, so nothing is found until rebuild has run.
 */
import { UiElement } from '#core/elements/element';
import { noResults, searchResults } from './docsTemplates';
import type { DocumentationStore } from './documentationStore';
import { findGuides, indexGuides, type DocsSearchEntry } from './searchIndex';

/** The search field, with the best guides below it while somebody types. */
export class DocsSearch {
  index: ReadonlyMap<string, DocsSearchEntry> = new Map();
  private results: DocsSearchEntry[] = [];
  /**
   * Position in the results, or -1 when there is no option to choose.
   */
  private active = -1;
  private readonly shell = document.getElementById('docsSearchShell')!;
  private readonly input = document.getElementById('docsSearchInput') as HTMLInputElement;
  private readonly list = document.getElementById('docsSearchResults')!;

  constructor(
    private readonly model: DocumentationStore,
    private readonly open: (id: string) => void,
  ) {
    // Focus counts as well, so a query left in the field shows its results again.
    for (const type of ['input', 'focus']) this.input.addEventListener(type, () => this.render());
    this.input.addEventListener('keydown', (event) => this.press(event));
    // Unlike blur, focusout bubbles up to the shell. When the focus leaves the page, relatedTarget
    // is null, which isn't inside the shell, so the list closes.
    this.shell.addEventListener('focusout', ({ relatedTarget }) => {
      if (!this.shell.contains(relatedTarget as Node | null)) this.close();
    });
    // The field keeps the focus.
    this.list.addEventListener('mousedown', (event) => event.preventDefault());
  }

  /** What is typed, while somebody is at it. */
  get isSearching(): boolean {
    return document.activeElement === this.input && this.input.value.trim() !== '';
  }

  rebuild(): void {
    this.index = indexGuides(this.model);
    // A list that is in use would otherwise still show entries of the former index.
    if (document.activeElement === this.input) this.render();
  }

  /**
   * The query stays in the field unless the caller asks to clear it.
   */
  close({ clears = false } = {}): void {
    this.results = [];
    this.active = -1;
    this.list.hidden = true;
    this.shell.dataset.open = 'false';
    this.input.ariaExpanded = 'false';
    this.input.removeAttribute('aria-activedescendant');
    if (clears) this.input.value = '';
  }

  select(id: string): void {
    const guide = this.model.get(id);
    if (!guide) return;
    // Setting the value from code fires no input event, so the list doesn't open again.
    this.input.value = guide.title;
    this.close();
    this.open(id);
  }

  private render(): void {
    const query = this.input.value.trim();
    if (!query) return this.close();
    this.results = findGuides(this.index, query);
    new UiElement(this.list).html(this.results.length > 0 ? searchResults(this.results) : noResults(query));
    this.list.hidden = false;
    this.list.scrollTop = 0;
    this.shell.dataset.open = 'true';
    this.input.ariaExpanded = 'true';
    this.highlight(0);
  }

  /** One past the last is the first. */
  private highlight(position: number): void {
    const options = this.list.querySelectorAll<HTMLElement>('[role="option"]');
    // Adding the length makes -1 wrap: with 5 options it becomes 4, and 5 becomes 0. An empty list
    // is kept out because a remainder by 0 is NaN.
    this.active = options.length > 0 ? (position + options.length) % options.length : -1;
    options.forEach((option, index) => {
      const isActive = index === this.active;
      option.classList.toggle('docsSearchResultActive', isActive);
      option.ariaSelected = String(isActive);
      if (!isActive) return;
      option.scrollIntoView({ block: 'nearest' });
      this.input.setAttribute('aria-activedescendant', option.id);
    });
    if (this.active < 0) this.input.removeAttribute('aria-activedescendant');
  }

  private press(event: KeyboardEvent): void {
    // While an input method is composing, Enter and the arrows belong to it.
    if (!['ArrowDown', 'ArrowUp', 'Enter'].includes(event.key) || !this.input.value.trim() || event.isComposing) return;
    event.preventDefault();
    // Closing the list empties the results, so a key press first searches again. If there are
    // still none, no guide matches.
    if (this.results.length === 0) this.render();
    if (this.results.length === 0) return;
    if (event.key === 'Enter') this.select(this.results[this.active]!.id);
    else this.highlight(this.active + (event.key === 'ArrowDown' ? 1 : -1));
  }
}
