import { UiElement } from '#core/elements/element';
import { titleCase } from '#core/markup';
import { UserState } from '#core/state/userState';
import type { CardLists } from '#domain/config';
import type { BankConnectionHelper } from './banks/bankConnectionHelper';
import { refuseField } from './fieldMessages';
import { onboardingTemplates, type CardType } from './onboardingTemplates';
import { setupDraft } from './setupDraft';
import { settleWarnings, warn } from './warnings';

const isCardType = (value: unknown): value is CardType => value === 'CREDIT' || value === 'DEBIT';

/** The cards and accounts that the user spends with. */
export class AccountList {
  /** Never used again after its row has gone. */
  private cardIndex = 1;

  constructor(private readonly bankConnection: BankConnectionHelper) {}

  /** Takes up the cards of a set-up that was left midway. */
  resume({ DEBIT, CREDIT }: CardLists): void {
    for (const name of DEBIT) this.append('DEBIT', name);
    for (const name of CREDIT) this.append('CREDIT', name);
  }

  addBankAccount(): void {
    const nameField = UiElement.getId<HTMLInputElement>('OB_bankName');
    const typeField = UiElement.getId('OB_typeOfCard');
    const name = titleCase(nameField.value()?.trim() ?? '');
    const type = typeField.value();
    if (!isCardType(type)) refuseField('OB_typeOfCard', 'Choose whether it is a credit or a debit account.');
    if (!name) refuseField('OB_bankName', 'Enter the name of the bank or card.');
    if (!name || !isCardType(type)) return;
    if (UserState.CARDS.ALL.includes(name)) {
      refuseField(
        'OB_bankName',
        `You have added this account already. Call another one “${name} ${type === 'CREDIT' ? 'Credit' : 'Debit'}”, say.`,
      );
      return warn('Card Already Exists', 'Card names must be unique so Lumeto can keep transaction filters clear.');
    }
    settleWarnings();
    this.append(type, name);
    nameField.value('').focus();
    typeField.value('');
    this.syncBankAccountList();
    document.querySelector('#OB_CardRowList > :last-child')?.scrollIntoView({ block: 'nearest' });
  }

  /** Takes up an account that was typed and not added yet; false when it can't be. */
  addTyped(): boolean {
    const isTyped = () => Boolean(UiElement.getId('OB_bankName').value()?.trim());
    if (isTyped()) this.addBankAccount();
    return !isTyped();
  }

  deleteBankCard({ dataset }: HTMLElement): void {
    const { ob_card_id: id, ob_card_type: type, ob_card_name: name } = dataset;
    if (!id || !name || !isCardType(type)) return;
    const row = document.querySelector(`.OB_cardRow[data-ob_card_id="${CSS.escape(id)}"]`);
    const neighbour = row?.nextElementSibling ?? row?.previousElementSibling;
    row?.remove();
    const position = UserState.CARDS[type].indexOf(name);
    if (position >= 0) UserState.CARDS[type].splice(position, 1);
    void this.bankConnection.forgetCard(Number(id), name);
    this.syncBankAccountList();
    (neighbour?.querySelector<HTMLElement>('.OB_cardRowDelete') ?? document.getElementById('OB_bankName'))?.focus();
  }

  syncBankAccountList(): void {
    const hasCards = UserState.CARDS.ALL.length > 0;
    UiElement.getId('OB_bankEmptyState').boolToggle(!hasCards);
    UiElement.getId('OB_CardRowList').boolToggle(hasCards, 'grid');
    this.bankConnection.cards.syncConnectionLimit();
    const { DEBIT, CREDIT } = UserState.CARDS;
    setupDraft.note({ cards: { DEBIT, CREDIT } });
  }

  private append(type: CardType, name: string): void {
    UiElement.getId('OB_CardRowList').appendHtml(onboardingTemplates.card(type, name, this.cardIndex));
    this.cardIndex += 1;
    UserState.CARDS[type].push(name);
  }
}
