import { UiElement } from '#core/elements/element';
import { markInvalid } from '#core/elements/invalidFields';
import { MoneyField } from '#core/elements/moneyField';
import { write } from '#core/elements/write';
import { html } from '#core/markup';
import type { InterestPeriod } from '#domain/loans';
import { showLoanWarning } from '../changeLoans';
import { interestPeriod } from '../templates/rateTemplates';
import { isValidMonthCount, readNumber } from './fields';

/** What stands in a stage's two fields; a text that is no number stays as it was typed. */
export interface StageDraft {
  rate: string | number;
  length: string | number;
}

const blank: StageDraft = { rate: '', length: '' };
const FIXED = 'newLoanInterestRate';

const rateField = (place: number) => document.querySelector<HTMLInputElement>(`[data-interest="interest_${place}"]`);
const lengthField = (place: number) => document.querySelector<HTMLInputElement>(`[data-period="month_${place}"]`);
const isAdjustable = () => UiElement.getValue('interestType') === 'adjustable';

/** The interest of a new loan: one rate, or stages that follow each other. */
export class InterestStructure {
  #count = 1;

  setup(): void {
    MoneyField.mark(FIXED, { isRate: true });
    this.#render([blank]);
  }

  toggleInterestType(): void {
    const adjustable = isAdjustable();
    for (const id of ['fixedRateContainer', 'fixedLoanFormActions']) document.getElementById(id)!.hidden = adjustable;
    document.getElementById('adjustableInterest')!.hidden = !adjustable;
  }

  addInterestPeriod(): void {
    this.#render([...this.stages, blank]);
    rateField(this.#count)?.focus();
  }

  /** The later stages move up. */
  removeInterestPeriod(place: number): void {
    if (!Number.isInteger(place) || place <= 1 || this.#count === 1) return;
    this.#render(this.stages.filter((_, index) => index !== place - 1));
    rateField(Math.min(place, this.#count))?.focus();
  }

  reset(): void {
    this.#render([blank]);
  }

  get stages(): StageDraft[] {
    const contentOf = (field: HTMLInputElement | null) => MoneyField.read(field).amount ?? field?.value ?? '';
    return this.#read().map(({ place }) => ({ rate: contentOf(rateField(place)), length: contentOf(lengthField(place)) }));
  }

  putBack(stages: readonly StageDraft[]): void {
    this.toggleInterestType();
    this.#render(stages);
  }

  /** Marks whatever is wrong and says it; several fields can be. */
  validate(term: number): boolean {
    if (!isAdjustable()) {
      const { isEmpty, value } = readNumber(FIXED);
      if (isEmpty || value >= 0) return true;
      markInvalid([FIXED]);
      showLoanWarning('Interest Rate Invalid', 'Loan interest rates must be 0 or higher.');
      return false;
    }
    if (!markInvalid(this.#findFaults(term))) return true;
    showLoanWarning(
      'Adjustable Interest Schedule',
      'Adjustable loan periods need valid interest rates and month lengths that cover the loan term without overlapping.',
    );
    return false;
  }

  getInterest(): InterestPeriod[] {
    if (!isAdjustable()) return [{ rate: fractionOf(readNumber(FIXED).value || 0) }];
    return this.#read().flatMap(({ rate, length }) => {
      if (!(rate.value >= 0)) return [];
      const stage = { rate: fractionOf(rate.value) };
      return [isValidMonthCount(length.value) ? { ...stage, length: length.value } : stage];
    });
  }

  #read() {
    return Array.from({ length: this.#count }, (_, index) => ({
      place: index + 1,
      rate: readNumber(rateField(index + 1)),
      length: readNumber(lengthField(index + 1)),
    }));
  }

  #findFaults(term: number): (HTMLElement | null)[] {
    const filled = this.#read().filter(({ rate, length }) => !rate.isEmpty || !length.isEmpty);
    const faults: (HTMLElement | null)[] = [];
    let remaining = isValidMonthCount(term) ? term : 0;
    for (const [index, { place, rate, length }] of filled.entries()) {
      const isLast = index === filled.length - 1;
      const months = length.value;
      if (!(rate.value >= 0)) faults.push(rateField(place));
      if (!isValidMonthCount(months)) {
        // Only the last stage may go on to the end.
        if (!length.isEmpty || !isLast) faults.push(lengthField(place));
      } else if (isValidMonthCount(term)) {
        if (isLast ? months !== remaining : months >= remaining) faults.push(lengthField(place));
        else remaining -= months;
      }
    }
    // Without any rate there is no schedule.
    if (filled.every(({ rate }) => !(rate.value >= 0))) faults.push(rateField(1));
    return faults;
  }

  #render(drafts: readonly StageDraft[]): void {
    this.#count = drafts.length;
    write('interestPeriod', '');
    write('interestPeriod', html`${drafts.map((_, index) => interestPeriod(index + 1))}`);
    for (const [index, { rate, length }] of drafts.entries()) {
      MoneyField.mark(rateField(index + 1), { isRate: true });
      MoneyField.mark(lengthField(index + 1));
      restore(rateField(index + 1), rate);
      restore(lengthField(index + 1), length);
    }
  }
}

function restore(field: HTMLInputElement | null, content: string | number): void {
  if (typeof content === 'number') MoneyField.write(field, content);
  else if (field) field.value = content;
}

/** Percent as a fraction, without the crumbs of a division. */
export const fractionOf = (percent: number): number => Number((percent / 100).toFixed(8));
