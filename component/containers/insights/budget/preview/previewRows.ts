import { formatMoney } from '#core/amounts';
import { write } from '#core/elements/write';
import { nextFrame } from '#core/motion/motion';
import { countFigures } from '../figures/countFigures';
import { fillTrack } from '../figures/fillTrack';
import { previewBudgetSelectorRows, type PreviewSelectorItem } from '../templates/previewTemplates';
import { previewBudgetMenuContent } from '../templates/periodTemplates';
import { keepPlace } from '../keepPlace';
import type { BudgetMotion } from '../motion';

/** How long a wish to count from nothing waits for its figures. */
const WISH_MS = 650;

const rowsHost = (): HTMLElement | null => document.getElementById('previewBudgetSelectorRows');
const barsOf = (host: ParentNode): HTMLElement[] => [
  ...host.querySelectorAll<HTMLElement>('.previewBudgetTrackFill, .previewBudgetTrackOverflow'),
];

/** The preview's list of budgets. */
export class PreviewRows {
  #countsFromZeroUntil = 0;
  #growth = 0;

  /** The balances of the next drawing count up from nothing, unless it is long in coming. */
  countFromZero(): void {
    this.#countsFromZeroUntil = performance.now() + WISH_MS;
  }

  show(items: readonly PreviewSelectorItem[], motion: BudgetMotion): void {
    const host = rowsHost();
    if (!host) return;
    const countTo = countFigures(host, motion.isStatic);
    const returnFocus = keepPlace(host, '.previewBudgetMenuToggle');
    write(host, previewBudgetSelectorRows(items, motion.isStatic));
    const options = performance.now() < this.#countsFromZeroUntil ? { from: 0 } : undefined;
    this.#countsFromZeroUntil = 0;
    for (const [index, row] of host.querySelectorAll<HTMLElement>('.previewBudgetSelector').entries()) {
      write(row.querySelector('.previewBudgetActionMenu'), previewBudgetMenuContent(items[index]));
      showStanding(row, items[index]);
      countTo(row.querySelector('.previewRightBalanceValue')!, formatMoney(items[index].balanceValue), options);
    }
    returnFocus();
    if (motion.indicators) void this.growBars();
  }

  /** All bars start again from nothing. */
  async growBars(): Promise<void> {
    const host = rowsHost();
    if (!host) return;
    const growth = ++this.#growth;
    const bars = barsOf(host);
    for (const bar of bars) {
      bar.style.transition = 'none';
      bar.classList.remove('is-ready');
    }
    await nextFrame();
    await nextFrame();
    for (const bar of bars) {
      bar.style.transition = '';
      // A later growth has the bars in hand.
      if (growth === this.#growth) bar.classList.add('is-ready');
    }
  }
}

/** Changes with every month, while the rows stay as they are. */
function showStanding(row: HTMLElement, { statusTone, statusLabel, usagePercent }: PreviewSelectorItem): void {
  row.dataset.tone = statusTone;
  fillTrack(row, usagePercent);
  row.querySelector('.previewBudgetTrackOverflow')!.classList.toggle('is-visible', usagePercent > 100);
  write(row.querySelector('.previewBudgetStatus'), statusLabel);
}
