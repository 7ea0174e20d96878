import { TransactionRowTemplates } from '#containers/transaction/rows/transactionRowTemplates';
import { UiElement } from '#core/elements/element';
import { unmarkField } from '#core/elements/invalidFields';
import { write } from '#core/elements/write';
import { applyCardBalanceDeltas } from '#core/ledger/creditActions';
import { html } from '#core/markup';
import type { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { readFresh } from '#core/state/fresh';
import { getStored } from '#core/state/storage';
import { UserState } from '#core/state/userState';
import type { CardBalance } from '#domain/ledger/replies';
import { EntryForm } from './entryForm';

const listId = 'creditOutstandingCards';

/** The user's credit cards with what they owe, to choose the one that is repaid. */
export class CreditCards {
  #sync: Promise<void> | null = null;

  constructor(
    private readonly lumetoService: LumetoService,
    private readonly isShown: () => boolean,
  ) {}

  /** What the ledger brought last time, until it brings them anew. */
  restore(): void {
    if (FinancialState.CREDIT.CARD_BALANCES.length > 0) return;
    try {
      const balances: unknown = JSON.parse(
        getStored(`transaction.credit.cardBalances.${getStored('userId')?.trim() || 'default'}`) ?? '[]',
      );
      if (Array.isArray(balances)) FinancialState.CREDIT.CARD_BALANCES = balances as CardBalance[];
    } catch {
      // A kept copy is a convenience.
    }
  }

  /** With the ledger they come by themselves; this is for somebody who looks at them. */
  sync(): void {
    if (!this.isShown()) return;
    this.#sync ??= this.#read()
      .catch((failure) => console.warn('Unable to sync credit balances.', failure))
      .finally(() => (this.#sync = null));
  }

  render(): void {
    if (!document.getElementById(listId)) return;
    const balances = applyCardBalanceDeltas(FinancialState.CREDIT.CARD_BALANCES, UserState.CARDS.CREDIT, []);
    const select = UiElement.getId('cardType');
    const wanted = select.value();
    // What was begun for a card that is gone is not for another one.
    const [first] = EntryForm.isEmpty ? balances : [];
    const chosen = (balances.find(({ name }) => name === wanted) ?? first)?.name ?? '';
    if (this.isShown()) select.value(chosen);
    const { creditOutstandingCard, creditOutstandingEmpty } = TransactionRowTemplates;
    const cards = balances.map(({ name, amount }) => creditOutstandingCard(name, amount, name === chosen));
    write(listId, html`${cards.length > 0 ? cards : creditOutstandingEmpty()}`);
    UiElement.getId(listId).dataset('count', balances.length);
  }

  choose({ dataset }: HTMLElement): void {
    const card = dataset.credit_outstanding_card?.trim();
    if (!card) return;
    UiElement.getId('cardType').value(card);
    unmarkField(document.getElementById(listId)!);
    this.render();
  }

  async #read(): Promise<void> {
    const reply = await readFresh(['transactions', 'cards'], () => this.lumetoService.getCreditBalances());
    if (!reply?.success || !Array.isArray(reply.cardBalances)) return;
    FinancialState.CREDIT.CARD_BALANCES = reply.cardBalances;
    this.render();
  }
}
