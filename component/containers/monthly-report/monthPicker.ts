import { UiElement } from '#core/elements/element';
import { write } from '#core/elements/write';
import { html, type Markup } from '#core/markup';
import type { MonthlyReportMonth } from '#domain/monthlyReport';

export interface MonthList {
  months: readonly MonthlyReportMonth[];
  isLoading: boolean;
  hasFailed: boolean;
  shown: Pick<MonthlyReportMonth, 'year' | 'month'> | null;
}

const fadeMs = 100;
const [widest, narrowest, edge] = [330, 220, 16];

export function isSameMonth(one: MonthList['shown'], other: MonthList['shown']): boolean {
  return one !== null && one.year === other?.year && one.month === other.month;
}

/** Months count from 1 here and from 0 in a date, so the one before has the same number. */
export function isLastMonth(latest: MonthlyReportMonth | undefined): boolean {
  const today = new Date();
  return latest !== undefined && latest.year * 12 + latest.month === today.getFullYear() * 12 + today.getMonth();
}

/** The months that have reports, under the button that names the one on show. */
export class MonthPicker {
  #isOpen = false;

  constructor(private readonly choose: (month: MonthlyReportMonth) => void) {}

  get isOpen(): boolean {
    return this.#isOpen;
  }

  get #toggle(): HTMLButtonElement {
    return document.getElementById('monthlyReportPickerToggle') as HTMLButtonElement;
  }

  get #list(): HTMLElement {
    return document.getElementById('monthlyReportDropdown')!;
  }

  attach(getMonths: () => readonly MonthlyReportMonth[]): void {
    UiElement.onEvent('monthlyReportPickerToggle', 'click', 'monthlyReports', () => this.open(!this.#isOpen));
    UiElement.onEvent('monthlyReportDropdown', 'click', 'monthlyReports', ({ target }) => {
      const row = (target as Element).closest<HTMLElement>('[data-monthly-report-row]');
      const month = getMonths().find(({ year, month: number }) => `${year}-${number}` === `${row?.dataset.year}-${row?.dataset.month}`);
      if (!month) return;
      this.open(false);
      this.choose(month);
    });
    UiElement.onEvent('monthlyReportDropdown', 'keydown', 'monthlyReports', (event) => this.#walk(event as unknown as KeyboardEvent));
    document.addEventListener('pointerdown', ({ target }) => {
      if (!document.getElementById('monthlyReportPicker')?.contains(target as Node)) this.open(false);
    });
  }

  open(isOpen: boolean): void {
    if (isOpen === this.#isOpen || (isOpen && this.#toggle.disabled)) return;
    this.#isOpen = isOpen;
    document.getElementById('monthlyReportPicker')!.dataset.open = String(isOpen);
    this.#toggle.ariaExpanded = String(isOpen);
    const hadFocus = this.#list.contains(document.activeElement);
    this.#list.hidden = !isOpen;
    if (!isOpen) return hadFocus ? this.#toggle.focus() : undefined;
    this.#place();
    new UiElement(this.#list).animate({ opacity: [0, 1] }, fadeMs);
    const rows = this.#rows();
    (rows.find((row) => row.ariaSelected === 'true') ?? rows[0])?.focus();
  }

  render({ months, isLoading, hasFailed, shown }: MonthList): void {
    const isUsable = !isLoading && !hasFailed && months.length > 0;
    const current = months.find((month) => isSameMonth(month, shown));
    this.#toggle.disabled = !isUsable;
    this.#toggle.dataset.tooltipDescription =
      months.length > 0 ? 'Choose another completed monthly report.' : 'No completed monthly reports are available yet.';
    this.#toggle.querySelector('[data-monthly-report-picker-label]')!.textContent = current
      ? `${current.label} ${current.year}`
      : 'Reports';
    if (!isUsable) this.open(false);
    const message = isLoading
      ? 'Loading monthly reports'
      : hasFailed
        ? 'Unable to load monthly reports.'
        : 'No completed monthly reports yet.';
    write(
      this.#list,
      isUsable ? html`${months.map((month, index) => monthRow(month, months[index - 1], shown))}` : html`<p class="muted">${message}</p>`,
    );
  }

  #rows(): HTMLElement[] {
    return [...this.#list.querySelectorAll<HTMLElement>('[data-monthly-report-row]')];
  }

  #walk(event: KeyboardEvent): void {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    const rows = this.#rows();
    rows.at((rows.indexOf(document.activeElement as HTMLElement) + step) % rows.length)?.focus();
  }

  /** Centred under the button, and within the window. */
  #place(): void {
    const { left, width: buttonWidth } = this.#toggle.getBoundingClientRect();
    const width = Math.max(narrowest, Math.min(widest, window.innerWidth - 2 * edge));
    const centred = left + (buttonWidth - width) / 2;
    const within = Math.max(edge, Math.min(centred, window.innerWidth - edge - width));
    Object.assign(this.#list.style, { left: `${Math.round(within - left)}px`, width: `${Math.round(width)}px` });
  }
}

function monthRow(month: MonthlyReportMonth, newer: MonthlyReportMonth | undefined, shown: MonthList['shown']): Markup {
  const year = month.year === newer?.year ? '' : html`<p class="caption" role="presentation">${month.year}</p>`;
  return html`${year}<button class="menu-item" type="button" role="option" data-monthly-report-row="true" data-year="${month.year}" data-month="${month.month}" aria-selected="${isSameMonth(month, shown)}"><span>${month.label}</span><span class="muted">${month.generatedAt ? 'Open' : 'Build'}</span></button>`;
}
