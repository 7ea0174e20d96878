import { UiElement } from '#core/elements/element';
import type { MerchantResolver, MerchantSuggestion } from '#core/merchants/merchantResolver';
import { categoriesOf } from '#core/merchants/ownMerchants';
import { UserState } from '#core/state/userState';
import { usualCategory } from '#domain/catalogue/findMerchant';
import { EntryForm } from './entryForm';
import { MerchantIconPreview, type ChosenIcon } from './merchantIconPreview';

const id = 'merchantInput';
const regionOf = () => UiElement.getValue('merchantRegion') || UserState.REGION || '';

const broughtAlong = ['merchantRegion', 'category', 'cardType'];

/** The merchant's field: a merchant that is chosen from the list brings its icon, and what else the user hasn't chosen for this entry. */
export class MerchantField {
  readonly #chosenByHand = new Set<string>();
  #isTaking = false;

  constructor(private readonly resolver: MerchantResolver) {}

  attach(): void {
    for (const select of broughtAlong)
      UiElement.onEvent(select, 'change', 'chosenByHand', () => this.#isTaking || this.#chosenByHand.add(select));
    UiElement.onEvent(id, 'input', 'merchantIcon', () => MerchantIconPreview.followTyping(UiElement.getValue(id) ?? ''));
    // The category of the last purchase would be wrong for a shop that is known. Its card may be meant for all of them.
    UiElement.onEvent(id, 'change', 'merchantTyped', () => {
      const name = UiElement.getValue(id) ?? '';
      const own = categoriesOf(name);
      // Who types "Rent" means the category.
      const usual = this.resolver.resolveSelectValue('category', name, usualCategory(name, regionOf()));
      this.#choose('category', own.length > 0 ? own : [usual]);
    });
    this.resolver.attach({ input: id, resolveRegion: regionOf, onSelect: (suggestion) => this.#take(suggestion) });
  }

  /** Another entry begins. */
  forgetChoices(): void {
    this.#chosenByHand.clear();
  }

  showIcon(chosen: ChosenIcon): void {
    MerchantIconPreview.choose(chosen, (icon) => this.resolver.applyIcon(icon, chosen));
  }

  #take(suggestion: MerchantSuggestion): void {
    const region = suggestion.region || regionOf();
    const known = this.resolver.getLocalMerchant(suggestion.name, region);
    this.showIcon(suggestion);
    this.#choose('merchantRegion', [suggestion.regionLabel || region]);
    this.#choose('category', [suggestion.category || known.category, ...categoriesOf(suggestion.name)]);
    this.#choose('cardType', [suggestion.card || known.card]);
  }

  /** Others hear of it as of the user's own choice. */
  #choose(selectId: string, texts: (string | undefined)[]): void {
    if (this.#chosenByHand.has(selectId)) return;
    const value = this.resolver.resolveSelectValue(selectId, ...texts);
    // What it had has left the settings: that of the last purchase would be a guess.
    const isGone = !value && EntryForm.mode === 'spending' && texts.some(Boolean);
    if (value === UiElement.getValue(selectId) || !(value || isGone)) return;
    this.#isTaking = true;
    UiElement.getId(selectId).value(value).trigger('change');
    this.#isTaking = false;
  }
}
