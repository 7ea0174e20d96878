import { getCreditActionLabels, isCashAdvance } from '#core/ledger/creditActions';
import { html, type Markup } from '#core/markup';
import type { BankImportBadge } from '#domain/ledger/entry';
import { bankImportRowPresentation } from './bankImport';
import { merchantIcons } from './icons';
import { creditRow } from './movementRows';
import { movedMoney, nothing, numberOf, type CreditRow, type TransactionRow } from './rowData';
import { dataAttributes, rowAttributes, RowMarkup } from './rowParts';
import { amountTone, transactRow } from './transactionRow';

/** A row of a group, wrapped to tell its kind, or bare. */
export type GroupItem = { transaction: TransactionRow } | { credit: CreditRow } | TransactionRow;

export function normaliseGroupItem(item: GroupItem | null | undefined): TransactionRow | null {
  if (!item) return null;
  if ('transaction' in item) return item.transaction;
  if (!('credit' in item)) return item;
  const { credit } = item;
  return {
    ledger: 'CreditRepay',
    ...credit,
    card: '',
    region: '',
    category: getCreditActionLabels(credit.action).label,
    isSpending: !isCashAdvance(credit.action),
  };
}

export function groupKey(date: string, firstKey: string): string {
  return `group_${date}_${firstKey}`;
}

/** The rows of one day and name as one that opens. */
export function transactionGroupRow(items: readonly GroupItem[], displayIndex: number | string): RowMarkup {
  const rows = items.map(normaliseGroupItem).filter((row) => row !== null);
  const first = normaliseGroupItem(items[0]);
  if (!first) return new RowMarkup(nothing, {});
  const { name, date, region = '', isSpending } = first;
  const pence = rows.reduce((sum, row) => sum + Math.round(numberOf(row.amount) * 100), 0);
  const amount = pence / 100;
  const key = groupKey(date, first.index);
  const categories = [...new Set(rows.map((row) => row.category))].filter(Boolean).join(', ');
  const imports = bankImportRowPresentation(rows.map((row): BankImportBadge | undefined => row.bankImport));
  const tone = amountTone(
    isSpending,
    rows.every((row) => row.brokerage),
  );
  const attributes = rowAttributes({ date, name, amount, card: first.card, category: first.category, region, index: key });
  const closed = html`<details class="rowContainer transactionGroupRow${imports.className}"${attributes}${imports.dataAttribute}${dataAttributes({ 'transaction-group-size': rows.length })}>
<summary class="mainTransactionRow transactionGroupSummary">
<div class="merchantsContainer"><span class="idList transactionGroupIndex"><span class="transactionGroupIndexCollapsed">${displayIndex}</span><span class="transactionGroupIndexOpen"></span></span>${merchantIcons(name, key, region)}<div class="rowTexts"><span class="editName" title="${name}">${name}</span><span class="rowCaption">${categories}</span></div></div>
<div class="transactionAmount"><div class="editAmount"><span class="transactionAmountLabels">${groupIndicator(rows.length)}</span><span class="amount${tone}">${movedMoney(isSpending ? '-' : '+', amount)}</span></div></div>
</summary>
<div class="transactionGroupRows"><div class="transactionGroupRowsInner"></div></div>
</details>`;
  return new RowMarkup(closed, { rows: () => html`${items.map(groupChildRow)}` });
}

export function groupIndicator(size: number): Markup {
  return html`<span class="transactionGroupIndicator badge">Group ${size}</span>`;
}

/** Its number is a placeholder until the group opens. */
export function groupChildRow(item: GroupItem): RowMarkup {
  if (!('credit' in item)) {
    const entry = 'transaction' in item ? item.transaction : item;
    return transactRow({ ...entry, displayIndex: entry.index });
  }
  const { index, amount, name, date, id, action, bankImport, optimistic } = item.credit;
  return creditRow(index, amount, name, date, id, index, action, bankImport, optimistic === true);
}
