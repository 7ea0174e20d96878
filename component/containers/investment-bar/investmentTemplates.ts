import type { BrokerageState } from '#containers/financial-overview/portfolio/brokerageConnections';
import { html, type Markup } from '#core/markup';
import type { HoldingRow } from './holdingRow';

const importing = 'Importing Brokerage History (Est 5 Minutes';

const emptyTexts: Record<BrokerageState, Markup> = {
  loading: html`<span data-brokerage-state="loading">Loading Brokerage Accounts</span>`,
  disconnected: html`<button data-brokerage-state="disconnected" class="link" type="button">Add Brokerage Account</button>`,
  unavailable: html`<span data-brokerage-state="unavailable">Brokerage Accounts Unavailable</span>`,
  importing: html`<span data-brokerage-state="importing" role="img" aria-label="${importing}...)">${importing}<span class="investmentEllipsis">...</span>)</span>`,
};

export const InvestmentTemplates = {
  equities({ key, ticker, session, price, profitLoss, isLoss, position, quantity, ratio }: HoldingRow): Markup {
    const hours = [session.exchangeLabel, session.hoursLabel].filter(Boolean).join(' · ');
    const field = (name: string, value: string, colour = '') =>
      html`<span data-investment-field="${name}"><span style="${colour && `color: ${colour}`}">${value}</span></span>`;
    return html`<div
      class="investmentHolding"
      data-investment-key="${key}"
      data-tooltip-eyebrow="Trading"
      data-tooltip-title="${session.label}"
      data-tooltip-description="${session.description || hours}"
      data-tooltip-position="top"
      data-tooltip-ignore-toggle="true"
      ><i class="investmentSession dot is-${session.key}${session.isActive ? ' is-active' : ''}" data-market-session="${session.key}"></i
      ><span class="investmentTicker">${ticker}</span>${[
        field('price', price),
        field('profit-loss', profitLoss, isLoss ? 'var(--negative)' : 'var(--positive)'),
        field('position', position),
        field('quantity', quantity),
        field('ratio', ratio),
      ]}</div>`;
  },

  noEquities(state: BrokerageState): Markup {
    return emptyTexts[state];
  },
};
