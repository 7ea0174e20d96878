import { productLogo } from '#containers/transaction/rows/icons';
import { UiElement } from '#core/elements/element';
import { normaliseName } from '#core/markup';
import type { MerchantSuggestion } from '#core/merchants/merchantResolver';

const iconId = 'merchantInputIcon';
const swapMs = 90;
const defaultKey = 'default';

type Draw = (icon: HTMLElement) => void;
export type ChosenIcon = Pick<MerchantSuggestion, 'name' | 'region' | 'hash'>;

let chosen: ChosenIcon | null = null;
let swap = 0;

/** The icon in the merchant's field: that of the chosen suggestion, for as long as its name stands there. */
export const MerchantIconPreview = {
  choose({ name, region, hash }: ChosenIcon, draw: Draw): void {
    chosen = { name: normaliseName(name), region, hash };
    show(draw, `merchant:${chosen.name}:${hash}`, true);
  },

  followTyping(text: string): void {
    if (chosen && normaliseName(text) !== chosen.name) MerchantIconPreview.reset();
  },

  reset({ animate = true } = {}): void {
    chosen = null;
    show(drawDefault, defaultKey, animate);
  },

  get chosen(): ChosenIcon | null {
    return chosen;
  },

  /** The icon that was chosen for this merchant, or nothing. */
  hashFor(name: string, region: string): string {
    if (normaliseName(name) !== chosen?.name) return '';
    return !region || !chosen.region || region === chosen.region ? chosen.hash : '';
  },
};

function drawDefault(icon: HTMLElement): void {
  new UiElement(icon).html(productLogo('', ''));
}

/** The old icon fades before the new one takes its place; only the last one asked for is drawn. */
function show(draw: Draw, key: string, animate: boolean): void {
  const icon = document.getElementById(iconId);
  if (!icon) return;
  const finish = () => icon.classList.remove('merchantInputIconChanging');
  window.clearTimeout(swap);
  if (icon.dataset.manualMerchantIconKey === key) return finish();
  const change = () => {
    draw(icon);
    icon.dataset.manualMerchantIconKey = key;
  };
  if (!animate) {
    change();
    return finish();
  }
  icon.classList.add('merchantInputIconChanging');
  swap = window.setTimeout(() => {
    change();
    requestAnimationFrame(finish);
  }, swapMs);
}
