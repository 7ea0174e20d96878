import { UiElement } from '#core/elements/element';
import type { SelectOption } from '#core/elements/inputTools';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { toPence } from '#domain/money';

const NO_FUND = 'none';

/** Why a fund can't be chosen. */
const unavailable: Record<string, string> = {
  'aria-disabled': 'true',
  'data-tooltip-title': 'Sinking Fund Unavailable',
  'data-tooltip-eyebrow': 'Credit Cards',
  'data-tooltip-description':
    'Sinking funds only reduce debit-card spending. Credit-card activity is tracked through credit balances, so this field is disabled.',
  'data-tooltip-position': 'top',
};

export function isCreditCard(name: unknown): boolean {
  const keyOf = (card: unknown) =>
    String(card ?? '')
      .trim()
      .toLowerCase();
  return keyOf(name) !== '' && UserState.CARDS.CREDIT.some((card) => keyOf(card) === keyOf(name));
}

/** Then its list may stay as it is, open or not. */
export function offersAlready(select: HTMLElement, options: readonly SelectOption[]): boolean {
  const offered = Array.from(select.querySelectorAll('option'), ({ textContent }) => textContent);
  return offered.join('\n') === options.map(({ text }) => text).join('\n');
}

/** The sinking fund that pays a spending. */
export const FundChoice = {
  get chosen(): string | null {
    const fund = UiElement.getValue('sinkingFundSelect');
    return fund && fund !== NO_FUND ? fund : null;
  },

  reset(): void {
    UiElement.getId('sinkingFundSelect').value(NO_FUND);
  },

  /** Offers the funds there are now. */
  update(): void {
    const select = document.getElementById('sinkingFundSelect');
    if (!select) return;
    const wanted = select.childElementCount > 0 ? UiElement.getValue('sinkingFundSelect')! : NO_FUND;
    const names = Object.keys(FinancialState.SINKING_FUND.GOALS)
      .filter((name) => name.trim() !== '')
      .sort((a, b) => a.localeCompare(b));
    const options = [{ text: 'No Sinking Fund', value: NO_FUND }, ...names.map((text) => ({ text }))];
    if (!offersAlready(select, options)) {
      select.replaceChildren();
      // The main account doesn't pay because another device has renamed or deleted the fund: the user chooses again.
      const isOffered = wanted === NO_FUND || names.includes(wanted);
      new UiElement(select).addOptions(options).value(isOffered ? wanted : '');
    }
    FundChoice.followCard();
  },

  /** Only money that leaves an account at once can come out of a fund. */
  followCard(card: unknown = UiElement.getValue('cardType')): void {
    const field = document.getElementById('sinkingFundField');
    if (!field) return;
    const isDisabled = isCreditCard(card);
    if (isDisabled) FundChoice.reset();
    field.classList.toggle('manualFieldDisabled', isDisabled);
    field.querySelector('custom-select')?.toggleAttribute('disabled', isDisabled);
    for (const [name, value] of Object.entries(unavailable)) {
      if (isDisabled) field.setAttribute(name, value);
      else field.removeAttribute(name);
    }
  },

  covers(fund: string, amount: number): boolean {
    const { DEPOSITS } = FinancialState.SINKING_FUND;
    return Object.hasOwn(DEPOSITS, fund) && toPence(amount) <= toPence(Number(DEPOSITS[fund]) || 0);
  },
};
