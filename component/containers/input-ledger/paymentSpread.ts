import { TransactionRowTemplates } from '#containers/transaction/rows/transactionRowTemplates';
import { Palette } from '#core/appearance/palette';
import { formatAmount, formatMoney } from '#core/amounts';
import { UiElement } from '#core/elements/element';
import { markInvalid } from '#core/elements/invalidFields';
import { MoneyField } from '#core/elements/moneyField';
import { showTransactionWarning } from '#core/ledger/transactionWarning';
import { spreadProblem } from '#domain/instalments';
import { toPence } from '#domain/money';
import { spreadRows } from './entries/spread';
import { anchorPanels } from './entryPanel';
import { readAmount } from './readAmount';
import { SpentDateInput } from './spentDateInput';

type State = 'off' | 'choosing' | 'applied';

const durationId = 'dpaDurationInput';
const fadeMs = 150;

const typedMonths = () => {
  const text = UiElement.getValue(durationId)?.trim() ?? '';
  return /^\d+$/.test(text) ? Number(text) : NaN;
};

/** Spreads the cost of a spending over months ("Deferred Payment Allocation"), and shows what that means while one types. */
export const PaymentSpread = {
  /** 1 while the cost isn't spread. */
  get months(): number {
    return Number(document.getElementById('useDpa')?.dataset.is_dpa) || 1;
  },

  toggle(): void {
    if (document.getElementById('useDpa')?.ariaChecked === 'true') return PaymentSpread.reset();
    const { amount, isRefused } = readAmount('inputAmount');
    if (amount === null) {
      if (isRefused) return;
      markInvalid(['inputAmount']);
      showTransactionWarning(
        'Amount Required',
        'Enter a transaction amount before opening DPA so Lumeto can calculate the payment schedule.',
      );
      return;
    }
    if (isDateMissing()) return;
    show('choosing');
    anchorPanels();
    UiElement.getId('applyDpaContainer').fadeIn(fadeMs, 'flex', 0, null, false);
    PaymentSpread.draw();
    UiElement.getId<HTMLInputElement>(durationId).el?.select();
  },

  /** Draws the schedule as far as amount, date and months make one. */
  draw(): void {
    const schedule = document.getElementById('paymentSchedule');
    const { amount } = MoneyField.read('inputAmount');
    const [date, months] = [SpentDateInput.getValue(), typedMonths()];
    if (!schedule || !amount || !date || spreadProblem(toPence(amount), months)) return;
    const { dpa } = TransactionRowTemplates;
    const rows = spreadRows({ ledger: 'Spending', amount, date, name: '', category: '' }, months);
    const parts = rows.flatMap((row, index) => {
      const isLast = index === months - 1;
      const node = dpa('node', formatAmount(row.amount), index === 0 ? row.date : '', isLast ? row.date : '');
      return isLast ? [node] : [node, dpa('distance')];
    });
    new UiElement(schedule).html(parts.join(''));
    const letters = Math.max(...rows.map((row) => formatMoney(row.amount).length));
    schedule.style.setProperty('--payments', String(months));
    schedule.style.setProperty('--letters', String(letters));
    schedule.querySelectorAll<HTMLElement>('.distance').forEach((distance, index) => {
      distance.style.width = `calc(${100 / (months - 1)}% - 18px)`;
      distance.style.backgroundColor = Palette.CONSTANT.RANDOM[index % Palette.CONSTANT.RANDOM.length];
    });
  },

  /** While somebody types "12", "1" is no mistake yet: only here it is told what is missing. */
  apply(): void {
    const { amount, isRefused } = readAmount('inputAmount');
    if (amount === null) {
      if (!isRefused) markInvalid(['inputAmount']);
      return;
    }
    if (isDateMissing()) return;
    const problem = spreadProblem(toPence(amount), typedMonths());
    if (problem) {
      markInvalid([durationId]);
      showTransactionWarning('DPA Duration Required', problem);
      return;
    }
    PaymentSpread.draw();
    UiElement.getId('applyDpaContainer').fadeOut(fadeMs, 0, false);
    show('applied');
    document.getElementById('useDpa')?.focus();
  },

  reset(): void {
    const panel = document.getElementById('applyDpaContainer');
    if (!panel) return;
    const hadFocus = panel.contains(document.activeElement);
    show('off');
    new UiElement(panel).fadeOut(fadeMs, 0, false);
    if (hadFocus) document.getElementById('useDpa')?.focus();
  },

  /** The schedule is made of both. */
  followAmountAndDate(): void {
    if (document.getElementById('useDpa')?.ariaChecked !== 'true') return;
    if (UiElement.getValue('inputAmount')?.trim() === '') PaymentSpread.reset();
    else PaymentSpread.draw();
  },

  /** Marks a number of months that can't be used, without a word. */
  followMonths(): void {
    const field = document.getElementById(durationId);
    if (!field) return;
    const { amount } = MoneyField.read('inputAmount');
    const problem = amount ? spreadProblem(toPence(amount), typedMonths()) : null;
    field.ariaInvalid = problem ? 'true' : null;
    PaymentSpread.draw();
  },
};

function isDateMissing(): boolean {
  if (SpentDateInput.getValue()) return false;
  markInvalid([SpentDateInput.id]);
  showTransactionWarning('Date Required', 'Enter a valid transaction date before calculating the payment schedule.');
  return true;
}

function show(state: State): void {
  const button = document.getElementById('useDpa');
  if (!button) return;
  const months = state === 'applied' ? typedMonths() : 0;
  button.ariaChecked = String(state !== 'off');
  button.dataset.is_dpa = String(months);
  button.dataset.dpa_pending = state === 'choosing' ? '1' : '0';
  button.classList.toggle('isDpaOn', state !== 'off');
  button.classList.toggle('isDpaApplied', state === 'applied');
  const status = { off: 'Off', choosing: 'Choose schedule', applied: `Applied · ${months} months` }[state];
  button.querySelector('.dpaToggleStatus')!.textContent = status;
}
