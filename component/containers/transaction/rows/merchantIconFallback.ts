const MOST_KEPT = 100;
const kept = new Map<string, HTMLImageElement>();

/** The browser forgets a picture that no element shows: coming back to a month would read and decode all of them again. */
function keep({ src }: HTMLImageElement): void {
  const picture = kept.get(src) ?? Object.assign(new Image(), { src });
  kept.delete(src);
  kept.set(src, picture);
  if (kept.size > MOST_KEPT) kept.delete(kept.keys().next().value!);
}

/** Shows a merchant's letter until its icon has been loaded, and for good when that fails. */
export class MerchantIconFallback {
  /** What happens to images doesn't bubble, so the lists listen on the way down. */
  attachListeners(): void {
    for (const id of ['transactionContent', 'bankSyncReviewList', 'recentChangesList']) {
      const list = document.getElementById(id);
      list?.addEventListener('error', (event) => this.handleIconError(event), { capture: true });
      list?.addEventListener('load', (event) => this.#takePicture(event), { capture: true });
    }
  }

  #takePicture({ target }: Event): void {
    (target as Element).parentElement?.classList.add('hasPicture');
    if (target instanceof HTMLImageElement) keep(target);
  }

  handleIconError({ target }: Event): void {
    if (!(target instanceof HTMLImageElement) || !target.classList.contains('merchantIconImage')) return;
    const icon = target.closest<HTMLElement>('.merchantIconSpending');
    if (!icon) return;
    const letter = Array.from(icon.dataset.merchant_icon_fallback || target.alt)[0] ?? '';
    icon.classList.replace('merchantIconSpending', 'merchantNoIcon');
    icon.textContent = letter.toUpperCase();
  }
}
