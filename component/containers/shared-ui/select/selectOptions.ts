export interface CustomSelectOption {
  value: string;
  text: string;
  /** Stands at the right of the text. */
  detail: string;
  /** Drawn as the heading of a section, unless it is only unavailable now. */
  disabled: boolean;
  unavailable: boolean;
  selected: boolean;
  /** Can be the value, but is not offered in the list. */
  removed: boolean;
  /** Of a multiple select: stands for all, and so for no other. */
  exclusive: boolean;
  /** Keys joined by "+". */
  shortcut: string;
  /** Found by the search, not shown. */
  keywords: string;
  /** Something in it waits for the user. */
  attention: boolean;
}

export function optionElements(select: HTMLElement): HTMLOptionElement[] {
  return [...select.querySelectorAll('option')];
}

export function readOption(option: HTMLOptionElement): CustomSelectOption {
  const { detail = '', remove, exclusive, shortcut = '', keywords = '', attention, unavailable } = option.dataset;
  return {
    value: option.value,
    text: option.textContent.trim(),
    detail,
    disabled: option.hasAttribute('disabled'),
    unavailable: unavailable === 'true',
    selected: option.hasAttribute('selected') || option.selected,
    removed: remove === 'true',
    exclusive: exclusive === 'true',
    shortcut,
    keywords,
    attention: attention === 'true',
  };
}
