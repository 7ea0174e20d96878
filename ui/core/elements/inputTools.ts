import { Palette } from '../appearance/palette';
import { placeSymbol, placeSymbolBeforeText } from './inputSymbols';
import { ListenerRegistry } from './listeners';
import { caretBehind, cleanNumber, groupNumber, withDecimalPoint } from './numberInput';
import { rewriteTyped, typeText } from './typedText';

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

interface CustomSelect extends HTMLElement {
  value: string | string[];
  parseOptions(): void;
  setValue?(value: unknown): unknown;
}

const behaviourListeners = {
  num: 'setInputBehavior::num::input',
  email: 'setInputBehavior::email::input',
  username: 'setInputBehavior::username::input',
};

const unwanted = { email: /[^A-Za-z\d@._%+-]/g, username: /[^A-Za-z\d_-]/g };

const field = (target: InputTarget) => target.el as HTMLInputElement | null;
const isNumberField = (el: HTMLElement) => el.dataset.inputBehaviour !== undefined;
const isSigned = (el: HTMLElement) => el.dataset.inputBehaviour === 'signed-num';
const isCustomSelect = (el: HTMLElement): el is CustomSelect => el.localName === 'custom-select';

function groupWhileTyping(el: HTMLInputElement, event: Event): void {
  const signed = isSigned(el);
  const typedBefore = cleanNumber(el.value.slice(0, el.selectionStart ?? undefined), signed).length;
  const next = groupNumber(el.value, signed);
  rewriteTyped(el, event, next, caretBehind(next, typedBefore));
}

/** Commas between thousands go unread, so decimals behind one would make an amount a hundred times as large. */
function pasteAmount(el: HTMLInputElement, event: ClipboardEvent): void {
  const text = event.clipboardData?.getData('text') ?? '';
  const amount = withDecimalPoint(text);
  if (amount === text || el.selectionStart === null) return;
  event.preventDefault();
  typeText(amount);
}

function dropWhileTyping(el: HTMLInputElement, event: Event, characters: RegExp): void {
  const before = el.value.slice(0, el.selectionStart ?? undefined).replace(characters, '');
  rewriteTyped(el, event, el.value.replace(characters, ''), before.length);
}

function buildOption({ text, disabled = false, value = text, selected = false, dataAttributes = {} }: SelectOption): HTMLOptionElement {
  const option = new Option(text, String(value), selected, selected);
  option.disabled = disabled;
  for (const [name, data] of Object.entries(dataAttributes)) option.setAttribute(`data-${name}`, String(data));
  return option;
}

const warnings = new WeakMap<HTMLElement, number>();

function warn(el: HTMLElement, duration: number): void {
  const ring = (colour: string) => (el.style.boxShadow = `inset 0 0 0 1.5px ${colour}`);
  window.clearTimeout(warnings.get(el));
  ring('transparent');
  el.style.transition = 'box-shadow 180ms ease-out';
  const settle = () => {
    el.style.transition = '';
    el.style.boxShadow = '';
  };
  const fade = () => {
    ring('transparent');
    warnings.set(el, window.setTimeout(settle, 180));
  };
  // In a covered window there are no frames: the ring then waits for its user, and its time with it.
  requestAnimationFrame(() => {
    ring(Palette.CONSTANT.NEGATIVE);
    window.clearTimeout(warnings.get(el));
    warnings.set(el, window.setTimeout(fade, duration));
  });
}

/** What forms do with their fields, behind the `UiElement` methods of the same names. */
export const InputTools = {
  /** The number without its commas, or the value as it stands. */
  value(target: InputTarget): string | undefined {
    const el = field(target);
    if (!el) return undefined;
    return isNumberField(el) ? cleanNumber(el.value, isSigned(el)) : el.value;
  },

  setValue<T extends InputTarget>(target: T, value: unknown): T {
    const el = field(target);
    if (!el) return target;
    const { setValue } = el as unknown as CustomSelect;
    if (setValue) setValue.call(el, value);
    else el.value = isNumberField(el) ? groupNumber(value, isSigned(el)) : String(value ?? '');
    return target;
  },

  valueAsFloat(target: InputTarget): number | undefined {
    const el = field(target);
    return el ? parseFloat(cleanNumber(el.value, isSigned(el))) : undefined;
  },

  valueAsInt(target: InputTarget): number | undefined {
    const el = field(target);
    return el ? parseInt(cleanNumber(el.value, isSigned(el)), 10) : undefined;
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

  attachSymbol<T extends InputTarget>(target: T, symbol: string): T {
    const el = field(target);
    if (el) placeSymbol(el, symbol ?? '');
    return target;
  },

  attachRightAlignedSymbol<T extends InputTarget>(target: T, symbol: string, { gap = 4 }: { gap?: number } = {}): T {
    const el = field(target);
    if (el) placeSymbolBeforeText(el, symbol ?? '', Number.isFinite(gap) ? Math.max(0, gap) : 4);
    return target;
  },

  /** Rings the field in red for a while. */
  invalidInput<T extends InputTarget>(target: T, duration = 2000): T {
    if (target.el) warn(target.el, duration);
    return target;
  },

  /** A field has one behaviour; the last one installed holds. */
  setInputBehaviour<T extends InputTarget>(target: T, behaviour: InputBehaviour): T {
    const el = field(target);
    if (!el) return target;
    for (const name of Object.values(behaviourListeners)) ListenerRegistry.offEventDo(el, 'input', name);
    ListenerRegistry.offEventDo(el, 'paste', behaviourListeners.num);
    delete el.dataset.inputBehaviour;
    if (behaviour === 'num' || behaviour === 'signed-num') {
      el.dataset.inputBehaviour = behaviour;
      el.inputMode = 'decimal';
      el.value = groupNumber(el.value, isSigned(el));
      ListenerRegistry.upsertListener(el, 'input', behaviourListeners.num, (event) => groupWhileTyping(el, event));
      ListenerRegistry.upsertListener(el, 'paste', behaviourListeners.num, (event) => pasteAmount(el, event));
    } else if (behaviour in unwanted) {
      const characters = unwanted[behaviour];
      ListenerRegistry.upsertListener(el, 'input', behaviourListeners[behaviour], (event) => dropWhileTyping(el, event, characters));
    }
    return target;
  },
};
