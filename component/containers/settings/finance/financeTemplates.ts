import { html, type Markup } from '#core/markup';

export type CardType = 'DEBIT' | 'CREDIT';

const required = 'This debit card cannot be removed because at least one debit card is required.';

interface CardOptions {
  /** Why it can't be removed. */
  disabledReason?: string;
}

/** A button that can't act still takes clicks, and answers with the reason. */
export function financeCard(position: number, name: string, type: CardType, { disabledReason = '' }: CardOptions = {}): Markup {
  const label = disabledReason ? required : 'Remove card';
  return html`<div class="userCategory financeCard${disabledReason && ' is-disabled'}" data-name="${name}">
    <span class="userCatIndex">${String(position).padStart(2, '0')}</span>
    <span class="userCatType truncate" title="${name}">${name}</span>
    <button class="deleteFinanceCard button-icon" type="button" data-name="${name}" data-type="${type}" data-disabled-reason="${disabledReason}"
      aria-disabled="${disabledReason !== ''}" aria-label="${label}" aria-description="${name}" title="${label}"><i class="icon-bin"></i></button>
  </div>`;
}
