import { UiElement } from '#core/elements/element';
import { UserState } from '#core/state/userState';
import { applyRegion, chosenRegion, entered } from './answers';
import { refuseField } from './fieldMessages';
import { parseAmount } from './openingAmounts';
import { warn } from './warnings';

function isRegionMissing(): boolean {
  const region = chosenRegion();
  if (region) applyRegion(region);
  else refuseField('OB_region', 'Choose your home region from the list.');
  return !region;
}

const describeAmount = (text: string) =>
  /^[\d,]{11}/.test(text.trim()) ? 'Enter an amount below 10,000,000,000.' : 'Enter an amount such as 1,234.56.';

function areBalancesInvalid(): boolean {
  const baseline = parseAmount(entered('OB_baseline'));
  const reserve = parseAmount(entered('OB_emergency'), true);
  if (baseline === null) {
    const text = entered('OB_baseline');
    refuseField('OB_baseline', text.trim() ? describeAmount(text) : 'Enter the amount you own right now.');
    return true;
  }
  if (reserve === null) {
    refuseField('OB_emergency', describeAmount(entered('OB_emergency')));
    return true;
  }
  if (baseline === 0) {
    refuseField('OB_baseline', 'Enter an amount above zero.');
    return true;
  }
  if (!entered('OB_emergency').trim()) UiElement.getId('OB_emergency').value('0');
  if (reserve <= baseline) return false;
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
