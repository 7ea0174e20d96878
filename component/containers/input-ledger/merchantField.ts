import { UiElement } from '#core/elements/element';
import type { MerchantResolver, MerchantSuggestion } from '#core/merchants/merchantResolver';
import { categoriesOf } from '#core/merchants/ownMerchants';
import { UserState } from '#core/state/userState';
import { usualCategory } from '#domain/catalogue/findMerchant';
import { MerchantIconPreview, type ChosenIcon } from './merchantIconPreview';

const id = 'merchantInput';
const regionOf = () => UiElement.getValue('merchantRegion') || UserState.REGION || '';

const broughtAlong = ['merchantRegion', 'category', 'cardType'];

/** The merchant's field: a merchant brings its category and, from the list, its icon and card too, unless the user has chosen others for this entry. */
export class MerchantField {
  readonly #chosenByHand = new Set<string>();
  #isTaking = false;

  constructor(private readonly resolver: MerchantResolver) {}

  attach(): void {
    for (const select of broughtAlong)
      UiElement.onEvent(select, 'change', 'chosenByHand', () => this.#isTaking || this.#chosenByHand.add(select));
    UiElement.onEvent(id, 'input', 'merchantTyped', (event) => {
      const name = UiElement.getValue(id) ?? '';
      MerchantIconPreview.followTyping(name);
      if ((event as unknown as CustomEvent<{ isPicked?: boolean }>).detail?.isPicked) return;
      const own = categoriesOf(name);
      this.#choose('category', ...(own.length > 0 ? own : [usualCategory(name, regionOf())]));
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
    this.#choose('merchantRegion', suggestion.regionLabel || region, regionOf());
    this.#choose('category', suggestion.category || known.category, ...categoriesOf(suggestion.name));
    // That of the last purchase may be meant for all of them.
    this.#choose('cardType', suggestion.card || known.card || UiElement.getValue('cardType'));
  }

  /** What the merchant hasn't got is asked for: that of the last purchase would be a guess. Others hear of it as of the user's own choice. */
  #choose(selectId: string, ...texts: (string | undefined)[]): void {
    const value = this.resolver.resolveSelectValue(selectId, ...texts);
    if (this.#chosenByHand.has(selectId) || value === UiElement.getValue(selectId)) return;
    this.#isTaking = true;
    UiElement.getId(selectId).value(value).trigger('change');
    this.#isTaking = false;
  }
}
