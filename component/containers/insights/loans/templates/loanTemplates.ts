import { formatMoney } from '#core/amounts';
import { formatYearsMonths } from '#core/dates';
import { html, titleCase, type Markup } from '#core/markup';
import type { LoanRecord, OverpaymentMode } from '#domain/loans';
import { ledgerIndex, loanInterestBreakdown, loanRateSummary, loanRefinanceBreakdown } from './rateTemplates';

export function loanStatusLabel({ status, completedDate }: Pick<LoanRecord, 'status' | 'completedDate'>): string {
  const labels = {
    active: 'Active',
    archived: `Finished · ${completedDate || 'Archived'}`,
    overdue: 'Overdue · Balance remaining',
    upcoming: 'Upcoming',
  };
  return labels[status] ?? labels.active;
}

export function overpaymentModeLabel(mode: OverpaymentMode): string {
  return mode === 'REDUCE_MONTHLY_PAYMENT' ? 'Overpayments reduce monthly payment' : 'Overpayments reduce loan term';
}

function menu({ id, name }: LoanRecord, title: string, isReadOnly: boolean): Markup {
  return html`<button class="loanMenuToggle button-icon" type="button" data-loan_id="${id}" aria-haspopup="menu" aria-expanded="false" aria-label="Open ${title} menu"><i class="icon-ellipsis"></i></button>
    <div class="loanActionMenu menu" data-loan_menu="${id}" role="menu" aria-label="${title} actions" popover="manual">
      <button class="loanMenuItem menu-item viewLoanPayments" type="button" role="menuitem" data-loan_id="${id}" data-loan_name="${name}">View Payments</button>
      <button class="loanMenuItem menu-item viewLoanRateStructure" type="button" role="menuitem" data-loan_id="${id}" aria-controls="loanRateStructure-${id}" aria-expanded="false">Rate Structure</button>
      <button class="loanMenuItem menu-item editLoan${isReadOnly ? ' is-disabled' : ''}" type="button" role="menuitem" data-loan_id="${id}"${isReadOnly ? html` disabled` : ''}>Edit Loan</button>
      <button class="loanMenuItem loanMenuItem--danger menu-item deleteLoan" type="button" role="menuitem" data-loan_id="${id}">Delete Loan</button>
    </div>`;
}

function rates({ id, periods, phases, duration }: LoanRecord, isReadOnly: boolean): Markup {
  const history = html`<section class="loanDetailsCard" aria-label="Refinance History">
      <h4 class="caption">Refinance History</h4>${loanRefinanceBreakdown(id, phases, isReadOnly)}
    </section>`;
  const heading = phases.length > 0 ? 'Original Rate Structure' : 'Full Rate Structure';
  return html`<div id="loanRateStructure-${id}" class="loanDropdownDetails" data-loan_dropdown="${id}" hidden>
      <section class="loanDetailsCard" aria-label="${heading}">
        <h4 class="caption">${heading}</h4>${loanInterestBreakdown(id, periods, duration, isReadOnly)}
      </section>${phases.length > 0 ? history : ''}
    </div>`;
}

const figure = (label: string, value: string): Markup => html`<div><dt class="caption">${label}</dt><dd>${value}</dd></div>`;

/** A loan in the list, with its menu and its rates; `place` counts from 1. */
export function loanRow(place: number, loan: LoanRecord): Markup {
  const { name, amount, duration, startDate, periods, phases, status, overpaymentMode } = loan;
  const isReadOnly = status === 'archived';
  const title = titleCase(name);
  const refinances = `${phases.length} refinance ${phases.length === 1 ? 'phase' : 'phases'}`;
  return html`<article class="loanClusterRow loanClusterRow--loan${isReadOnly ? ' is-archived' : ''}">
    <span class="loanNumber">${ledgerIndex(place)}</span>
    <header class="loanIdentity">
      <h3 class="truncate">${title}</h3>
      <span class="caption">${loanRateSummary(periods)}</span>
      ${phases.length > 0 ? html`<span class="caption">${refinances}</span>` : ''}
      <span class="caption">${overpaymentModeLabel(overpaymentMode)}</span>
      ${status === 'active' ? '' : html`<span class="loanStatusBadge badge" data-status="${status}">${loanStatusLabel(loan)}</span>`}
    </header>
    <div class="loanActions">${menu(loan, title, isReadOnly)}</div>
    <dl class="loanFigures">
      ${figure('Principal', formatMoney(amount))}${figure('Term', formatYearsMonths(duration / 12, true))}${figure('Start', startDate)}
    </dl>
    ${rates(loan, isReadOnly)}
  </article>`;
}

export function clusterEmpty(title: string, text: string): Markup {
  return html`<div class="loanClusterRow loanClusterRow--empty"><strong>${title}</strong><span class="caption">${text}</span></div>`;
}
