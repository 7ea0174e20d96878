import { html, type Markup } from '#core/markup';
import { UserState } from '#core/state/userState';
import { money, nothing } from './rowData';

/** What the manual-entry panel shows in the ledger's look. */

export function creditOutstandingCard(card: string, amount: number, isSelected = false): Markup {
  return html`<button type="button" class="creditOutstandingCard${isSelected ? ' isSelected' : ''}" data-credit_outstanding_card="${card}" aria-pressed="${isSelected}"><span class="creditOutstandingCardLabel">${card}</span><span class="creditOutstandingCardValue">${money(amount)}</span></button>`;
}

export function creditOutstandingEmpty(): Markup {
  const hasCards = UserState.CARDS.CREDIT.length > 0;
  return html`<div class="creditOutstandingEmpty">${hasCards ? 'No credit card balances to repay.' : 'Add a credit card in Settings to track outstanding balances here.'}</div>`;
}

/** Of the timeline of instalments: the way between two, or one with its dates. */
export function dpa(kind: string, amount?: string | number, start?: string, end?: string): Markup {
  if (kind === 'distance') return html`<div class="distance"></div>`;
  if (kind !== 'node') return nothing;
  const dates = [start, end].filter(Boolean).map((date) => html`<div class="dpaDateContainer"><span class="dpaDate">${date}</span></div>`);
  return html`<div class="node">${dates}<span class="nodeRepayment">${UserState.CURRENCY}${amount}</span></div>`;
}
