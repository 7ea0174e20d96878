import type { ManualEntryMode } from '#containers/input-ledger/entryModes';
import { UiElement } from '#core/elements/element';
import { EventBus } from '#core/eventBus';
import { press } from './clearWorkspace';

/** Of today, as every new entry. */
const purchase = {
  merchantInput: 'Pret A Manger',
  inputAmount: '42.80',
  category: 'Coffee & Snacks',
  merchantRegion: 'United Kingdom',
  cardType: 'Demo Current',
  dpaDurationInput: '3',
};

export function showEntry(mode: ManualEntryMode): void {
  EventBus.emit('InputLedger:OpenManual', { mode });
}

/** Nobody is told of these values, as they would be of typed ones: no suggestions open. */
export function showSpending(): void {
  showEntry('spending');
  for (const [id, value] of Object.entries(purchase)) UiElement.getId(id).value(value);
}

/** How the cost of the same purchase is spread. */
export function showDeferredPayment(): void {
  showSpending();
  press('useDpa');
}
