import { MoneyField } from '#core/elements/moneyField';

/** The typed amount; null when it is missing, and also when the field has just said what is wrong with it. */
export function readAmount(id: string): { amount: number | null; isRefused: boolean } {
  const { amount, problem } = MoneyField.read(id);
  const refusal = problem ?? (amount === 0 ? 'Enter an amount above zero.' : undefined);
  if (refusal) MoneyField.refuse(id, refusal);
  return { amount: refusal ? null : amount, isRefused: refusal !== undefined };
}
