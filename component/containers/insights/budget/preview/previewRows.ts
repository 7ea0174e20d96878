import { formatMoney } from '#core/amounts';
import { nextFrame } from '#core/motion/motion';
import { countFigures, type CountTo } from '../figures/countFigures';
import { previewBudgetSelectorRows, trackWidths, type PreviewSelectorItem } from '../templates/previewTemplates';
import type { BudgetMotion } from '../motion';
import { rewriteList } from '../rewriteList';

/** How long a wish to count from nothing waits for its figures. */
const WISH_MS = 650;
const tones = ['is-idle', 'is-track', 'is-watch', 'is-over'];

const rowsHost = (): HTMLElement | null => document.getElementById('previewBudgetSelectorRows');
const rowsOf = (host: ParentNode): HTMLElement[] => [...host.querySelectorAll<HTMLElement>('.previewBudgetSelector')];
const barsOf = (host: ParentNode): HTMLElement[] => [
  ...host.querySelectorAll<HTMLElement>('.previewBudgetTrackFill, .previewBudgetTrackOverflow'),
];

export function setTone(element: Element | null, tone: string): void {
  if (element?.classList.contains(`is-${tone}`)) return;
  element?.classList.remove(...tones);
  element?.classList.add(`is-${tone}`);
}

/** The preview's list of budgets. Rows that stay are changed in place: one may have the focus, or its menu open. */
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
    const rows = rowsOf(host);
    const countTo = countFigures(host, motion.isStatic);
    const isSameList =
      rows.length === items.length && rows.every((row, index) => row.dataset.preview_budget_key === items[index].selectionKey);
    if (isSameList) items.forEach((item, index) => updateRow(rows[index], item, motion));
    else rewriteList(host, previewBudgetSelectorRows(items, { staticVisuals: motion.isStatic }), motion.entryName);
    this.#countBalances(host, countTo);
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
    host.getBoundingClientRect();
    await nextFrame();
    await nextFrame();
    for (const bar of bars) {
      bar.style.transition = '';
      // A later growth has the bars in hand.
      if (growth === this.#growth) bar.classList.add('is-ready');
    }
  }

  #countBalances(host: HTMLElement, countTo: CountTo): void {
    const options = performance.now() < this.#countsFromZeroUntil ? { from: 0 } : undefined;
    for (const balance of host.querySelectorAll<HTMLElement>('.previewRightBalanceValue'))
      countTo(balance, formatMoney(Number(balance.dataset.preview_right_balance_value)), options);
  }
}

function updateRow(row: HTMLElement, item: PreviewSelectorItem, { isStatic = false }: BudgetMotion): void {
  const { statusTone, statusLabel, usagePercent, balanceValue, per, isSelected, activePeriod, hasCategories } = item;
  row.classList.toggle('is-selected', isSelected);
  row.classList.toggle('is-static', isStatic);
  row.querySelector('.previewBudgetHeader')!.ariaPressed = String(isSelected);

  row.querySelector<HTMLElement>('.previewBudgetName')!.dataset.per = per;
  const status = row.querySelector('.previewBudgetStatus')!;
  if (status.textContent !== statusLabel) status.textContent = statusLabel;
  const [fill, overflow] = barsOf(row);
  for (const part of [status, fill]) setTone(part, statusTone);
  const widths = trackWidths(usagePercent);
  fill.style.setProperty('--preview-budget-width', `${widths.fill}%`);
  overflow.style.setProperty('--preview-budget-overflow-width', `${widths.overflow}%`);
  overflow.classList.toggle('is-visible', widths.overflow > 0);
  row.querySelector<HTMLElement>('.previewRightBalanceValue')!.dataset.preview_right_balance_value = String(balanceValue);

  for (const option of row.querySelectorAll<HTMLElement>('.previewBudgetPeriodOption')) {
    const isActive = option.dataset.budget_period_value === activePeriod;
    option.classList.toggle('is-active', isActive);
    option.ariaChecked = String(isActive);
  }
  row.querySelector<HTMLButtonElement>('.budgetViewTransactions')!.disabled = !hasCategories;
}
