import { getCreditActionLabels, isCashAdvance, normaliseCreditAction } from '#core/ledger/creditActions';
import { html, type Markup, type MarkupValue } from '#core/markup';
import { restEasyMovementLabel, type BankImportBadge, type CreditAction } from '#domain/ledger/entry';
import { bankImportDetail, bankImportRowPresentation } from './bankImport';
import { creditCardIcon, restEasyIcon } from './icons';
import { money, movedMoney, nothing, numberOf, type CreditRow } from './rowData';
import { deleteMenuButton, detailLabel, editMenuButton, indicator, listRow, rowAttributes, viewDetails, type RowMarkup } from './rowParts';

const EMERGENCY_FUND = 'Emergency Fund';

/** Money between the user and a credit card. */
export function creditRow(
  index: string,
  amount: number,
  name: string,
  date: string,
  id: number | string = '',
  displayIndex: number | string = index,
  creditAction: CreditAction = 'repayment',
  bankImport: BankImportBadge | null = null,
  optimistic = false,
): RowMarkup {
  const action = normaliseCreditAction(creditAction);
  const imports = bankImportRowPresentation(bankImport);
  return listRow({
    index,
    displayIndex,
    classes: imports.className,
    attributes: [rowAttributes({ date, amount, name, index }), imports.dataAttribute],
    icon: creditCardIcon(name),
    name,
    caption: getCreditActionLabels(action).label,
    badges: creditMovementIndicator(action),
    amount: movedMoney(isCashAdvance(action) ? '+' : '-', amount),
    menu: () => creditMenu({ index, amount, name, date, id, action, optimistic }),
    details: () => creditLabels(name, date, action, bankImport),
  });
}

type CreditMovement = Pick<CreditRow, 'index' | 'amount' | 'name' | 'date' | 'action' | 'optimistic'> & { id?: number | string };

function creditMenu({ index, amount, name, date, id = '', action, optimistic }: CreditMovement): MarkupValue {
  const movement = { amount, date, name, flow: 'CreditRepay', credit_action: normaliseCreditAction(action), db_id: id };
  return [viewDetails(index), optimistic ? nothing : [editMenuButton({ ...movement, index }), deleteMenuButton(movement)]];
}

/** What a card owed on a day. */
export function amountOwedRow(row: CreditMovement): RowMarkup {
  const { index, amount, name, date } = row;
  const caption = amount < 0 ? 'In your favour on this day' : 'Owed on this day';
  return listRow({
    index,
    attributes: rowAttributes({ date, amount, name, index }),
    icon: creditCardIcon(name),
    name,
    caption,
    badges: nothing,
    amount: money(Math.abs(amount)),
    menu: () => creditMenu(row),
    details: () => [
      detailLabel('Ledger', 'Amount Owed', 'editLedger'),
      detailLabel('Card', name, 'editCard'),
      detailLabel('Date', date, 'editDate'),
    ],
  });
}

export function creditLabels(
  card: string,
  date: string,
  creditAction: CreditAction = 'repayment',
  bankImport: BankImportBadge | null = null,
): Markup {
  return html`${[
    detailLabel('Ledger', getCreditActionLabels(creditAction).label, 'editLedger'),
    detailLabel('Card', card, 'editCard'),
    detailLabel('Date', date, 'editDate'),
    bankImportDetail(bankImport),
  ]}`;
}

export function creditMovementIndicator(creditAction: CreditAction = 'repayment'): Markup {
  const { badge, label } = getCreditActionLabels(creditAction);
  return indicator(isCashAdvance(creditAction) ? 'is-cash-advance' : 'is-repayment', badge, 'Ledger type', label);
}

interface RestEasyRow {
  index: string;
  id?: number | string;
  amount: number;
  name?: string;
  date: string;
  displayIndex?: number | string;
  optimistic?: boolean;
}

/** Money into or out of the reserve. */
export function restEasyRow(entry: RestEasyRow): RowMarkup {
  const { index, id, date, displayIndex = index, optimistic = false } = entry;
  const amount = numberOf(entry.amount);
  const name = entry.name || EMERGENCY_FUND;
  const isWithdrawal = amount < 0;
  const label = restEasyMovementLabel(name, amount);
  return listRow({
    index,
    displayIndex,
    classes: ' restEasyTransactionRow',
    attributes: rowAttributes({ date, amount, name: 'Rava Devi', index }),
    icon: restEasyIcon(),
    name: 'Rava Devi',
    caption: label,
    amountClasses: ' restEasyMovementAmount',
    badges: restEasyMovementIndicator(name, amount),
    amount: html`<i class="${isWithdrawal ? 'icon-arrow-down' : 'icon-arrow-up'} restEasyMovementArrow"></i>${money(Math.abs(amount))}`,
    menu: () => [viewDetails(index), optimistic ? nothing : deleteMenuButton({ amount, date, name, flow: 'RestEasy', db_id: id })],
    details: () => [
      detailLabel('Ledger', 'Rava Devi', 'editLedger'),
      detailLabel('Movement', label, 'editCategory'),
      detailLabel('Type', name, 'editCategory'),
      detailLabel('Flow', isWithdrawal ? 'Withdraw' : 'Deposit', 'editCard'),
      detailLabel('Date', date, 'editDate'),
    ],
  });
}

export function restEasyMovementIndicator(name: string, amount: number): Markup {
  return indicator('is-rest-easy', 'RE', 'Rava Devi', restEasyMovementLabel(name, amount));
}
