import { CustomSelect } from '#containers/shared-ui/select/customSelect';
import { UiElement } from '#core/elements/element';
import { MoneyField } from '#core/elements/moneyField';

/** What stands in fields, by their ids. */
export type BegunValues = [id: string, value: string][];

export const readFields = (ids: readonly string[]): BegunValues =>
  ids.map((id) => [id, MoneyField.finishedText(id) ?? String(UiElement.getValue(id) ?? '')]);

/** Tells whether anybody has typed on. An amount says the same when it is written anew, as it is once its field is left. */
export const wordingOf = (ids: readonly string[]): string =>
  JSON.stringify(ids.map((id) => MoneyField.read(id).amount ?? UiElement.getValue(id)));

/** Once lists offer again what was chosen from them. */
export function fillFields(values: BegunValues): void {
  for (const [id, value] of values) UiElement.getId(id).value(isOffered(id, value) ? value : '');
}

/** A category or a card may have been deleted meanwhile. */
function isOffered(id: string, value: string): boolean {
  const select = document.getElementById(id);
  return !(select instanceof CustomSelect) || select.options.some((option) => option.value === value);
}
