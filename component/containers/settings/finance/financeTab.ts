import '#containers/shared-ui/select/customSelect';
import { formatMoney } from '#core/amounts';
import { UiElement } from '#core/elements/element';
import { markInvalid } from '#core/elements/invalidFields';
import { UiEvents } from '#core/elements/uiEvents';
import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import { html } from '#core/markup';
import { FinancialState } from '#core/state/financialState';
import type { CardLists } from '#domain/config';
import { debtOf } from '#domain/ledger/kinds';
import { fromPence } from '#domain/money';
import { removeRow } from '../removeRow';
import type { SettingsPanel, SettingsTab } from '../settingsTab';
import { showSettingsWarning } from '../settingsWarning';
import { financeCard, type CardType } from './financeTemplates';

const listIds: Record<CardType, string> = { DEBIT: 'financeDebitCardList', CREDIT: 'financeCreditCardList' };
const key = (name: unknown) =>
  String(name ?? '')
    .trim()
    .toLowerCase();

/** The cards and accounts that payments are made with. */
export class FinanceTab implements SettingsTab {
  readonly follows = 'cards';
  constructor(private readonly panel: SettingsPanel) {}

  /** A name that was typed, but not added yet. */
  get hasChanges(): boolean {
    return Boolean(UiElement.getValue('bankNameInput')?.trim());
  }

