import { findBankLogo } from '#core/ledger/bankLogos';
import { getMerchantIconHash } from '#core/ledger/merchantIcons';
import { AssetPaths } from '#core/constants';
import { html, type Markup } from '#core/markup';
import { Endpoints } from '#core/service/endpoints';
import { UserState } from '#core/state/userState';
import { merchantTile } from '#domain/merchantTiles';

const ICON_HASH = /^[0-9a-f]{32}$/;

/** False while the user has merchant icons switched off. */
export function resolvedMerchantHash(name: string, region = ''): string | false {
  return UserState.INTERFACE.MERCHANT_ICON ? getMerchantIconHash(name, region) : false;
}

/** The merchant's picture, or its letter. A given hash is one that somebody chose just now: it shows in any case. */
export function merchantIcons(name: string, index: string, region = '', imageHash = ''): Markup {
  const given = String(imageHash ?? '')
    .trim()
    .toLowerCase();
  const hash = ICON_HASH.test(given) ? given : resolvedMerchantHash(name, region);
  const letter = letterOf(name);
  if (!hash)
    return html`<span class="merchantNoIcon" data-docs="merchantIcons" data-merchant_icon="${index}" style="${letterColours(name)}">${letter}</span>`;
  return html`<span class="merchantIconSpending" data-docs="merchantIcons" data-merchant_icon="${index}" data-merchant_icon_fallback="${letter}" style="${letterColours(name)}"><img class="merchantIconImage" src="${Endpoints.RESOLVE_ICONS(hash)}" alt="${letter}" decoding="sync"></span>`;
}

export function creditCardIcon(card: string): Markup {
  const logo = findBankLogo(card);
  if (!logo) return html`<span class="merchantNoIcon" style="${letterColours(card)}">${letterOf(card)}</span>`;
  return html`<span class="merchantIconSpending" data-credit_card_icon="${card}" style="background-image: url('${logo}')"></span>`;
}

export function restEasyIcon(): Markup {
  return productLogo('Rava Devi', 'restEasyPotIcon');
}

export function productLogo(title: string, classes: string): Markup {
  return html`<span class="merchantIconSpending ${classes}"><img class="merchantIconImage lumetoLogo" src="${AssetPaths.IMAGES}lumeto-dark.svg" alt="${title}"></span>`;
}

function letterOf(name: string): string {
  return merchantTile(name).letter;
}

function letterColours(name: string): string {
  const { colour, letterColour } = merchantTile(name);
  return `--letter-colour: ${colour}; --letter-text: ${letterColour}`;
}
