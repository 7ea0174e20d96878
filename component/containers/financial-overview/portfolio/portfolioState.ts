import { UiElement } from '#core/elements/element';
import { EventBus } from '#core/eventBus';
import { html, type Markup } from '#core/markup';
import { connectBrokerage, getBrokerageState, type BrokerageState } from './brokerageConnections';

const words: Record<BrokerageState, Markup | null> = {
  loading: null,
  disconnected: html`<span>See what your investments are worth, next to everything else.</span> <button class="link" type="button">Connect a brokerage</button>`,
  unavailable: html`Your brokerage accounts can’t be reached right now. <button class="link" type="button">Try again</button>`,
  importing: html`Your brokerage history is being imported. Your holdings appear here in about five minutes.`,
};

/** In place of figures that nobody knows yet: why that is, and what can be done about it. */
export function showPortfolioState(isEmpty: boolean, retry: () => void): void {
  const state = EventBus.get('Portfolio:Stale') ? 'unavailable' : getBrokerageState();
  const text = isEmpty ? words[state] : null;
  const line = document.getElementById('portfolioState');
  const stats = document.getElementById('portfolioStats');
  if (!line || !stats) return;
  stats.hidden = text !== null;
  line.hidden = text === null;
  if (!text || line.dataset.state === state) return;
  line.dataset.state = state;
  new UiElement(line).html(text);
  UiElement.onEvent(line.querySelector('button'), 'click', 'Portfolio:state', state === 'disconnected' ? connectBrokerage : retry);
}
