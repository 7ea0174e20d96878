import { followToday, readDate, setToday } from '#containers/shared-ui/date/dateOfToday';
import { fillFields, readFields, type FieldValues } from '#containers/shared-ui/unfinished/formFields';
import { UiElement } from '#core/elements/element';
import { markInvalid } from '#core/elements/invalidFields';
import { MoneyField } from '#core/elements/moneyField';
import type { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { normaliseOverpaymentMode } from '#domain/loans';
import { changeLoans, showLoanWarning } from '../changeLoans';
import { isValidMonthCount, readNumber } from './fields';
import { InterestStructure, type StageDraft } from './interestStructure';

const amounts = ['newLoanPrinciple', 'newLoanDeposit', 'newLoanTerm'];
const texts = ['newLoanName', ...amounts];
const fields = [...texts, 'newLoanStartDate', 'newLoanOverpaymentMode', 'interestType', 'newLoanInterestRate'];

interface BegunLoan {
  values: FieldValues;
  stages: StageDraft[];
}

interface SentLoan {
  name: string;
  amount: number;
  /** The loans that there were before. */
  known: ReadonlySet<number>;
}

export class NewLoanForm {
  readonly interest = new InterestStructure();
  /** Sent, but never answered. */
  #unanswered: SentLoan | null = null;

  constructor(
    private readonly service: LumetoService,
    private readonly onCreated: (id: number) => unknown,
  ) {}

  setup(): void {
    for (const id of amounts) MoneyField.mark(id);
    setToday('newLoanStartDate');
    this.interest.setup();
  }

  async addNewLoan(): Promise<void> {
    const name = UiElement.getValue('newLoanName') as string;
    const [principal, deposit, term] = amounts.map(readNumber);
    const startDate = readDate('newLoanStartDate');
    const isStructured = this.interest.validate(term.value);
    const invalid = [
      !(principal.value > 0) && 'newLoanPrinciple',
      !deposit.isEmpty && !(deposit.value >= 0) && 'newLoanDeposit',
      !isValidMonthCount(term.value) && 'newLoanTerm',
      !startDate && 'newLoanStartDate',
    ];
    const isNameless = name.trim() === '';
    markInvalid([isNameless && 'newLoanName', ...invalid]);
    if (invalid.some(Boolean)) {
      showLoanWarning(
        'Loan Details Invalid',
        'Loan amount must be greater than 0, term must be whole months, deposit cannot be negative, and start date must be valid.',
      );
    }
    if (isNameless || !isStructured || invalid.some(Boolean)) return;
    const typed = JSON.stringify(this.read());
    const sent = { name: name.trim(), amount: principal.value, known: new Set(FinancialState.LOANS.LIST.map(({ id }) => id)) };
    const reply = await changeLoans(() =>
      this.service.insert(
        {
          name,
          amount: principal.value,
          duration: term.value,
          deposit: deposit.isEmpty ? 0 : deposit.value,
          startDate,
          periods: this.interest.getInterest(),
          overpaymentMode: normaliseOverpaymentMode(UiElement.getValue('newLoanOverpaymentMode')),
        },
        'loan/new',
      ),
    );
    this.#unanswered = reply.isLost ? sent : null;
    if (reply.isLost) return showLoanWarning('Loan Not Confirmed', reply.message!);
    if (!reply.success) return showLoanWarning('Loan Not Added', reply.message || 'The loan could not be added. Please try again.');
    // Whoever has begun the next one meanwhile goes on with it.
    if (JSON.stringify(this.read()) === typed) this.#clear();
    await this.onCreated(reply.loan?.id ?? 0);
  }

  followToday(): void {
    followToday('newLoanStartDate', texts);
  }

  read(): BegunLoan | undefined {
    return texts.some((id) => UiElement.getValue(id)) ? { values: readFields(fields), stages: this.interest.stages } : undefined;
  }

  putBack({ values, stages }: BegunLoan): void {
    fillFields(values);
    this.interest.putBack(stages);
  }

  /** A loan that was made all the same mustn't be sent a second time. */
  noteLoans(): void {
    if (!this.#unanswered) return;
    const { name, amount, known } = this.#unanswered;
    if (!FinancialState.LOANS.LIST.some((loan) => !known.has(loan.id) && loan.name === name && loan.amount === amount)) return;
    this.#unanswered = null;
    if (String(UiElement.getValue('newLoanName')).trim() === name) this.#clear();
  }

  #clear(): void {
    this.interest.reset();
    for (const id of texts) UiElement.getId(id).value('');
    for (const id of amounts) MoneyField.write(id, '');
    setToday('newLoanStartDate');
  }
}
