import { formatMoney } from '#core/amounts';
import { write } from '#core/elements/write';
import { nextFrame } from '#core/motion/motion';
import { countFigures, type CountTo } from '../figures/countFigures';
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
    host.querySelectorAll('.previewBudgetActionMenu').forEach((menu, index) => write(menu, previewBudgetMenuContent(items[index])));
    returnFocus();
    this.#countBalances(host, items, countTo);
    this.#countsFromZeroUntil = 0;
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

  #countBalances(host: HTMLElement, items: readonly PreviewSelectorItem[], countTo: CountTo): void {
    const options = performance.now() < this.#countsFromZeroUntil ? { from: 0 } : undefined;
    for (const [index, balance] of host.querySelectorAll<HTMLElement>('.previewRightBalanceValue').entries()) {
      const { balanceValue } = items[index];
      balance.dataset.preview_right_balance_value = String(balanceValue);
      countTo(balance, formatMoney(balanceValue), options);
    }
  }
}
