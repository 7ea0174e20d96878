import { UiElement } from '#core/element';
import { titleCase } from '#core/markup';
import { UserState } from '#core/userState';
import type { BankConnectionHelper } from './bankConnectionHelper';
import { refuseField } from './fieldMessages';
import { onboardingTemplates, type CardType } from './onboardingTemplates';

const isCardType = (value: unknown): value is CardType => value === 'CREDIT' || value === 'DEBIT';

/** The cards and accounts that the user spends with. */
export class AccountList {
  /** Never used again after its row has gone. */
  private cardIndex = 1;

  constructor(
    private readonly bankConnection: BankConnectionHelper,
    private readonly warn: (title: string, message: string) => void,
  ) {}

  addBankAccount(): void {
    const nameField = UiElement.getId<HTMLInputElement>('OB_bankName');
    const typeField = UiElement.getId('OB_typeOfCard');
    const name = titleCase(nameField.value()?.trim() ?? '');
    const type = typeField.value();
    if (!isCardType(type)) refuseField('OB_typeOfCard', 'Choose whether it is a credit or a debit account.');
    if (!name) refuseField('OB_bankName', 'Enter the name of the bank or card.');
    if (!name || !isCardType(type)) return;
    if (UserState.CARDS.ALL.includes(name)) {
      refuseField('OB_bankName', 'You have added this account already.');
      return this.warn('Card Already Exists', 'Card names must be unique so Lumeto can keep transaction filters clear.');
    }
    UiElement.getId('OB_CardRowList').appendHtml(onboardingTemplates.card(type, name, this.cardIndex));
    this.cardIndex += 1;
    UserState.CARDS[type].push(name);
    nameField.value('').focus();
    typeField.value('');
    this.syncBankAccountList();
    document.querySelector('#OB_CardRowList > :last-child')?.scrollIntoView({ block: 'nearest' });
  }

  deleteBankCard({ dataset }: HTMLElement): void {
    const { ob_card_id: id, ob_card_type: type, ob_card_name: name } = dataset;
    if (!id || !name || !isCardType(type)) return;
    for (const row of document.querySelectorAll(`[data-ob_card_id="${CSS.escape(id)}"]`)) row.remove();
    const position = UserState.CARDS[type].indexOf(name);
    if (position >= 0) UserState.CARDS[type].splice(position, 1);
    this.bankConnection.forgetCard(Number(id), name);
    this.syncBankAccountList();
    document.getElementById('OB_bankName')?.focus();
  }

  syncBankAccountList(): void {
    const hasCards = UserState.CARDS.ALL.length > 0;
    UiElement.getId('OB_bankEmptyState').boolToggle(!hasCards);
    UiElement.getId('OB_CardRowList').boolToggle(hasCards, 'grid');
    this.bankConnection.syncConnectionLimit();
  }
}
