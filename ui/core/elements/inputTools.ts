import { placeSymbol, placeSymbolBeforeText, type SymbolRoom } from './inputSymbols';
import { ListenerRegistry } from './listeners';
import { MoneyField } from './moneyField';
import { cleanNumber } from './numberInput';
import { rewriteTyped } from './typedText';
import { markField, unmarkField } from './invalidFields';

interface InputTarget {
  readonly el: HTMLElement | null;
}

export type InputBehaviour = 'num' | 'signed-num' | 'email' | 'username';

export interface SelectOption {
  text: string;
  disabled?: boolean;
  /** The text when not given. */
  value?: string | number;
  selected?: boolean;
  dataAttributes?: Record<string, string | number | boolean>;
}

export interface CustomSelect extends HTMLElement {
  value: string | string[];
  parseOptions(): void;
  setValue?(value: unknown): unknown;
}

const behaviourListeners = {
  email: 'setInputBehavior::email::input',
  username: 'setInputBehavior::username::input',
};

const corrections = {
  /** Addresses are copied from links and mail headers, and are taken as they stand otherwise. */
  email: (text: string) => /^\s*mailto:([^?]+)|<([^<>\s]+@[^<>\s]+)>\s*$/i.exec(text)?.slice(1).find(Boolean) ?? text,
  username: (text: string) => text.replace(/[^A-Za-z\d_-]/g, ''),
};

const field = (target: InputTarget) => target.el as HTMLInputElement | null;
const isCustomSelect = (el: HTMLElement): el is CustomSelect => el.localName === 'custom-select';

/** The amount without commas, or a text that is none as it stands. */
function amountText(el: HTMLInputElement): string {
  const { amount } = MoneyField.read(el);
  const text = el.value.replaceAll(',', '');
  return amount === null ? el.value : Number(text) === amount ? text : String(amount);
}

function correctWhileTyping(el: HTMLInputElement, event: Event, correct: (text: string) => string): void {
  const before = correct(el.value.slice(0, el.selectionStart ?? undefined));
  rewriteTyped(el, event, correct(el.value), before.length);
}

function buildOption({ text, disabled = false, value = text, selected = false, dataAttributes = {} }: SelectOption): HTMLOptionElement {
  const option = new Option(text, String(value), selected, selected);
  option.disabled = disabled;
  for (const [name, data] of Object.entries(dataAttributes)) option.setAttribute(`data-${name}`, String(data));
  return option;
}

/** What forms do with their fields, behind the `UiElement` methods of the same names. */
export const InputTools = {
  /** The number without its commas, or the value as it stands. */
  value(target: InputTarget): string | undefined {
    const el = field(target);
    if (!el) return undefined;
    return MoneyField.isMarked(el) ? amountText(el) : el.value;
  },

  setValue<T extends InputTarget>(target: T, value: unknown): T {
    const el = field(target);
    if (!el) return target;
    const { setValue } = el as unknown as CustomSelect;
    unmarkField(el);
    if (setValue) setValue.call(el, value);
    else if (MoneyField.isMarked(el)) MoneyField.write(el, value);
    else el.value = String(value ?? '');
    return target;
  },

  valueAsFloat(target: InputTarget): number | undefined {
    const el = field(target);
    if (!el) return undefined;
    return MoneyField.isMarked(el) ? (MoneyField.read(el).amount ?? NaN) : parseFloat(cleanNumber(el.value));
  },

  valueAsInt(target: InputTarget): number | undefined {
    const el = field(target);
    if (!el) return undefined;
    if (!MoneyField.isMarked(el)) return parseInt(cleanNumber(el.value), 10);
    return MoneyField.read(el).amount === null ? NaN : parseInt(amountText(el), 10);
  },

  checked(target: InputTarget): boolean | undefined {
    return field(target)?.checked;
  },

  setChecked<T extends InputTarget>(target: T, checked: boolean): T {
    const el = field(target);
    if (el) el.checked = checked;
    return target;
  },

  emptyInput<T extends InputTarget>(target: T): T {
    const el = field(target);
    if (el) el.value = '';
    return target;
  },

  inputToggleType<T extends InputTarget>(target: T, first: string, second: string): T {
    const el = field(target);
    if (el) el.type = el.type === first ? second : first;
    return target;
  },

  addOptions<T extends InputTarget>(target: T, options: readonly SelectOption[]): T {
    const { el } = target;
    if (!el || !options?.length) return target;
    el.append(...options.map(buildOption));
    if (isCustomSelect(el)) {
      el.parseOptions();
      const selected = options.findLast((option) => option.selected);
      if (selected) el.value = String(selected.value ?? selected.text);
    }
    return target;
  },

  attachSymbol<T extends InputTarget>(target: T, symbol: string, room?: SymbolRoom): T {
    const el = field(target);
    if (el) placeSymbol(el, symbol ?? '', room);
    return target;
  },

  attachRightAlignedSymbol<T extends InputTarget>(target: T, symbol: string, { gap = 4 }: { gap?: number } = {}): T {
    const el = field(target);
    if (el) placeSymbolBeforeText(el, symbol ?? '', Number.isFinite(gap) ? Math.max(0, gap) : 4);
    return target;
  },

  /** Rings the field in red for a while. */
  invalidInput<T extends InputTarget>(target: T, duration = 2000): T {
    if (target.el) markField(target.el, duration);
    return target;
  },

  /** A field has one behaviour; the last one installed holds. */
  setInputBehaviour<T extends InputTarget>(target: T, behaviour: InputBehaviour): T {
    const el = field(target);
    if (!el) return target;
    for (const name of Object.values(behaviourListeners)) ListenerRegistry.offEventDo(el, 'input', name);
    delete el.dataset.inputBehaviour;
    if (behaviour === 'num' || behaviour === 'signed-num') {
      el.dataset.inputBehaviour = behaviour;
      MoneyField.mark(el, { isSigned: behaviour === 'signed-num' });
      return target;
    }
    MoneyField.unmark(el);
    if (behaviour in corrections) {
      const correct = corrections[behaviour];
      ListenerRegistry.upsertListener(el, 'input', behaviourListeners[behaviour], (event) => correctWhileTyping(el, event, correct));
    }
    return target;
  },
};
