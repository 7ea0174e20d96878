/*
 * Builds the markup of a custom select in two parts: a fixed shell with the trigger, and a list
 * rendered from the options. listMarkup turns the options into rows through optionMarkup, which
 * draws on labelMarkup and shortcutMarkup for what stands inside a row. The id handed to
 * listMarkup ties the search field, the list and its rows together.
 */
import { Platform } from '#core/constants';
import { html, type Markup } from '#core/markup';
import type { CustomSelectOption } from './selectOptions';

/**
 * The trigger names the hidden echo list through aria-controls, so the two ids have to stay in
 * step.
 */
export const customSelectTemplate = html`
  <div class="select-container">
    <div class="select-trigger" tabindex="0" role="combobox" aria-expanded="false" aria-haspopup="listbox" aria-controls="echo">
      <span class="select-value"></span>
      <span class="arrow" aria-hidden="true"></span>
    </div>
    <div class="select-echo" id="echo" role="listbox" hidden>
      <div id="echo-0" role="option"></div>
      <div id="echo-1" role="option"></div>
    </div>
    <div class="select-dropdown"></div>
  </div>
`;

const searchMarkup = (listId: string) => html`
  <div class="select-search">
    <input
      type="text"
      role="combobox"
      aria-expanded="true"
      aria-controls="${listId}"
      class="select-search-input"
      placeholder="Search..."
      aria-label="Search options"
      inputmode="search"
      autocomplete="off"
      spellcheck="false"
    />
  </div>
`;

interface ListTraits {
  id: string;
  label: string;
  multiple: boolean;
  needsSearch: boolean;
}

export function listMarkup(options: readonly CustomSelectOption[], { id, label, multiple, needsSearch }: ListTraits): Markup {
  // A removed option leaves null instead of being filtered out first, so that the index still
  // points into the full array: with the second of three removed, the rows carry 0 and 2.
  const rows = options.map((option, index) => (option.removed ? null : optionMarkup(option, index, id)));
  return html`
    ${needsSearch ? searchMarkup(id) : null}
    <div class="select-options" id="${id}" role="listbox" aria-label="${label}" aria-multiselectable="${multiple}">${rows}</div>
    <p class="select-empty" role="status"></p>
  `;
}

const keyLabels: Record<string, string> = {
  mod: Platform.CONTROL_KEY,
  ctrl: 'CTRL',
  control: 'CTRL',
  cmd: '⌘',
  command: '⌘',
  shift: 'Shift',
};

function keyMarkup(token: string): Markup {
  // Named keys are found whatever their case. Of the rest, a single character is put in capitals
  // and a longer token stays as written: "b" becomes "B", "Enter" stays.
  const label = keyLabels[token.toLowerCase()] ?? (token.length === 1 ? token.toUpperCase() : token);
  // Tests the finished label, not the token, so "b" and "7" count as single while "⌘" doesn't.
  const size = /^[A-Z\d]$/.test(label) ? html` data-shortcut-token-size="single"` : null;
  return html`<kbd class="select-shortcut-key"${size}>${label}</kbd>`;
}

function shortcutMarkup(shortcut: string): Markup {
  const keys = shortcut
    .split('+')
    .map((token) => token.trim())
    .filter(Boolean)
    .map(keyMarkup);
  // Puts a plus before each key but the first: "mod+b" gives key, plus, key.
  const joined = keys.flatMap((key, index) => (index === 0 ? [key] : [html`<span class="select-shortcut-plus">+</span>`, key]));
  return html`<span class="select-option-shortcut" aria-hidden="true">${joined}</span>`;
}

export function labelMarkup({ text, detail }: CustomSelectOption): Markup {
  return detail ? html`<span class="select-option-text">${text}</span> <span class="select-option-detail">${detail}</span>` : html`${text}`;
}

function optionMarkup(option: CustomSelectOption, index: number, listId: string): Markup {
  const { value, detail, disabled, unavailable, shortcut } = option;
  // Conditions that don't hold leave false or an empty text here, which the filter below drops. An
  // option that is only unavailable gets the class but no aria-disabled.
  const kinds = ['select-option', shortcut ? 'has-shortcut' : 'has-no-shortcut', disabled && 'disabled', unavailable && 'unavailable'];
  const classes = kinds.filter(Boolean).join(' ');
  return html`
    <div class="${classes}" id="${listId}-${index}" role="option" data-value="${value}" data-index="${index}"${disabled ? html` aria-disabled="true"` : null}>
      <span class="select-option-indicator" aria-hidden="true"></span>
      <span class="select-option-label${detail ? ' has-detail' : ''}">${labelMarkup(option)}</span>
      <span class="select-option-attention" aria-hidden="true"></span>
      ${shortcut ? shortcutMarkup(shortcut) : null}
    </div>
  `;
}