  get #cards(): CardLists {
    return this.panel.draft.cards;
  }

  onInit(): void {
    UiEvents.onClick('#addBankAccount', () => this.#addNewCard());
    UiEvents.onClick('.deleteFinanceCard', (_event, button) =>
      removeRow(button, 'bankNameInput', () => this.#deleteCard(button.dataset.name!, button.dataset.type as CardType)),
    );
    UiElement.onEvent('bankNameInput', 'keydown', 'Settings:addCard', () => this.#addNewCard(), { key: 'Enter' });
    UiElement.onEvent('bankNameInput', 'input', 'Settings:typeCard', () => this.panel.syncDirtyState());
  }

  render(): void {
    const { DEBIT, CREDIT } = this.#cards;
    for (const type of ['DEBIT', 'CREDIT'] as const) {
      const disabledReason = type === 'DEBIT' && DEBIT.length <= 1 ? 'minimum-debit-card' : '';
      const rows = this.#cards[type].map((name, index) => financeCard(index + 1, name, type, { disabledReason }));
      write(listIds[type], html`${rows}`);
    }
    const count = DEBIT.length + CREDIT.length;
    const summary = `${DEBIT.length} debit and ${CREDIT.length} credit account${count === 1 ? '' : 's'} available for transaction entry and filters.`;
    UiElement.getId('financeListSummary').text(count ? summary : 'Add a debit or credit account for your transactions.');
    UiElement.getId('financeDebitCount').text(DEBIT.length);
    UiElement.getId('financeCreditCount').text(CREDIT.length);
    document.getElementById('financeDebitEmptyState')!.hidden = DEBIT.length > 0;
    document.getElementById('financeCreditEmptyState')!.hidden = CREDIT.length > 0;
  }

  onClose(): void {
    UiElement.getId('bankNameInput').value('');
  }

  check(): boolean {
    if (this.hasChanges && !this.#addNewCard()) return false;
    return this.#keepsFundsOffCredit();
  }

  /** What a card has bought counts as paid while it is a debit card, and as owed from the moment it is a credit card. */
  async confirm(): Promise<boolean> {
    for (const name of this.#newCreditCards) {
      const debt = debtInLedger(name);
      if (debt > 0 && !(await this.#agreesToOwe(name, formatMoney(debt)))) return false;
    }
    return true;
  }

  get #newCreditCards(): string[] {
    const { CREDIT } = this.panel.draft.savedCards;
    return this.#cards.CREDIT.filter((name) => !CREDIT.includes(name));
  }

  #addNewCard(): boolean {
    const [nameField, typeField] = [UiElement.getId('bankNameInput'), UiElement.getId('typeOfCardAdded')];
    const name = nameField.value()?.trim() ?? '';
    const type = typeField.value() as CardType | '';
    if (markInvalid([!name && 'bankNameInput', !type && 'typeOfCardAdded']) || !type) return false;
    if ([...this.#cards.DEBIT, ...this.#cards.CREDIT].some((known) => key(known) === key(name))) {
      markInvalid(['bankNameInput']);
      showSettingsWarning(
        'Card Already Exists',
        `Each card needs a name of its own, such as “${name} ${type === 'CREDIT' ? 'Credit' : 'Debit'}”.`,
      );
      return false;
    }
    this.#edit((cards) => cards[type].push(name));
    nameField.value('').focus();
    return true;
  }

  async #deleteCard(name: string, type: CardType): Promise<void> {
    if (type === 'DEBIT' && this.#cards.DEBIT.length <= 1) return showRequiredDebitCardWarning();
    if (type === 'CREDIT' && !(await this.#agreesToLoseDebt(name))) return;
    this.#edit((cards) => (cards[type] = cards[type].filter((card) => card !== name)));
  }

  #edit(change: (cards: CardLists) => void): void {
    this.panel.draft.edit(({ cards }) => change(cards));
    this.render();
  }

  /** Lumeto takes the debts of its credit cards from the ledger; without the card there is none. */
  async #agreesToLoseDebt(name: string): Promise<boolean> {
    const reply = await this.panel.service.getCreditBalances().catch(() => null);
    const balances = reply?.cardBalances ?? FinancialState.CREDIT.CARD_BALANCES;
    const debt = balances.find((balance) => balance.name === name)?.amount ?? 0;
    if (debt <= 0) return true;
    return this.panel.ask({
      Eyebrow: 'Credit Card',
      Title: `Remove ${name}?`,
      Text: `You still owe ${formatMoney(debt)} on this card. Without it, Lumeto counts that debt as paid: what you have free to spend falls by ${formatMoney(debt)}.`,
      Yes: 'Remove Card',
      No: 'Keep Card',
    });
  }

  #agreesToOwe(name: string, debt: string): Promise<boolean> {
    return this.panel.ask({
      Eyebrow: 'Credit Card',
      Title: `Owe ${debt} on ${name}?`,
      Text: `Your ledger has ${debt} bought with this card. On a credit card that counts as debt, and what you have free to spend rises by as much. What you have paid off already, add as a credit repayment afterwards.`,
      Yes: 'Count As Debt',
      No: 'Go Back',
    });
  }

  /** What a fund paid for has left the main account, so no credit card may owe it as well. */
  #keepsFundsOffCredit(): boolean {
    const credit = new Set(this.#newCreditCards.map(key));
    const isUsed = FinancialState.TRANSACTION.LIST.some(
      ({ ledger, sinkingFund, card }) => ledger === 'Spending' && !['', 'none'].includes(key(sinkingFund)) && credit.has(key(card)),
    );
    if (!isUsed) return true;
    showSettingsWarning(
      'Debit Card Required',
      'Cards used by sinking fund spending must stay as debit cards. Clear the sinking fund from those transactions before moving the card to credit.',
      'error',
    );
    return false;
  }
}

/** What the card would owe for all that the ledger has of it. */
function debtInLedger(name: string): number {
  const rows = FinancialState.TRANSACTION.LIST.filter(({ card }) => card === name);
  return fromPence(rows.reduce((sum, row) => sum + debtOf(row), 0));
}

function showRequiredDebitCardWarning(): void {
  EventBus.emit('Notification:Show', {
    eyebrow: 'Finance',
    title: 'Debit Card Required',
    message:
      'This debit card cannot be removed because Lumeto needs at least one debit card to keep transaction entry and filters working.',
    tone: 'error',
  });
}
