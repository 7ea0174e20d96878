import { UiElement } from '#core/elements/element';
import { merchantIconAddress } from '#core/ledger/merchantIcons';
import { html, titleCase, type Markup } from '#core/markup';
import { merchantTile } from '#domain/merchantTiles';
import type { MerchantSuggestion } from './ownMerchants';

/** Names typed in small letters look like the others; those with capitals know best themselves. */
function displayName(name: string): string {
  return name === name.toLowerCase() ? titleCase(name) : name;
}

/** A merchant's picture with its letter behind it, or the letter alone. */
export function merchantPicture({ name, hash }: { name: string; hash: string }): Markup {
  const { letter, colour, letterColour } = merchantTile(name);
  const address = merchantIconAddress(hash);
  const picture = address && html`<img src="${address}" alt="" decoding="async">`;
  return html`<span class="merchantPicture" style="background-color: ${colour}; color: ${letterColour}" aria-hidden="true">${letter}${picture}</span>`;
}

/** Pictures take a moment, and some never come: the letter stands until one is there. */
export function followPictures(host: HTMLElement): void {
  const pictureOf = ({ target }: Event) => target as HTMLImageElement;
  UiElement.onEvent(host, 'load', 'merchantPictures', (event) => pictureOf(event).parentElement?.classList.add('hasPicture'), {
    capture: true,
  });
  UiElement.onEvent(host, 'error', 'merchantPictures', (event) => pictureOf(event).remove(), { capture: true });
}

export function suggestionList(suggestions: readonly MerchantSuggestion[], idOf: (index: number) => string): Markup {
  const rows = suggestions.map((suggestion, index) => {
    const { name, groupLabel } = suggestion;
    const isNewGroup = groupLabel !== '' && groupLabel !== suggestions[index - 1]?.groupLabel;
    const heading = isNewGroup && html`<div class="merchantSuggestionGroupTitle" role="presentation">${groupLabel}</div>`;
    const label = groupLabel ? `${displayName(name)}, ${groupLabel}` : displayName(name);
    return html`${heading || null}<div id="${idOf(index)}" class="merchantSuggested" role="option" aria-selected="false" aria-label="${label}" data-suggestion="${index}">${merchantPicture(suggestion)}<span class="suggestedMerchant">${displayName(name)}</span></div>`;
  });
  return html`${rows}`;
}
