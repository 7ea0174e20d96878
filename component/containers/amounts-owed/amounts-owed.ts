import { LedgerInserts } from '#containers/input-ledger/entries/ledgerInserts';
import { Modal } from '#containers/shared-ui/modal';
import { selectAtFirstPress } from '#containers/shared-ui/control/typing';
import { fillFields, readFields, type FieldValues } from '#containers/shared-ui/unfinished/formFields';
import { HalfTyped } from '#containers/shared-ui/unfinished/halfTyped';
import { formatMoney } from '#core/amounts';
import { Container } from '#core/containers/container';
import { formatDate } from '#core/dates';
import { MoneyField } from '#core/elements/moneyField';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus, type Remover } from '#core/eventBus';
import { html, type Markup } from '#core/markup';
import { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { addDays, dateText, dayOf, parseDay } from '#domain/dates';
import { owedOnCard } from '#domain/ledger/cardDebt';
import { isAmountOwed, type LedgerEntry } from '#domain/ledger/entry';
import { fromPence, toPence, type Pence } from '#domain/money';
import { askAmountsOwed } from './askAmountsOwed';

/** So many days after a bill was paid its card's bank may not show it yet. */
const ON_ITS_WAY_DAYS = 5;

interface Owed {
  card: string;
  /** As the ledger has it today, whatever was typed for later days. */
  pence: Pence;
  /** A bill that is taken off already, and that its bank may not show yet. */
  bill?: LedgerEntry;
}

const fieldOf = (index: number) => `amountOwed${index}`;
const cardsId = 'amountsOwedCards';

/** Here people say what their credit cards owe, all at once: only their banks know. */
export class AmountsOwed extends Container {
  static override readonly containerId = 'AmountsOwed';

  readonly #inserts = new LedgerInserts(new LumetoService());
  readonly #modal = new Modal({
    id: 'amountsOwed',
    closeButtonId: 'closeAmountsOwed',
    firstFocusId: fieldOf(0),
    fadeMs: 120,
    staysBesideClicks: true,
    onDismiss: () => this.#modal.close(),
  });
  /** What the fields were filled with: anything else is the user's word. */
  #shown: readonly Owed[] = [];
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
      EventBus.subscribe('Realtime:ResourcesChanged', ({ resources }) => void (resources.includes('cards') && askAmountsOwed())),
    ];
    // By the cards' names: another device may have changed their order.
    HalfTyped.keep<FieldValues>('amountsOwed', {
      read: () => (this.#modal.isOpen ? this.#shown.map(({ card }, index) => [card, readFields([fieldOf(index)])[0][1]]) : undefined),
      putBack: (typed) => {
        this.#open();
        const places = new Map(this.#shown.map(({ card }, index) => [card, fieldOf(index)]));
        fillFields(typed.flatMap(([card, text]) => (places.has(card) ? [[places.get(card)!, text]] : [])));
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
    this.#shown = UserState.CARDS.CREDIT.map(describeCard);
    UiElement.getId(cardsId).html(html`${this.#shown.map(cardField)}`);
    for (const [index, { pence }] of this.#shown.entries()) {
      const field = document.getElementById(fieldOf(index)) as HTMLInputElement;
      MoneyField.mark(field, { isSigned: true });
      MoneyField.write(field, fromPence(pence).toFixed(2));
      selectAtFirstPress(field);
      field.addEventListener('focus', () => field.select());
    }
    // In a small window it would lie over the fields.
    EventBus.emit('Notification:DismissToast');
    this.#modal.open();
  }

  #save(): void {
    const date = formatDate();
    const typed = this.#shown.map(({ card, pence }, index) => ({ card, pence, id: fieldOf(index), ...MoneyField.read(fieldOf(index)) }));
    const refused = typed.find(({ problem }) => problem);
    if (refused) return MoneyField.refuse(refused.id, refused.problem!);
    this.#modal.close();
    for (const { card, amount, pence } of typed)
      if (amount !== null && toPence(amount) !== pence) void this.#inserts.addAmountOwed({ amount, card, date });
  }
}

function describeCard(card: string): Owed {
  const today = dayOf(new Date());
  const rows = FinancialState.TRANSACTION.LIST.filter((row) => row.card === card && parseDay(row.date)! <= today);
  const pence = owedOnCard(rows);
  const isOnItsWay = (row: LedgerEntry) =>
    row.ledger === 'CreditRepay' &&
    !isAmountOwed(row) &&
    parseDay(row.date)! > addDays(today, -ON_ITS_WAY_DAYS) &&
    owedOnCard(rows.filter((each) => each !== row)) > pence;
  return { card, pence, bill: rows.find(isOnItsWay) };
}

function cardField({ card, bill }: Owed, index: number): Markup {
  const id = fieldOf(index);
  const note =
    bill &&
    `The ${formatMoney(bill.amount)} you paid on ${dateText(parseDay(bill.date)!)} is taken off already. Your bank may show that only days later.`;
  return html`<div class="amountOwedCard"><label class="truncate" for="${id}">${card}</label>
<input id="${id}" class="input" type="text" autocomplete="off"${note && html` aria-describedby="${id}Note"`}>${
    note && html`<p id="${id}Note" class="caption">${note}</p>`
  }</div>`;
}
