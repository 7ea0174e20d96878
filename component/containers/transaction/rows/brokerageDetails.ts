import { html, type Markup } from '#core/markup';
import type { BrokerageRecord } from '#domain/ledger/entry';
import { nothing } from './rowData';
import { detailLabel } from './rowParts';

type Row = BrokerageRecord['rows'][number];

const NOTE = 'Purchase history';
const PURCHASE_FIELD = /^Purchase (\d+): (.+)$/;

/** The fields of a purchase in the order they are shown, with the words shown. */
const KNOWN_FIELDS = new Map([
  ['Trade date', 'Purchase date'],
  ['Settlement date', 'Settlement date'],
  ['Shares bought', 'Shares bought'],
  ['Purchase price per share', 'Price per share'],
  ['Trade amount', 'Purchase amount'],
  ['Fees', 'Fees'],
  ['Currency', 'Currency'],
  ['FX rate', 'FX rate'],
]);

/** The block "Trade Details" of a brokerage's row; it is filled anew from the server when it first opens. */
export function brokerageDetails(brokerage: BrokerageRecord | null | undefined, index = ''): Markup {
  if (!brokerage?.id) return nothing;
  const bodyId = `brokerage-trade-${index || brokerage.id}`;
  return html`<div class="brokerageTradeDetails">
<button type="button" class="brokerageBranchHeader brokerageTradeToggle" aria-expanded="false" aria-controls="${bodyId}"><span>Trade Details</span><i class="icon-down"></i></button>
<div id="${bodyId}" class="brokerageTradeBody" aria-hidden="true" inert><div class="brokerageTradeClip"><div class="brokerageTradeBranch">
<div data-brokerage-details="${brokerage.id}">${brokerageDetailRows(brokerage.rows)}<p class="brokerageDetailStatus" role="status"></p></div>
${brokeragePurchases(brokerage)}
</div></div></div>
</div>`;
}

export function brokerageDetailRows(rows: readonly Row[] = []): Markup {
  return html`${rows
    .filter(({ label }) => label !== NOTE && !PURCHASE_FIELD.test(label))
    .map(({ label, value }) => detailLabel(label, value, 'brokerageDetail'))}`;
}

export function brokeragePurchases({ id, rows }: BrokerageRecord): Markup {
  const panel = brokeragePurchaseHistory(rows);
  return html`<div class="brokeragePurchaseHistory" data-brokerage-purchases="${id}"${panel.text ? nothing : html` hidden`}>${panel}</div>`;
}

export function brokeragePurchaseHistory(rows: readonly Row[] = []): Markup {
  const note = rows.find(({ label }) => label === NOTE)?.value ?? '';
  const purchases = readPurchases(rows);
  if (purchases.length === 0 && !note) return nothing;
  const fields = shownFields(purchases);
  return html`<div class="brokeragePurchasePanel">
<div class="brokerageBranchHeader brokeragePurchaseHeading"><span>Purchase History</span>${purchases.length > 0 ? pager(purchases.length) : nothing}</div>
<div class="brokeragePurchaseBody">${purchases.map(
    (purchase, position) =>
      html`<div class="brokeragePurchasePage"${position > 0 ? html` hidden` : nothing}>${fields.map((field) =>
        detailLabel(KNOWN_FIELDS.get(field) ?? field, purchase.get(field) || 'Not recorded', 'brokerageDetail'),
      )}</div>`,
  )}${note ? html`<p class="brokeragePurchaseNote">${note}</p>` : nothing}</div>
</div>`;
}

/** In the order in which their numbers first appear. */
function readPurchases(rows: readonly Row[]): Map<string, string>[] {
  const purchases = new Map<string, Map<string, string>>();
  for (const { label, value } of rows) {
    const [, number, field] = PURCHASE_FIELD.exec(label) ?? [];
    if (!number) continue;
    const purchase = purchases.get(number) ?? new Map<string, string>();
    purchases.set(number, purchase.set(field, value));
  }
  return [...purchases.values()];
}

function shownFields(purchases: readonly Map<string, string>[]): string[] {
  const present = new Set(purchases.flatMap((purchase) => [...purchase.keys()]));
  return [...[...KNOWN_FIELDS.keys()].filter((field) => present.has(field)), ...[...present].filter((field) => !KNOWN_FIELDS.has(field))];
}

function pager(count: number): Markup {
  const arrow = (step: -1 | 1, label: string, isDisabled: boolean): Markup =>
    html`<button type="button" class="brokeragePurchaseArrow" data-purchase-step="${step}" aria-label="${label}" aria-disabled="${isDisabled}"><i class="icon-arrow-right"></i></button>`;
  return html`<div role="group" aria-label="Purchase navigation">${arrow(-1, 'Previous purchase', true)}<span class="brokeragePurchaseCount" role="status" aria-atomic="true">1 of ${count}</span>${arrow(1, 'Next purchase', count === 1)}</div>`;
}
