import { UiElement } from '#core/elements/element';
import { getMerchantIconHash } from '#core/ledger/merchantIcons';
import { LumetoService } from '#core/service/lumetoService';
import { UserState } from '#core/state/userState';
import type { MerchantRecord } from '#domain/merchants';
import { findLocalMerchant } from './localMerchants';
import { lookUpMerchants, type LookupScope } from './merchantLookup';
import type { MerchantSuggestion } from './ownMerchants';
import { SuggestionDropdown } from './suggestionDropdown';
import { followPictures, merchantPicture } from './suggestionTemplates';

export type { MerchantSuggestion } from './ownMerchants';

export interface MerchantLookupOptions extends Omit<LookupScope, 'region'> {
  /** The field, or its id. */
  input: HTMLInputElement | string;
  /** Asked whenever something is looked up. Without an answer it is the user's own region. */
  resolveRegion?: () => string | undefined;
  onSelect?: (suggestion: MerchantSuggestion) => void;
  /** Milliseconds from the last letter to the search. */
  delay?: number;
  suggestionMinWidth?: number;
}

interface Lookup {
  timer?: number;
  /** Only the newest answer counts. */
  generation: number;
  isPending?: boolean;
  /** Enter was pressed before its list was there. */
  isAwaited?: boolean;
}

const usualDelay = 180;

/** Serves every field that takes a merchant: suggestions while one types, and what the user last chose for a merchant. */
export class MerchantResolver {
  readonly #lookups = new WeakMap<HTMLInputElement, Lookup>();

  constructor(private readonly lumetoService = new LumetoService()) {}

  /** Attaching a field again replaces its options. */
  attach(options: MerchantLookupOptions): void {
    const input = typeof options.input === 'string' ? (document.getElementById(options.input) as HTMLInputElement | null) : options.input;
    if (!input) return;
    Object.assign(input, { role: 'combobox', ariaAutoComplete: 'list', ariaExpanded: 'false', autocomplete: 'off' });
    UiElement.onEvent(input, 'input', 'merchantLookup', (event) => {
      if ((event as unknown as CustomEvent<{ isPicked?: boolean }>).detail?.isPicked) return;
      this.#schedule(input, options);
    });
    UiElement.onEvent(input, 'keydown', 'merchantLookup', (event) => this.#awaitList(event, input), { key: 'Enter', capture: true });
  }

  /** Drops what is still being looked up for a field, and closes its list. */
  clearLookup(input: HTMLInputElement): void {
    this.#settle(input);
    SuggestionDropdown.close(input);
  }

  /** What the user last chose for the merchant; empty for one they don't know. */
  getLocalMerchant(name: string, region = ''): MerchantRecord {
    return findLocalMerchant(name, region) ?? {};
  }

  /** The value of the option that the first of the texts names that names any, whatever its letter case; else empty. */
  resolveSelectValue(selectId: string, ...texts: (string | undefined)[]): string {
    const options = [...(document.getElementById(selectId)?.querySelectorAll('option') ?? [])];
    for (const text of texts) {
      const wanted = text?.trim().toLowerCase();
      const named =
        wanted && options.find((option) => [option.value, option.textContent].some((each) => each.trim().toLowerCase() === wanted));
      if (named) return named.value;
    }
    return '';
  }

  /** Draws the merchant's icon, or its letter while icons are switched off. */
  applyIcon(element: HTMLElement, { name, hash }: { name: string; hash?: string }): void {
    const shown = UserState.INTERFACE.MERCHANT_ICON ? hash || getMerchantIconHash(name) : '';
    followPictures(element);
    new UiElement(element).html(merchantPicture({ name, hash: shown }));
  }

  #schedule(input: HTMLInputElement, options: MerchantLookupOptions): void {
    this.#settle(input);
    const typed = input.value.trim();
    if (typed === '' || input.disabled) return SuggestionDropdown.close(input);
    const lookup = this.#lookups.get(input)!;
    lookup.isPending = true;
    lookup.timer = window.setTimeout(() => void this.#lookUp(input, typed, lookup, options), options.delay ?? usualDelay);
  }

  async #lookUp(input: HTMLInputElement, typed: string, lookup: Lookup, options: MerchantLookupOptions): Promise<void> {
    const { generation } = lookup;
    const { resolveRegion, onSelect, suggestionMinWidth, ...scope } = options;
    const region = resolveRegion?.() || UserState.REGION || '';
    const suggestions = await lookUpMerchants(this.lumetoService, typed, { ...scope, region });
    if (generation !== lookup.generation) return;
    const { isAwaited } = lookup;
    Object.assign(lookup, { isPending: false, isAwaited: false });
    SuggestionDropdown.render(input, suggestions, { onSelect, minWidth: suggestionMinWidth, onSettle: () => this.#settle(input) });
    if (isAwaited && document.activeElement === input)
      input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
  }

  /**
   * Enter does the same for fast typists as for slow ones: it chooses a merchant if there are any to choose from, and only
   * otherwise finishes what the field is part of. Whoever presses it again doesn't want to wait.
   */
  #awaitList(event: KeyboardEvent, input: HTMLInputElement): void {
    const lookup = this.#lookups.get(input);
    if (!lookup?.isPending || event.isComposing || SuggestionDropdown.hasChoice(input)) return;
    if (lookup.isAwaited) return this.clearLookup(input);
    event.preventDefault();
    event.stopImmediatePropagation();
    SuggestionDropdown.close(input);
    lookup.isAwaited = true;
  }

  #settle(input: HTMLInputElement): void {
    const lookup = this.#lookups.get(input) ?? { generation: 0 };
    this.#lookups.set(input, lookup);
    window.clearTimeout(lookup.timer);
    Object.assign(lookup, { generation: lookup.generation + 1, isPending: false, isAwaited: false });
  }
}
