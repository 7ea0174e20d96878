import { UiElement } from '#core/elements/element';
import type { MerchantResolver, MerchantSuggestion } from '#core/merchants/merchantResolver';
import { categoriesOf } from '#core/merchants/ownMerchants';
import { UserState } from '#core/state/userState';
import { MerchantIconPreview, type ChosenIcon } from './merchantIconPreview';

const id = 'merchantInput';
const regionOf = () => UiElement.getValue('merchantRegion') || UserState.REGION || '';

/** The merchant's field: a merchant that is chosen from the list brings its icon, region, category and card. */
export class MerchantField {
  constructor(private readonly resolver: MerchantResolver) {}

  attach(): void {
    UiElement.onEvent(id, 'input', 'merchantIcon', () => MerchantIconPreview.followTyping(UiElement.getValue(id) ?? ''));
    this.resolver.attach({ input: id, resolveRegion: regionOf, onSelect: (suggestion) => this.#take(suggestion) });
  }

  showIcon(chosen: ChosenIcon): void {
    MerchantIconPreview.choose(chosen, (icon) => this.resolver.applyIcon(icon, chosen));
  }

  #take(suggestion: MerchantSuggestion): void {
    const region = suggestion.region || regionOf();
    const known = this.resolver.getLocalMerchant(suggestion.name, region);
    this.showIcon(suggestion);
    this.#choose('merchantRegion', suggestion.regionLabel || region);
    this.#choose('category', suggestion.category || known.category, ...categoriesOf(suggestion.name));
    this.#choose('cardType', suggestion.card || known.card);
  }

  /** Others hear of it as of the user's own choice. */
  #choose(selectId: string, ...texts: (string | undefined)[]): void {
    const value = this.resolver.resolveSelectValue(selectId, ...texts);
    if (value && value !== UiElement.getValue(selectId)) UiElement.getId(selectId).value(value).trigger('change');
  }
}
