import { UiElement } from '#core/elements/element';
import { MoneyField } from '#core/elements/moneyField';

/** Rings the fields and leads to the first one, for whoever can't see the rings. True when there were any. */
export function markMissing(ids: readonly string[]): boolean {
  for (const id of ids) UiElement.getId(id).invalidInput();
  if (ids.length > 0) document.getElementById(ids[0])?.focus();
  return ids.length > 0;
}

/** The typed amount; null when it is missing, and also when the field has just said what is wrong with it. */
export function readAmount(id: string): { amount: number | null; isRefused: boolean } {
  const { amount, problem } = MoneyField.read(id);
  const refusal = problem ?? (amount === 0 ? 'Enter an amount above zero.' : undefined);
  if (refusal) MoneyField.refuse(id, refusal);
  return { amount: refusal ? null : amount, isRefused: refusal !== undefined };
}
