import { isBelowZero } from '#core/amounts';
import { write } from '#core/elements/write';
import type { LedgerFilterState } from '#core/ledger/toolbarFilters';
import { NumberTween } from '#core/motion/numberTween';
import { UserState } from '#core/state/userState';
import type { LedgerEntry } from '#domain/ledger/entry';
import { buildFilterSummary, type FilterSummary } from './filterSummary';

const CHIPS = 3;

const idOf = (name: string): string => `transactionSummary${name}`;
const byId = (name: string): HTMLElement | null => document.getElementById(idOf(name));

/** The lines above the ledger list. Its figure counts from one view to the next. */
export class SummaryPanel {
  /** Held back until the workspace shows, so that it can be seen counting up. */
  #isReady: boolean;
  #countsFromZero = false;
  #amount: number | null = null;

  constructor({ deferHeadlineReveal }: { deferHeadlineReveal: boolean }) {
    this.#isReady = !deferHeadlineReveal;
  }

  renderFilterSummary(entries: readonly LedgerEntry[], state: LedgerFilterState): void {
    if (byId('Shell')) this.#apply(buildFilterSummary(entries, state));
  }

  requestTransactionSummaryHeadlineReveal(): void {
    this.#isReady = true;
    this.#countsFromZero = true;
    if (this.#amount !== null) this.#renderHeadlineValue(this.#amount);
  }

  #apply(summary: FilterSummary): void {
    const [shell, headline] = [byId('Shell'), byId('Headline')];
    if (!shell || !headline) return;
    shell.className = `summaryShell${summary.isEmpty ? ' isEmpty' : ''}`;
    headline.className = `summaryHeadline summaryHeadline${summary.headlineTone}`;
    write(idOf('Eyebrow'), summary.eyebrow);
    write(idOf('Meta'), summary.resultLabel);
    write(idOf('Title'), summary.scopeLabel);
    write(idOf('HeadlineLabel'), summary.headlineLabel);
    write(idOf('HeadlineHint'), summary.headlineDetail);
    this.#renderHeadlineValue(summary.headlineAmount);
    this.#applyChips(summary.activeFilters);
  }

  #applyChips(filters: readonly string[]): void {
    const show = (name: string, text: string | undefined): void => {
      const chip = byId(name);
      if (chip) chip.style.display = text ? 'block' : 'none';
      if (text) write(idOf(name), text);
    };
    for (let chip = 0; chip < CHIPS; chip++) show(`Chip${chip + 1}`, filters[chip]);
    show('ChipFallback', filters.length === 0 ? 'Live view' : undefined);
  }

  #renderHeadlineValue(amount: number): void {
    this.#amount = amount;
    const target = this.#isReady ? amount : 0;
    const options = { decimals: 2, duration: 650, grouped: true };
    // Apart from the digits: a currency may have several letters, and all of them stand back.
    write(idOf('Currency'), `${isBelowZero(amount) ? '-' : ''}${UserState.CURRENCY}`);
    NumberTween.to(byId('Amount'), Math.abs(target), this.#countsFromZero ? { ...options, from: 0 } : options);
    if (this.#isReady) this.#countsFromZero = false;
  }
}
