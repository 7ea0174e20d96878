import { UiElement } from '#core/elements/element';
import { capitalise } from '#core/markup';
import { FinancialState } from '#core/state/financialState';
import type { LoanRecord } from '#domain/loans';
import { isRefinanceBegun } from './forms/refinanceForm';
import type { LoanSelection } from './loanStore';

export const selectorIds = ['selectLoanPreview', 'selectLoanExpanded'] as const;
const NARROWEST = 142;
/** Padding and a gap before the arrow. */
const ROOM_AROUND_LABEL = 34;
const REFINANCE = 'refinanceLoanOption';

export function getLoanOptionLabel({ id, name, startDate }: LoanRecord): string {
  const title = capitalise(name.trim().toLowerCase()) || 'Loan';
  return [title, /\d{4}/.exec(startDate)?.[0], `#${id}`].filter(Boolean).join(' · ');
}

/** Offers the loans wherever one is chosen. */
export function populateSelectionElements(selected: LoanSelection): void {
  const { LIST } = FinancialState.LOANS;
  const loans = LIST.map((loan) => ({ text: getLoanOptionLabel(loan), value: loan.id, selected: loan.id === selected }));
  const all = { text: 'Active Portfolio', value: 'portfolio', selected: selected === null };
  for (const id of selectorIds) {
    offer(id, LIST.length > 1 ? [all, ...loans] : loans);
    document.getElementById(id)!.hidden = LIST.length < 2;
  }
  syncLoanSelectorWidths([all, ...loans].map(({ text }) => text));
  const open = LIST.filter(({ isArchived, status }) => !isArchived && (status === 'active' || status === 'overdue'));
  const chosen = Number(UiElement.getValue(REFINANCE));
  // What was begun for a loan that is gone is not for another one.
  const isOnlyOne = open.length === 1 && !isRefinanceBegun();
  offer(
    REFINANCE,
    open.map((loan) => ({ text: getLoanOptionLabel(loan), value: loan.id, selected: loan.id === chosen || isOnlyOne })),
  );
}

/** As wide as the longest choice, so that nothing moves when another one is made. */
function syncLoanSelectorWidths(labels: readonly string[]): void {
  const context = document.createElement('canvas').getContext('2d');
  if (!context) return;
  for (const id of selectorIds) {
    const select = document.getElementById(id)!;
    // The browser leaves the whole `font` empty when a part of it can't be written there.
    const { fontWeight, fontSize, fontFamily } = getComputedStyle(select);
    context.font = `${fontWeight} ${fontSize} ${fontFamily}`;
    const widest = Math.max(...labels.map((label) => context.measureText(label).width));
    select.style.width = `${Math.max(NARROWEST, Math.ceil(widest + ROOM_AROUND_LABEL + parseFloat(fontSize) * 1.6))}px`;
  }
}

function offer(id: string, options: { text: string; value: string | number; selected: boolean }[]): void {
  const select = document.getElementById(id)!;
  const element = new UiElement(select);
  const shape = JSON.stringify(options.map(({ text, value }) => [text, value]));
  if (select.dataset.offered !== shape) {
    select.dataset.offered = shape;
    select.replaceChildren();
    element.addOptions(options);
  }
  // Somebody may have chosen what then couldn't be read.
  element.value(options.find(({ selected }) => selected)?.value ?? '');
}
