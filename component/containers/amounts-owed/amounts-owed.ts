import { LedgerInserts } from '#containers/input-ledger/entries/ledgerInserts';
import { Modal } from '#containers/shared-ui/modal';
import { selectAtFirstPress } from '#containers/shared-ui/control/typing';
import { fillFields, readFields, type FieldValues } from '#containers/shared-ui/unfinished/formFields';
import { HalfTyped } from '#containers/shared-ui/unfinished/halfTyped';
import { formatMoney } from '#core/amounts';
import { Container } from '#core/containers/container';
import { formatDate } from '#core/dates';
import { MoneyField } from '#core/elements/moneyField';
import { UiEvents } from '#core/elements/uiEvents';
import { write } from '#core/elements/write';
import { EventBus, type Remover } from '#core/eventBus';
import { applyCardBalanceDeltas } from '#core/ledger/creditActions';
import { html, type Markup } from '#core/markup';
import { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { addDays, dateText, dayOf, parseDay, type Day } from '#domain/dates';
import { newDebtOf } from '#domain/ledger/kinds';
import type { LedgerEntry } from '#domain/ledger/entry';
import type { CardBalance } from '#domain/ledger/replies';
import { toPence } from '#domain/money';
import { askAmountsOwed } from './askAmountsOwed';

/** So many days after a bill was paid its card's bank may not show it yet. */
const ON_ITS_WAY_DAYS = 5;

const fieldOf = (card: string) => `amountOwed:${card}`;

/** Here people say what their credit cards owe, all at once: only their banks know. */
export class AmountsOwed extends Container {
  static override readonly containerId = 'AmountsOwed';

  readonly #inserts = new LedgerInserts(new LumetoService());
  readonly #modal = new Modal({
    id: 'amountsOwed',
    closeButtonId: 'closeAmountsOwed',
    get firstFocusId() {
      return document.querySelector('#amountsOwedCards input')?.id;
    },
    fadeMs: 120,
    staysBesideClicks: true,
    onDismiss: () => this.#modal.close(),
  });
  /** What the fields were filled with: anything else is the user's word. */
  #shown: readonly CardBalance[] = [];
  #subscriptions: Remover[] = [];

  override onInit(): void {
    UiEvents.onClick('#correctAmountsOwed', () => this.#open());
    document.getElementById('amountsOwedForm')!.addEventListener('submit', (event) => {
      event.preventDefault();
      this.#save();
    });
    this.#subscriptions = [
      EventBus.subscribe('AmountsOwed:Open', () => this.#open()),
      EventBus.subscribe('Review:SessionReady', () => void askAmountsOwed()),
    ];
    HalfTyped.keep<FieldValues>('amountsOwed', {
      read: () => (this.#modal.isOpen ? readFields(this.#shown.map(({ name }) => fieldOf(name))) : undefined),
      putBack: (typed) => {
        this.#open();
        fillFields(typed);
      },
      close: () => this.#modal.close(),
    });
  }

  override onDestroy(): void {
    for (const unsubscribe of this.#subscriptions) unsubscribe();
    this.#modal.close();
  }

  #open(): void {
    if (this.#modal.isOpen) return;
    this.#shown = applyCardBalanceDeltas(FinancialState.CREDIT.CARD_BALANCES, UserState.CARDS.CREDIT, []);
    write('amountsOwedCards', html`${this.#shown.map(({ name }) => cardField(name))}`);
    for (const { name, rawAmount } of this.#shown) {
      const field = document.getElementById(fieldOf(name)) as HTMLInputElement;
      MoneyField.mark(field, { isSigned: true });
      MoneyField.write(field, rawAmount.toFixed(2));
      selectAtFirstPress(field);
      field.addEventListener('focus', () => field.select());
    }
    this.#modal.open();
  }

  #save(): void {
    const date = formatDate();
    const typed = this.#shown.map(({ name: card, rawAmount }) => ({ card, rawAmount, ...MoneyField.read(fieldOf(card)) }));
    const refused = typed.find(({ problem }) => problem);
    if (refused) return MoneyField.refuse(fieldOf(refused.card), refused.problem!);
    this.#modal.close();
    for (const { card, amount, rawAmount } of typed)
      if (amount !== null && toPence(amount) !== toPence(rawAmount)) void this.#inserts.addAmountOwed({ amount, card, date });
  }
}

function cardField(card: string): Markup {
  const bill = findRecentBill(card);
  return html`<label class="amountOwedCard"><span class="truncate">${card}</span>
<input id="${fieldOf(card)}" class="input" type="text" autocomplete="off">${
    bill &&
    html`<span class="caption">Already without the ${formatMoney(bill.amount)} of ${dateText(parseDay(bill.date)!)}, which your bank may show only days later.</span>`
  }</label>`;
}

function findRecentBill(card: string): LedgerEntry | undefined {
  const today = dayOf(new Date());
  const isRecent = (day: Day) => day <= today && day > addDays(today, -ON_ITS_WAY_DAYS);
  return FinancialState.TRANSACTION.LIST.find(
    (row) => row.ledger === 'CreditRepay' && row.card === card && newDebtOf(row) < 0 && isRecent(parseDay(row.date)!),
  );
}
