import { UiElement } from '#core/elements/element';
import { merchantKeys } from '#domain/merchants';
import type { MerchantSuggestion } from './ownMerchants';
import { followPictures, suggestionList } from './suggestionTemplates';

interface DropdownOptions {
  onSelect?: (suggestion: MerchantSuggestion) => void;
  /** The person is at the list, or done with it: whatever is still being looked up comes too late. */
  onSettle: () => void;
  minWidth?: number;
}

interface OpenList extends DropdownOptions {
  input: HTMLInputElement;
  suggestions: readonly MerchantSuggestion[];
  /** What they were found for. */
  typed: string;
  active: number;
  listening: AbortController;
}

const listId = 'merchantSuggestions';
const idOf = (index: number) => `${listId}${index}`;
const edge = 8;
const leastHeight = 160;

/** One list serves all fields: there is never more than one open. */
let open: OpenList | null = null;

function hostElement(): HTMLElement {
  const known = document.getElementById(listId);
  if (known) return known;
  const host = Object.assign(document.createElement('div'), { id: listId, className: 'suggestionContainer', role: 'listbox' });
  host.ariaLabel = 'Merchants';
  host.addEventListener('pointerdown', (event) => pickPressed(event));
  host.addEventListener('pointermove', (event) => followPointer(event));
  followPictures(host);
  document.body.append(host);
  return host;
}

/** The list of merchants under the field that somebody types into. */
export const SuggestionDropdown = {
  /** Nothing to offer closes the list, and so does a field that nobody is in any more. */
  render(input: HTMLInputElement, suggestions: readonly MerchantSuggestion[], options: DropdownOptions): void {
    const isWanted = input.value.trim() !== '' && !input.disabled && document.activeElement === input && suggestions.length > 0;
    if (!isWanted) return SuggestionDropdown.close(input);
    if (open?.input !== input) {
      SuggestionDropdown.close();
      open = { ...options, input, suggestions, typed: '', active: 0, listening: new AbortController() };
      listen(open);
    }
    Object.assign(open, options, { suggestions, typed: input.value });
    const host = hostElement();
    new UiElement(host).html(suggestionList(suggestions, idOf));
    host.style.display = 'block';
    place();
    input.setAttribute('aria-controls', listId);
    input.ariaExpanded = 'true';
    highlight(0);
  },

  /** Whether Enter would choose one of the merchants that are listed under the field. */
  hasChoice(input: HTMLElement): boolean {
    return open?.input === input && !isOvertaken(open);
  },

  /** Without an input: whichever is open. */
  close(input?: HTMLElement): void {
    if (!open || (input && open.input !== input)) return;
    open.listening.abort();
    open.input.ariaExpanded = 'false';
    open.input.removeAttribute('aria-activedescendant');
    open = null;
    const host = hostElement();
    host.style.display = 'none';
    host.replaceChildren();
  },
};

function listen({ input, listening: { signal } }: OpenList): void {
  input.addEventListener('keydown', handleKey, { signal });
  window.addEventListener('keydown', handleEscape, { signal, capture: true });
  input.addEventListener('blur', () => SuggestionDropdown.close(input), { signal });
  window.addEventListener('scroll', place, { signal, capture: true, passive: true });
  window.addEventListener('resize', place, { signal });
}

function place(): void {
  if (!open) return;
  if (!open.input.isConnected) return SuggestionDropdown.close();
  const { left, top, bottom, width } = open.input.getBoundingClientRect();
  const room = document.documentElement.clientWidth;
  const listWidth = Math.max(0, Math.min(Math.max(width - 4, open.minWidth ?? 0), room - 2 * edge));
  const [above, below] = [top, window.innerHeight - bottom].map((height) => height - 2 - edge);
  // In a field at the window's lower edge nobody would see what Enter is about to choose.
  const isAbove = below < leastHeight && above > below;
  Object.assign(hostElement().style, {
    left: `${Math.min(Math.max(edge, left + 2), Math.max(edge, room - listWidth - edge))}px`,
    top: isAbove ? 'auto' : `${bottom + 2}px`,
    bottom: isAbove ? `${window.innerHeight - top + 2}px` : 'auto',
    width: `${listWidth}px`,
    maxHeight: `${Math.max(80, isAbove ? above : below)}px`,
  });
}

function highlight(index: number): void {
  if (!open) return;
  const count = open.suggestions.length;
  open.active = (index + count) % count;
  for (const [place, row] of hostElement().querySelectorAll<HTMLElement>('.merchantSuggested').entries()) {
    const isActive = place === open.active;
    row.classList.toggle('merchantSuggestedActive', isActive);
    row.ariaSelected = String(isActive);
    if (isActive) row.scrollIntoView({ block: 'nearest' });
  }
  open.input.setAttribute('aria-activedescendant', idOf(open.active));
}

/** The person chooses from this very list, whatever they have typed since. */
function turnTo(list: OpenList, index: number): void {
  list.typed = list.input.value;
  list.onSettle();
  highlight(index);
}

function handleKey(event: KeyboardEvent): void {
  if (!open || event.isComposing) return;
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (step) {
    event.preventDefault();
    turnTo(open, open.active + step);
  } else if (event.key === 'Enter') {
    if (isOvertaken(open)) return dismiss(open);
    event.preventDefault();
    pick(open.active);
  }
}

/** Whoever typed on past the list meant another merchant than the one that is still highlighted. */
function isOvertaken({ input, typed, suggestions, active }: OpenList): boolean {
  const starts = merchantKeys(input.value);
  const fits = merchantKeys(suggestions[active].name).some((key) => starts.some((start) => key.startsWith(start)));
  return input.value !== typed && !fits;
}

function dismiss({ onSettle }: OpenList): void {
  onSettle();
  SuggestionDropdown.close();
}

/** Ahead of the dialog that the field may stand in: its turn comes with the next press. */
function handleEscape(event: KeyboardEvent): void {
  if (!open || event.key !== 'Escape' || event.target !== open.input) return;
  event.preventDefault();
  event.stopPropagation();
  dismiss(open);
}

function indexAt({ target }: Event): number | undefined {
  const row = (target as Element).closest<HTMLElement>('.merchantSuggested');
  return row ? Number(row.dataset.suggestion) : undefined;
}

/** The field keeps the focus. */
function pickPressed(event: PointerEvent): void {
  event.preventDefault();
  const index = indexAt(event);
  if (index !== undefined && event.button === 0) pick(index);
}

function followPointer(event: PointerEvent): void {
  const index = indexAt(event);
  if (open && index !== undefined && index !== open.active) turnTo(open, index);
}

function pick(index: number): void {
  if (!open) return;
  const { input, suggestions, onSelect, onSettle } = open;
  const suggestion = suggestions[index];
  onSettle();
  SuggestionDropdown.close();
  input.value = suggestion.name;
  onSelect?.(suggestion);
  // Others follow the field's text; a lookup would only open the list again.
  for (const type of ['input', 'change']) input.dispatchEvent(new CustomEvent(type, { bubbles: true, detail: { isPicked: true } }));
}
