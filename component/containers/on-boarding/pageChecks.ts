import { UiElement } from '#core/elements/element';
import { MoneyField } from '#core/elements/moneyField';
import { UserState } from '#core/state/userState';
import { applyRegion, chosenRegion } from './answers';
import { refuseField } from './fieldMessages';
import { warn } from './warnings';

function isRegionMissing(): boolean {
  const region = chosenRegion();
  if (region) applyRegion(region);
  else refuseField('OB_region', 'Choose your home region from the list.');
  return !region;
}

function areBalancesInvalid(): boolean {
  const { amount: baseline, problem } = MoneyField.read('OB_baseline');
  if (!baseline) {
    refuseField('OB_baseline', problem ?? 'Enter the amount you own right now. It can’t be 0.');
    return true;
  }
  const { amount: reserve, problem: reserveProblem } = MoneyField.read('OB_emergency');
  if (reserveProblem) {
    refuseField('OB_emergency', reserveProblem);
    return true;
  }
  if (reserve === null) UiElement.getId('OB_emergency').value('0');
  if ((reserve ?? 0) <= Math.max(baseline, 0)) return false;
  refuseField('OB_emergency', 'This is more than your baseline cash.');
  const message = 'Emergency savings cannot be higher than the baseline amount because the baseline is the starting cash position.';
  warn('Emergency Amount Too High', message);
  return true;
}

function isDebitCardMissing(): boolean {
  if (UserState.CARDS.DEBIT.length > 0) return false;
  refuseField('OB_addBankAccount', 'Add a debit account before you go on.', 'OB_bankName');
  warn('Debit Card Required', 'Add at least one debit card so Lumeto can build transaction entry and filters correctly.');
  return true;
}

/** Whether something on the page can't be taken as it stands; the user then sees what. */
export function isInputInvalid(page: number): boolean {
  if (page === 2) return isRegionMissing();
  if (page === 3) return areBalancesInvalid();
  return page === 4 && isDebitCardMissing();
}
