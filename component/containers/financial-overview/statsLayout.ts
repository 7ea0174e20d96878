const watched = new Set<HTMLElement>();

function arrange(): void {
  const overview = document.getElementById('financialOverview');
  if (!overview) return;
  delete overview.dataset.layout;
  if ([...watched].some(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth)) overview.dataset.layout = 'rows';
}

const sizes = new ResizeObserver(arrange);

/** Lists the small figures of all panels below each other as soon as those of one don't fit side by side. */
export function watchStats(panel: HTMLElement): void {
  const stats = panel.querySelector<HTMLElement>('.overviewStats');
  if (!stats) return;
  watched.add(stats);
  // The amounts are as wide as their texts in either layout.
  for (const element of [stats, ...stats.querySelectorAll('dd')]) sizes.observe(element);
}
