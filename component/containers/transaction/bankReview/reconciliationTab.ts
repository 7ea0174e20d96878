import type { CustomSelect } from '#containers/shared-ui/select/customSelect';
import { UiElement } from '#core/elements/element';
import { EventBus } from '#core/eventBus';
import { UserState } from '#core/state/userState';
import type { LedgerViews } from '../views/ledgerViews';

type Activity = 'bank' | 'brokerage';

/** The tab that leads to both reviews, and says when one has something to ask. */
export class ReconciliationTab {
  constructor(private readonly views: LedgerViews) {}

  attachListeners(): void {
    UiElement.onEvent('reconciliationActivitySelect', 'select', 'chooseReview', (event) => {
      const { value } = (event as unknown as CustomEvent<{ value: string }>).detail ?? {};
      if (value === 'bank' || value === 'brokerage') this.#choose(value);
    });
  }

  showCounts(bank: number, brokerage: number): void {
    const dot = document.getElementById('bankSyncAttentionDot');
    if (dot) dot.hidden = bank + brokerage === 0;
    const select = document.getElementById('reconciliationActivitySelect') as CustomSelect | null;
    select?.setOptionAttention?.('bank', bank > 0);
    select?.setOptionAttention?.('brokerage', brokerage > 0);
    const count = document.getElementById('brokerageActivityCount');
    if (count) count.textContent = String(brokerage);
  }

  /** Without a connection there is nothing to review, but one to make. */
  #choose(activity: Activity): void {
    const tour = EventBus.get('ProductTour:Connections');
    const connections =
      activity === 'bank'
        ? (tour?.bankAccounts ?? [...UserState.BANKS.CONNECTED, ...UserState.BANKS.ATTENTION])
        : (tour?.brokerage?.connections ?? EventBus.get('SnapTrade:Connections'));
    if (connections?.length === 0) EventBus.emit('Settings:OpenTab', { tab: 'connected-accounts' });
    else void this.views.setView(activity);
  }
}
