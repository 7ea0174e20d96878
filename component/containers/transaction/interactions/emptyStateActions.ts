import { UiElement } from '#core/elements/element';
import { EventBus } from '#core/eventBus';
import { ALL_MONTHS, ALL_YEARS } from '#domain/ledger/query';

declare module '#core/eventBus' {
  interface Topics {
    'BankSync:OpenActivity': void;
    'Bulk:OpenImport': void;
    'LinkedBank:OpenSettingsConnection': void;
    'Shortcut:ToggleTransInputs': string;
  }
}

/** The next step that an empty list offers. */
const actions: Record<string, () => void> = {
  manual: () => EventBus.emit('Shortcut:ToggleTransInputs', 'spending'),
  import: () => EventBus.emit('Bulk:OpenImport'),
  fetch: () => EventBus.emit('BankSync:OpenActivity'),
  settings: () => EventBus.emit('LinkedBank:OpenSettingsConnection'),
  everywhere: lookEverywhere,
  clear: clearSearchAndFilters,
  retry: () => EventBus.emit('Financial:SpendingList'),
};

export function answerEmptyState(action = ''): void {
  if (Object.hasOwn(actions, action)) actions[action]();
}

/** The tool bar's controls are the ledger's scope; it hears of their changes as of the user's own. */
function lookEverywhere(): void {
  UiElement.getId('monthSelectSpending')
    .value([String(ALL_MONTHS)])
    .trigger('change');
  UiElement.getId('selectYear')
    .value([String(ALL_YEARS)])
    .trigger('change');
}

function clearSearchAndFilters(): void {
  // Otherwise the next search would be looked for in as few fields as the one that found nothing.
  UiElement.getId('searchFields').value(['all']);
  const search = UiElement.getId<HTMLInputElement>('searchSpending');
  if (search.el?.value) search.value('').trigger('input');
  const clear = UiElement.getId<HTMLButtonElement>('clearToolbarFilters').el;
  if (clear && !clear.disabled) clear.click();
}
