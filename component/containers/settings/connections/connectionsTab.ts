import { UiElement } from '#core/elements/element';
import { EventBus } from '#core/eventBus';
import { html, type Markup } from '#core/markup';
import { UserState } from '#core/state/userState';
import type { SettingsTab } from '../settingsTab';

function rows(connections: readonly { name: string; state: string }[], none: string): Markup {
  if (connections.length === 0) return html`<p class="muted">${none}</p>`;
  return html`${connections.map(
    ({ name, state }) => html`<div class="connectionRow"><span class="truncate">${name}</span><span class="caption">${state}</span></div>`,
  )}`;
}

/** The banks and brokerages that are linked. */
export class ConnectionsTab implements SettingsTab {
  render(): void {
    const { CONNECTED, PENDING, ATTENTION } = UserState.BANKS;
    const banks = Object.entries({ Connected: CONNECTED, Pending: PENDING, 'Needs attention': ATTENTION });
    const linked = banks.flatMap(([state, list]) => list.map(({ name = 'Bank' }) => ({ name, state })));
    UiElement.getId('bankConnections').html(rows(linked, 'No bank is linked.'));
    const brokerages = (EventBus.get('SnapTrade:Connections') ?? []).map(({ brokerageName, state }) => ({
      name: brokerageName,
      state: state === 'connected' ? 'Connected' : 'Needs attention',
    }));
    UiElement.getId('brokerageConnections').html(rows(brokerages, 'No brokerage is linked.'));
  }
}
