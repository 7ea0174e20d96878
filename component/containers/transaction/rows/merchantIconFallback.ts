/** Shows a merchant's letter until its icon has been loaded, and for good when that fails. */
export class MerchantIconFallback {
  /** What happens to images doesn't bubble, so the lists listen on the way down. */
  attachListeners(): void {
    for (const id of ['transactionContent', 'bankSyncReviewList', 'recentChangesList']) {
      const list = document.getElementById(id);
      list?.addEventListener('error', (event) => this.handleIconError(event), { capture: true });
      list?.addEventListener('load', ({ target }) => (target as Element).parentElement?.classList.add('hasPicture'), { capture: true });
    }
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
