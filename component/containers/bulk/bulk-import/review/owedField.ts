import { formatDate } from '#core/dates';
import { MoneyField } from '#core/elements/moneyField';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { isAmountOwed } from '#domain/ledger/entry';
import { findOpeningDay, isUpToOpening } from '#domain/ledger/openingBalance';
import type { Upload } from '../upload/upload';
import type { ReviewTransaction } from './reviewRows';

const field = 'bulkImportAmountOwed';

/** Last year's file of a credit card doesn't tell what was owed before its first payment. What is owed now makes up for that. */
export class OwedField {
  #card = '';

  constructor() {
    MoneyField.mark(field, { isSigned: true });
  }

  get entered(): Upload['owed'] {
    const { amount } = MoneyField.read(field);
    return this.#card === '' || amount === null ? undefined : { card: this.#card, amount, date: formatDate() };
  }

  get problem(): string {
    const { problem } = MoneyField.read(field);
    return this.#card !== '' && problem ? `What you owe on ${this.#card}: ${problem}` : '';
  }

  /** Asks for it, unless the ledger knows already. */
  show(coming: readonly ReviewTransaction[]): void {
    const { LIST } = FinancialState.TRANSACTION;
    const opening = findOpeningDay(LIST);
    const isAsked = (card: string) => UserState.CARDS.CREDIT.includes(card) && !LIST.some((row) => row.card === card && isAmountOwed(row));
    const older = coming.filter(({ date }) => isUpToOpening(date, opening));
    const cards = [...new Set(older.map(({ accountCard }) => accountCard))].filter(isAsked);
    const card = cards.length === 1 ? cards[0] : '';
    // What was entered for another card means nothing here.
    if (card !== this.#card) MoneyField.write(field, '');
    this.#card = card;
    const label = document.getElementById('bulkImportReviewOwed')!;
    label.hidden = card === '';
    label.querySelector('span')!.textContent = `You owe on ${card} now:`;
  }
}
