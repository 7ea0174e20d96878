import { encodeDataValue, html, normaliseName, truncate, type Markup } from '#core/markup';
import { UserState } from '#core/state/userState';
import { isBaselineIncome, type LedgerKind } from '#domain/ledger/entry';
import { bankImportDetail, bankImportRowPresentation } from './bankImport';
import { brokerageDetails } from './brokerageDetails';
import { dpaHover, sinkingFund } from './fundAndDpaBadges';
import { merchantIcons, resolvedMerchantHash } from './icons';
import { offeredActions } from './rowActions';
import { movedMoney, nothing, type Allocation, type RowData, type TransactionRow } from './rowData';
import {
  dataAttributes,
  deleteMenuButton,
  detailLabel,
  editMenuButton,
  listRow,
  menuButton,
  rowAttributes,
  viewDetails,
  type RowMarkup,
} from './rowParts';
import { subscriptionIndicator, subscriptionMenuActions, trackSubscriptionButtons } from './subscriptionBadge';

/** A spending or income row. */
export function transactRow(entry: TransactionRow): RowMarkup {
  const row: RowData = entry;
  const { name, index, region = '', category, card, isSpending } = row;
  const imports = bankImportRowPresentation(entry.bankImport);
  const isOpening = isBaselineIncome({ ...row, ledger: ledgerOf(row) });
  return listRow({
    index,
    displayIndex: entry.displayIndex,
    classes: imports.className,
    attributes: [
      rowAttributes({ date: row.date, name, amount: row.amount, card, category, region, index, 'sinking-fund': row.sinkingFund }),
      imports.dataAttribute,
    ],
    icon: merchantIcons(name, index, region),
    name: isOpening ? 'Baseline' : name,
    // Money that came in has one only where it came onto a credit card, and not into the main account.
    caption: isOpening ? 'Opening balance' : [category, card].filter(Boolean).join(' · '),
    badges: [
      sinkingFund(entry.sinkingFundColour, row.sinkingFund),
      isSpending ? subscriptionIndicator(entry.subscription, row) : nothing,
      dpaHover(entry.dpa, name),
    ],
    amount: movedMoney(isSpending || row.amount < 0 ? '-' : '+', Math.abs(row.amount)),
    // An account that was overdrawn at first is no money in.
    tone: row.amount < 0 ? '' : amountTone(isSpending, Boolean(row.brokerage)),
    menu: () => [
      viewDetails(index),
      trackSubscriptionButtons(row, entry.dpa, entry.subscription),
      isSpending ? subscriptionMenuActions(row, entry.subscription) : nothing,
      editButton(row, entry.dpa),
      deleteButton(row, entry.dpa),
      reportButton({ name, region, imageHash: resolvedMerchantHash(name, region) }),
    ],
    details: () => labels(row),
  });
}

/** Money in stands out; spending does only where it lowers investments. */
export function amountTone(isSpending: boolean, isBrokerage: boolean): string {
  if (!isSpending) return ' positive';
  return isBrokerage ? ' negative' : '';
}

function ledgerOf({ isSpending }: Pick<RowData, 'isSpending'>): LedgerKind {
  return isSpending ? 'Spending' : 'Income';
}

export function labels(row: RowData): Markup {
  const { brokerage, isSpending } = row;
  return html`${[
    detailLabel('Ledger', ledgerOf(row), 'editLedger'),
    detailLabel('Category', row.category, 'editCategory'),
    (isSpending || row.card) && !brokerage ? detailLabel('Card', row.card, 'editCard') : nothing,
    brokerage ? nothing : detailLabel('Region', row.region, 'editRegion'),
    row.sinkingFund ? detailLabel('Sinking Fund', row.sinkingFund, 'editSinkingFund') : nothing,
    detailLabel('Date', row.date, 'editDate'),
    formatWebsite(row.name, row.index),
    row.description ? detailLabel('Description', row.description, 'editDescription txDetailsDataDesc') : nothing,
    bankImportDetail(row.bankImport),
    brokerageDetails(brokerage, row.index),
  ]}`;
}

/** Opens the merchant's site when clicked. */
export function formatWebsite(name: string, index: string): Markup {
  const merchant = normaliseName(name);
  const website = Object.hasOwn(UserState.MERCHANT_ICONS, merchant) ? UserState.MERCHANT_ICONS[merchant].website : '';
  if (!website) return nothing;
  const attributes = dataAttributes({ merchant, website, hide_website: index });
  return html`<div class="transactionDetail txWebsite"${attributes}><div class="transactionDetailsContainer"><span class="txDetailsLabel">Website</span><span class="txDetailsData">${truncate(website, 40)}</span></div></div>`;
}

/** Instalments are changed only as a whole, by deleting their purchase. */
export function editButton(row: RowData, dpa?: Allocation): Markup {
  if (row.optimistic || dpa?.isDpa) return nothing;
  return editMenuButton({
    name: row.name,
    amount: row.amount,
    date: row.date,
    category: row.category,
    card: row.card,
    region: row.region,
    description: encodeDataValue(row.description ?? ''),
    brokerage: Boolean(row.brokerage),
    'sinking-fund': row.sinkingFund,
    flow: ledgerOf(row),
    index: row.index,
    db_id: row.id,
  });
}

export function deleteButton(row: RowData, dpa?: Allocation): Markup {
  if (row.optimistic || row.brokerage || isBaselineIncome({ ...row, ledger: ledgerOf(row) })) return nothing;
  const values = {
    name: row.name,
    amount: row.amount,
    date: row.date,
    card: row.card,
    region: row.region,
    category: row.category,
    is_dpa: dpa?.isDpa,
    dpa_total: dpa?.total,
    db_id: (dpa?.isDpa && dpa.parentId) || row.id,
    flow: ledgerOf(row),
    'sinking-fund': row.sinkingFund,
  };
  return deleteMenuButton(values, dpa?.isDpa ? 'Delete All' : 'Delete');
}

export function reportButton({ name, region, imageHash }: { name: string; region?: string; imageHash?: string | false }): Markup {
  if (!imageHash || !region || !offeredActions.has('report')) return nothing;
  return menuButton('Report Icon', 'icon-warning', 'reportMerchantImage', dataAttributes({ name, region, image_hash: imageHash }));
}
