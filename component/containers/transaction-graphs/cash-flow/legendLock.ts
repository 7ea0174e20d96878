/** While a card decides what is shown, the legend only tells it. */
export function lockLegend(containerId: string, isLocked: (index: number) => boolean): void {
  for (const button of document.querySelectorAll<HTMLElement>(`#${containerId} .customLegendItems`)) {
    const locked = isLocked(Number(button.dataset.index));
    button.classList.toggle('customLegendItemsDisabled', locked);
    if (locked) button.ariaDisabled = 'true';
    else button.removeAttribute('aria-disabled');
  }
}
