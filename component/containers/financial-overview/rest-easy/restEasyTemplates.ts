import { html, type Markup } from '#core/markup';

interface RestEasyRow {
  /** None leaves the text as it is. */
  colour?: string;
  index: number;
  name: string;
  date: string;
  amount: string;
  /** The list that the row can be deleted from. */
  list: string;
}

/** The reserve's movements as rows of a list. */
export const RestEasyTemplates = {
  rowHeader(): Markup {
    return html`<div class="restEasyRow caption"><span></span><span>Name</span><span>Amount</span><span>Date</span><span></span></div>`;
  },

  row({ colour, index, name, date, amount, list }: RestEasyRow): Markup {
    const style = colour ? html` style="color: ${colour}"` : null;
    return html`<div class="restEasyRow">
      <span class="muted">${index}</span>
      <span class="truncate">${name}</span>
      <span${style}>${amount}</span>
      <span class="muted">${date}</span>
      <button class="button-icon" type="button" aria-label="Delete" data-delete="${list}" data-date="${date}" data-source="${name}" data-amount="${amount}">
        <i class="icon-trash-2"></i>
      </button>
    </div>`;
  },
};
