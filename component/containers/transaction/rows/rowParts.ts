import { html, type Markup, type MarkupValue } from '#core/markup';
import { nothing, type RowIdentity } from './rowData';

/** One line of a row's details. In-row editing finds its place by the classes. */
export function detailLabel(label: MarkupValue, value: MarkupValue, classes = ''): Markup {
  return html`<div class="transactionDetail ${classes}"><div class="transactionDetailsContainer"><span class="txDetailsLabel">${label}</span><span class="txDetailsData">${value}</span></div></div>`;
}

export interface MenuButton {
  label: string;
  icon: string;
  classes?: string;
  attributes?: Markup;
}

export function menuButton({ label, icon, classes = '', attributes = nothing }: MenuButton): Markup {
  return html`<button type="button" class="${classes ? `${classes} ` : ''}menuItem menu-item"${attributes}><i class="${icon}"></i><span>${label}</span></button>`;
}

export function viewDetails(index: string): Markup {
  return html`<button type="button" class="menuItem menu-item transactionDropdownToggle" data-transaction_id="${index}"><i class="icon-bar-graph"></i><span>View Details</span></button>`;
}

/** The `data-` attributes of a button or row; names with the form that their readers expect. */
export function dataAttributes(values: Record<string, string | number | boolean | null | undefined>): Markup {
  return html`${Object.entries(values).map(([name, value]) => html` data-${name}="${value ?? ''}"`)}`;
}

/** A row's own attributes carry "row_" before their value, so that no search for a button's finds them. */
export function rowAttributes(values: Record<string, string | number | null | undefined>): Markup {
  return dataAttributes(Object.fromEntries(Object.entries(values).map(([name, value]) => [name, `row_${value ?? ''}`])));
}

export interface RowParts extends RowIdentity {
  classes?: string;
  attributes: MarkupValue;
  icon: Markup;
  name: string;
  /** The quiet line under the name. */
  caption?: string;
  amountClasses?: string;
  badges: MarkupValue;
  amount: MarkupValue;
  tone?: string;
  menu: MarkupValue;
  details: MarkupValue;
}

/** The shape that every single row shares: main line, menu, and details that open below. */
export function listRow(row: RowParts): Markup {
  const { index, displayIndex = index, classes = '', caption = '', amountClasses = '', tone = '' } = row;
  return html`<div class="rowContainer${classes}"${row.attributes}>
<div class="mainTransactionRow">
<div class="merchantsContainer"><span class="idList">${displayIndex}</span>${row.icon}<div class="rowTexts"><span class="editName">${row.name}</span>${caption ? html`<span class="rowCaption">${caption}</span>` : nothing}</div></div>
<div class="transactionAmount"><div class="editAmount${amountClasses}"><span class="transactionAmountLabels">${row.badges}</span><span class="amount${tone}">${row.amount}</span></div><i class="icon-down rowDropDownMenuIcon" data-transaction_menu_id="${index}" role="button" tabindex="0" aria-label="Actions for ${row.name}" aria-haspopup="menu" aria-expanded="false"></i><div class="rowDropDownMenu menu" data-transaction_menu="${index}">${row.menu}</div></div>
</div>
<div class="transactionDropdown" data-transaction_dropdown="${index}"><div class="transactionDetails" data-transaction_details="${index}">${row.details}</div></div>
</div>`;
}

/** A small sign beside the amount with a card that explains it. */
export function indicator(kind: string, label: string, eyebrow: string, title: string): Markup {
  return html`<span class="subscriptionIndicator ${kind}"><span class="subscriptionIndicatorLabel badge">${label}</span><span class="subscriptionIndicatorHover hover-card"><span class="hoverEyebrow">${eyebrow}</span><span class="hoverTitle">${title}</span></span></span>`;
}
