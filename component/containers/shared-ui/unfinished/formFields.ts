import { CustomSelect } from '#containers/shared-ui/select/customSelect';
import { UiElement } from '#core/elements/element';
import { MoneyField } from '#core/elements/moneyField';

/** What stands in fields, by their ids. */
export type FieldValues = [id: string, value: string][];

/** Amounts as they are written once their field is left: two forms that say the same read the same. */
export const readFields = (ids: readonly string[]): FieldValues =>
  ids.map((id) => [id, MoneyField.finishedText(id) ?? String(UiElement.getValue(id) ?? '')]);

/** Once lists offer again what was chosen from them. */
export function fillFields(values: FieldValues): void {
  for (const [id, value] of values) UiElement.getId(id).value(isOffered(id, value) ? value : '');
}

/** A category or a card may have been deleted meanwhile. */
function isOffered(id: string, value: string): boolean {
  const select = document.getElementById(id);
  return !(select instanceof CustomSelect) || select.options.some((option) => option.value === value);
}
