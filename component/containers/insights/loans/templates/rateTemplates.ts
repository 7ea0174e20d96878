import { formatYearsMonths } from '#core/dates';
import { html, type Markup } from '#core/markup';
import type { InterestPeriod, RefinancePhase } from '#domain/loans';

export const ledgerIndex = (place: number): string => String(place).padStart(2, '0');

/** "5%", "5.50%". */
export const percentage = (rate: number): string => `${(rate * 100).toFixed(2).replace(/\.00$/, '')}%`;

export function loanRateSummary(periods: readonly InterestPeriod[]): string {
  if (periods.length === 0) return '0% profile';
  return periods.length === 1 ? `Fixed at ${percentage(periods[0].rate)}` : `Adjustable - ${periods.length} stages`;
}

interface RateLine {
  name: string;
  value: string;
  duration: string;
  coverage: string;
  action: Markup | string;
}

function rateLine({ name, value, duration, coverage, action }: RateLine): Markup {
  return html`<div class="loanRateLine">
      <span>${name}</span><b>${value}</b><span class="caption">${coverage}</span><span class="caption">${duration}</span>${action}
    </div>`;
}

/** The stages of the original agreement, with the months that each one covers. */
export function loanInterestBreakdown(id: number, periods: readonly InterestPeriod[], term: number, isReadOnly: boolean): Markup {
  if (periods.length === 0) return rateLine({ name: '0%', value: '', duration: '', coverage: 'No staged pricing configured.', action: '' });
  const covered = periods.reduce((sum, { length = 0 }) => sum + length, 0);
  const remainder = Math.max(0, term - covered);
  let cursor = 0;
  return html`${periods.map(({ rate, length }, index) => {
    const months = length || remainder;
    const first = cursor + 1;
    cursor += months;
    const name = periods.length === 1 ? 'Fixed' : `Stage ${ledgerIndex(index + 1)}`;
    const remove = html`<button class="loanIconButton loanIconButton--danger button-icon deleteLoanPeriod" type="button" data-loan_id="${id}" data-period_index="${index}" aria-label="Delete ${name} interest period"><i class="icon-clear"></i></button>`;
    return rateLine({
      name,
      value: percentage(rate),
      duration: months ? formatYearsMonths(months / 12) : 'Open-ended',
      coverage: months ? `Months ${first}-${cursor}` : `From month ${first}`,
      // A loan can't be without any rate.
      action: isReadOnly || periods.length === 1 ? '' : remove,
    });
  })}`;
}

/** Only the newest refinance can go: those before it were agreed on what it replaced. */
export function loanRefinanceBreakdown(id: number, phases: readonly RefinancePhase[], isReadOnly: boolean): Markup {
  return html`${phases.map(({ id: phaseId, duration, startDate, periods }, index) => {
    const number = ledgerIndex(index + 1);
    const remove = html`<button class="loanIconButton loanIconButton--danger button-icon deleteLoanRefinance" type="button" data-loan_id="${id}" data-phase_id="${phaseId}" aria-label="Delete refinance ${number}"><i class="icon-clear"></i></button>`;
    const isNewest = index === phases.length - 1;
    return rateLine({
      name: `Refinance ${number}`,
      value: loanRateSummary(periods),
      duration: duration > 0 ? formatYearsMonths(duration / 12, true) : 'Term unavailable',
      coverage: startDate ? `From ${startDate}` : 'Date unavailable',
      action: isReadOnly ? '' : isNewest ? remove : html`<span class="loanRateNote caption">Delete newer refinances first</span>`,
    });
  })}`;
}

/** One stage in the form of an adjustable loan. */
export function interestPeriod(place: number): Markup {
  const remove = html`<button class="removeInterestPeriod button-icon" type="button" data-interest_period="${place}" aria-label="Remove period ${place}"><i class="icon-clear"></i></button>`;
  return html`<div class="period" role="group" aria-label="Period ${place}">
      <span>Period ${place}</span>
      <input class="input" type="text" placeholder="Rate" aria-label="Interest %" data-interest="interest_${place}" autocomplete="off" />
      <input class="input" type="text" placeholder="Length" aria-label="Months" data-period="month_${place}" autocomplete="off" />
      ${place > 1 ? remove : ''}
    </div>`;
}
