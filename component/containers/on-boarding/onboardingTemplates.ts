import { html, titleCase, type Markup } from '#core/markup';
import type { CardLists } from '#domain/config';

export type CardType = keyof CardLists;
export type ConnectionState = 'idle' | 'pending' | 'connected';

function connectContent(state: ConnectionState, isLimitReached: boolean, cardName: string): Markup {
  // Whoever can't see the row hears which account it is.
  const name = html`<span class="heard">: ${cardName}</span>`;
  if (state === 'connected') return html`<i class="icon-check"></i>Connected${name}`;
  const label = state === 'pending' ? 'Pending Approval' : isLimitReached ? 'Limit Reached' : 'Connect Account';
  return html`<i class="icon-link"></i>${label}${name}`;
}

/** One card of the list, with the way to its bank. */
function card(type: CardType, name: string, index: number): Markup {
  const shownName = titleCase(name);
  return html`
    <div class="OB_cardRow" data-ob_card_id="${index}">
      <p class="OB_cardName"><span class="caption">${titleCase(type)}</span>${shownName}</p>
      <button
        class="OB_connectBankAccount control"
        type="button"
        data-ob_connect_card_id="${index}"
        data-ob_card_name="${shownName}"
        data-tooltip-position="top"
        data-tooltip-eyebrow="Open Banking"
        data-tooltip-title="Connect Bank Account"
        data-tooltip-description="Connect your bank account to Lumeto to automatically sync its transactions."
      >
        ${connectContent('idle', false, shownName)}
      </button>
      <button
        class="OB_cardRowDelete button-icon"
        type="button"
        data-ob_card_id="${index}"
        data-ob_card_type="${type}"
        data-ob_card_name="${shownName}"
        aria-label="Remove ${shownName}"
      >
        <i class="icon-clear"></i>
      </button>
    </div>
  `;
}

export const onboardingTemplates = { card, connectContent };
