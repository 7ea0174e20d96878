/** Turns a merchant icon that can't be loaded into its letter. */
export class MerchantIconFallback {
  /** Errors of images don't bubble, so the lists listen on the way down. */
  attachListeners(): void {
    for (const id of ['transactionContent', 'bankSyncReviewList', 'recentChangesList'])
      document.getElementById(id)?.addEventListener('error', (event) => this.handleIconError(event), { capture: true });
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
