import { followToday, readDate, setToday } from '#containers/shared-ui/date/dateOfToday';
import { fillFields, readFields, type FieldValues } from '#containers/shared-ui/unfinished/formFields';
import { UiElement } from '#core/elements/element';
import { markInvalid } from '#core/elements/invalidFields';
import { MoneyField } from '#core/elements/moneyField';
import type { LumetoService } from '#core/service/lumetoService';
import { normaliseOverpaymentMode, normaliseTermMode } from '#domain/loans';
import { changeLoans, showLoanWarning } from '../changeLoans';
import { findLoan, normaliseLoanId } from '../loanStore';
import { isValidMonthCount, readNumber } from './fields';
import { fractionOf } from './interestStructure';

const REFUSED = 'The remortgage must start after the loan begins, before payoff, and use a valid term or monthly payment.';
const texts = ['refinanceInterest', 'refinanceDuration', 'refinanceMonthlyPayment'];
const fields = ['refinanceLoanOption', ...texts, 'refinanceDate', 'refinanceTermMode', 'refinanceOverpaymentMode'];
const termMode = () => normaliseTermMode(UiElement.getValue('refinanceTermMode'));

/** What had been agreed on when the form was begun: another device may refinance the loan meanwhile. */
interface SeenTerms {
  id: number | null;
  phaseId: number | null;
}

interface BegunRefinance {
  values: FieldValues;
  seen: SeenTerms | null;
}

/** Somebody is in the form, or has typed there. */
export const isRefinanceBegun = (): boolean =>
  texts.some((id) => UiElement.getValue(id)) || document.getElementById(texts[0])!.closest(':focus-within.loanForm') !== null;

const newestPhaseOf = (id: number | null): number | null => findLoan(id)?.phases.at(-1)?.id ?? null;

export class RefinanceForm {
  #seen: SeenTerms | null = null;

  constructor(
    private readonly service: LumetoService,
    private readonly onChanged: (id: number) => unknown,
  ) {}

  setup(): void {
    MoneyField.mark('refinanceInterest', { isRate: true });
    for (const id of texts.slice(1)) MoneyField.mark(id);
    setToday('refinanceDate');
    this.syncRemortgageTermFields();
    document.getElementById('refinanceInterest')!.addEventListener('input', () => this.#see());
  }

  /** Shows what the chosen way of refinancing asks for. */
  syncRemortgageTermFields(): void {
    const mode = termMode();
    document.getElementById('refinanceDurationField')!.hidden = mode === 'SAME_MATURITY';
    document.getElementById('refinanceMonthlyPaymentField')!.hidden = mode !== 'KEEP_MONTHLY_PAYMENT';
  }

  /** The loan is chosen already: its new rate comes first. */
  begin(loanId: number): void {
    UiElement.getId('refinanceLoanOption').value(loanId);
    document.getElementById('refinanceInterest')!.focus();
  }

  followToday(): void {
    followToday('refinanceDate', texts);
  }

  read(): BegunRefinance | undefined {
    return texts.some((id) => UiElement.getValue(id)) ? { values: readFields(fields), seen: this.#seen } : undefined;
  }

  putBack({ values, seen }: BegunRefinance): void {
    fillFields(values);
    this.syncRemortgageTermFields();
    this.#seen = seen;
  }

  #see(): SeenTerms {
    const id = normaliseLoanId(UiElement.getValue('refinanceLoanOption'));
    if (this.#seen?.id !== id) this.#seen = { id, phaseId: newestPhaseOf(id) };
    return this.#seen!;
  }

  async refinanceLoan(): Promise<void> {
    const refinance = readRefinance();
    if (!refinance) return;
    const typed = JSON.stringify(readFields(fields));
    const reply = await changeLoans(() => this.service.insert({ ...refinance, seenPhaseId: this.#see().phaseId }, 'loan/refinance'));
    if (reply.isLost) return showLoanWarning('Refinance Not Confirmed', reply.message!);
    this.#seen = null;
    if (reply.code === 'LOAN_TERMS_CHANGED') return showLoanWarning('Loan Not Refinanced', reply.message!);
    if (!reply.success) return refuse('refinanceDate', 'Refinance Schedule Invalid', REFUSED);
    // Whoever has begun the next one meanwhile goes on with it.
    if (JSON.stringify(readFields(fields)) === typed) {
      for (const field of texts) MoneyField.write(field, '');
      setToday('refinanceDate');
    }
    await this.onChanged(refinance.id);
  }
}

/** What the form says; nothing if something is missing or wrong, which is marked then. */
function readRefinance() {
  const id = normaliseLoanId(UiElement.getValue('refinanceLoanOption'));
  const [rate, duration, payment] = texts.map(readNumber);
  const mode = termMode();
  const [asksDuration, asksPayment] = [mode !== 'SAME_MATURITY', mode === 'KEEP_MONTHLY_PAYMENT'];
  const hasDuration = isValidMonthCount(duration.value);
  const isDateEmpty = !document.getElementById('refinanceDate')?.shadowRoot?.querySelector('input')?.value;
  const isIncomplete = markInvalid([
    id === null && 'refinanceLoanOption',
    rate.isEmpty && 'refinanceInterest',
    isDateEmpty && 'refinanceDate',
    asksDuration && !hasDuration && (mode === 'SHORTER_TERM' || !duration.isEmpty) && 'refinanceDuration',
    asksPayment && !payment.isEmpty && !(payment.value > 0) && 'refinanceMonthlyPayment',
  ]);
  if (isIncomplete || id === null || !findLoan(id)) return undefined;
  if (!(rate.value >= 0)) return refuse('refinanceInterest', 'Refinance Rate Invalid', 'Refinance interest must be 0 or higher.');
  const refinanceDate = readDate('refinanceDate');
  if (!refinanceDate)
    return refuse('refinanceDate', 'Refinance Date Invalid', 'Enter a valid refinance date before updating the loan schedule.');
  return {
    id,
    rate: fractionOf(rate.value),
    refinanceDate,
    termMode: mode,
    ...(asksDuration && hasDuration && { duration: duration.value }),
    ...(asksPayment && payment.value > 0 && { monthlyPayment: payment.value }),
    overpaymentMode: normaliseOverpaymentMode(UiElement.getValue('refinanceOverpaymentMode')),
  };
}

function refuse(field: string, title: string, message: string): undefined {
  markInvalid([field]);
  showLoanWarning(title, message);
}
