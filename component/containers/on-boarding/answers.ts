import { CurrencyTable } from '#core/constants';
import { UiElement } from '#core/elements/element';
import { MoneyField } from '#core/elements/moneyField';
import { UserState } from '#core/state/userState';
import type { SetupDraft } from './setupDraft';

type Answers = Pick<SetupDraft, 'region' | 'baseline' | 'reserve'>;

const balanceFields = ['OB_baseline', 'OB_emergency'];

export const entered = (id: string) => (document.getElementById(id) as HTMLInputElement | null)?.value ?? '';

/** Shows the region's currency in the fields for money. */
export function applyRegion(region: string): void {
  UserState.REGION = region;
  const { CURRENCY } = UserState;
  UiElement.getId('OB_baseline').attachSymbol(CURRENCY).setInputBehaviour('signed-num');
  UiElement.getId('OB_emergency').attachSymbol(CURRENCY).setInputBehaviour('num');
}

export function chosenRegion(): string | null {
  const region = entered('OB_region');
  return Object.hasOwn(CurrencyTable, region) ? region : null;
}

/** Region and balances as they stand on their pages. */
export function enteredAnswers(): Answers {
  return { region: chosenRegion() ?? '', baseline: entered('OB_baseline'), reserve: entered('OB_emergency') };
}

/** In the form that the server takes them in. */
export function enteredBalances(): { baseline: string; reserve: string } {
  const [baseline, reserve] = balanceFields.map((id) => (MoneyField.read(id).amount ?? 0).toFixed(2));
  return { baseline, reserve };
}

export function resumeAnswers({ region = '', baseline = '', reserve = '' }: Partial<Answers>): void {
  UiElement.getId('OB_region').value(region);
  if (chosenRegion()) applyRegion(region);
  UiElement.getId('OB_baseline').value(baseline);
  UiElement.getId('OB_emergency').value(reserve);
}
