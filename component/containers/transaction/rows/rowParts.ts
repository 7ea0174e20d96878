import { html, Markup, type MarkupValue } from '#core/markup';
import { offeredActions } from './rowActions';
import { nothing, type RowIdentity } from './rowData';

/** What a row holds until it is opened: its menu, its details, and a group its rows. */
export type RowContents = Partial<Record<'menu' | 'details' | 'rows', () => Markup>>;

/** A row as the list shows it. Of thousands that scroll past few are opened, so only then are their contents written. */
export class RowMarkup extends Markup {
  constructor(
    { text }: Markup,
    readonly contents: RowContents,
  ) {
    super(text);
  }
}

/** One line of a row's details. In-row editing finds its place by the classes. */
export function detailLabel(label: MarkupValue, value: MarkupValue, classes = ''): Markup {
  return html`<div class="transactionDetail ${classes}"><div class="transactionDetailsContainer"><span class="txDetailsLabel">${label}</span><span class="txDetailsData">${value}</span></div></div>`;
}

export function menuButton(label: string, icon: string, classes: string, attributes: Markup): Markup {
  return html`<button type="button" class="${classes} menuItem menu-item"${attributes}><i class="${icon}"></i><span>${label}</span></button>`;
}

type Values = Record<string, string | number | boolean | null | undefined>;

export function editMenuButton(row: Values): Markup {
  return offeredActions.has('edit') ? menuButton('Edit', 'icon-edit', 'editRow', dataAttributes(row)) : nothing;
}

export function deleteMenuButton(row: Values, label = 'Delete'): Markup {
  return menuButton(label, 'icon-clear', 'deleteSpendingRow', dataAttributes(row));
}

export function viewDetails(index: string): Markup {
  return menuButton('View Details', 'icon-bar-graph', 'transactionDropdownToggle', dataAttributes({ transaction_id: index }));
}

/** The `data-` attributes of a button or row; names with the form that their readers expect. */
export function dataAttributes(values: Values): Markup {
  return html`${Object.entries(values).map(([name, value]) => html` data-${name}="${value ?? ''}"`)}`;
}

/** A row's own attributes carry "row_" before their value, so that no search for a button's finds them. */
export function rowAttributes(values: Record<string, string | number | null | undefined>): Markup {
  return dataAttributes(Object.fromEntries(Object.entries(values).map(([name, value]) => [name, `row_${value ?? ''}`])));
}

interface RowParts extends RowIdentity {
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
  /** For the name of its menu's button, where its own doesn't tell it from others. */
  heardName?: string;
  menu: () => MarkupValue;
  details: () => MarkupValue;
}

/** The shape that every single row shares: main line, menu, and details that open below. */
export function listRow(row: RowParts): RowMarkup {
  const { index, displayIndex = index, classes = '', caption = '', amountClasses = '', tone = '', heardName = row.name } = row;
  const closed = html`<div class="rowContainer${classes}"${row.attributes}>
<div class="mainTransactionRow">
<div class="merchantsContainer"><span class="idList">${displayIndex}</span>${row.icon}<div class="rowTexts"><span class="editName" title="${row.name}">${row.name}</span>${caption ? html`<span class="rowCaption">${caption}</span>` : nothing}</div></div>
<div class="transactionAmount"><div class="editAmount${amountClasses}"><span class="transactionAmountLabels">${row.badges}</span><span class="amount${tone}">${row.amount}</span></div><i class="icon-down rowDropDownMenuIcon" data-transaction_menu_id="${index}" role="button" tabindex="0" aria-label="Actions for ${heardName}" aria-haspopup="menu" aria-expanded="false"></i><div class="rowDropDownMenu menu" data-transaction_menu="${index}"></div></div>
</div>
<div class="transactionDropdown" data-transaction_dropdown="${index}"><div class="transactionDetails" data-transaction_details="${index}"></div></div>
</div>`;
  return new RowMarkup(closed, { menu: () => html`${row.menu()}`, details: () => html`${row.details()}` });
}

/** A small sign beside the amount with a card that explains it. */
export function indicator(kind: string, label: string, eyebrow: string, title: string): Markup {
  return html`<span class="subscriptionIndicator ${kind}"><span class="subscriptionIndicatorLabel badge">${label}</span><span class="subscriptionIndicatorHover hover-card"><span class="hoverEyebrow">${eyebrow}</span><span class="hoverTitle">${title}</span></span></span>`;
}
