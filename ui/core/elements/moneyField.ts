import { currencyOfRegion } from '#domain/currencies';
import { UserState } from '../state/userState';
import { showProblem } from './fieldProblem';
import { ListenerRegistry } from './listeners';
import { retypeNumber, writtenNumber, type NumberText } from './numberInput';
import { readTypedAmount, type AmountRules, type TypedAmount } from '#domain/typedAmount';
import { rewriteTyped } from './typedText';

/** Without any, a field takes an amount of the user's currency that isn't negative and has two decimals. */
type MoneyRules = Partial<Omit<AmountRules, 'region'>>;
type Field = string | HTMLElement | null;

interface Marked extends NumberText {
  rules: MoneyRules;
}

const fields = new WeakMap<HTMLElement, Marked>();
const events = ['input', 'change', 'blur'];
const inputOf = (field: Field) => (typeof field === 'string' ? document.getElementById(field) : field) as HTMLInputElement | null;

function rulesFor(text: string, field: Marked): AmountRules {
  const { REGION } = UserState;
  const { isRate = false } = field.rules;
  const usual = {
    currency: currencyOfRegion(REGION).CODE,
    isSigned: false,
    places: isRate ? 4 : 2,
    limit: isRate ? 1000 : 1e10,
    isRate,
  };
  const isOwnText = text === field.text && field.isGrouped && !field.isPointTyped;
  return { ...usual, ...field.rules, region: isOwnText ? null : REGION };
}

const wholeInputs = new Set(['insertFromPaste', 'insertFromDrop']);

function followTyping(el: HTMLInputElement, event: Event, field: Marked): void {
  const { inputType, isComposing } = event as InputEvent;
  const typed = retypeNumber(field, el.value, el.selectionStart ?? el.value.length, inputType);
  // A pasted amount isn't going to be continued.
  const whole = !typed.isGrouped && wholeInputs.has(inputType) ? usualText(el, field) : null;
  const { caret, ...next } = whole === null ? typed : { ...writtenNumber(whole), caret: el.value.length };
  if (!isComposing) Object.assign(field, next);
  rewriteTyped(el, event, next.text, caret);
}

/** The form in which every amount shows; null for a text that can't be read. */
function usualText(el: HTMLInputElement, { rules }: Marked): string | null {
  const { amount } = MoneyField.read(el);
  if (amount === null) return null;
  return rules.isRate ? String(amount) : String(amount).replace(/\.\d$/, '$&0');
}

/** The text is judged as a whole, once it is finished. */
function judge(el: HTMLInputElement, field: Marked): void {
  if (!document.hasFocus() && document.activeElement === el) return;
  const { problem } = MoneyField.read(el);
  if (problem) return showProblem(el, problem);
  if (!field.isGrouped || field.isPointTyped) MoneyField.write(el, usualText(el, field) ?? '');
}

/**
 * A field that takes an amount, or a rate. What a person types there is read in whatever form they write it, or refused
 * with a reason: nothing is dropped.
 */
export const MoneyField = {
  mark(target: Field, rules: MoneyRules = {}): void {
    const el = inputOf(target);
    if (!el) return;
    const field = fields.get(el) ?? { ...writtenNumber(''), rules };
    field.rules = rules;
    if (!fields.has(el)) {
      fields.set(el, field);
      MoneyField.write(el, el.value);
    }
    el.inputMode = 'decimal';
    ListenerRegistry.upsertListener(el, 'input', 'moneyField', (event) => followTyping(el, event, field));
    // Before others ask for the amount.
    for (const type of ['change', 'blur'])
      ListenerRegistry.upsertListener(el, type, 'moneyField', () => judge(el, field), { capture: true });
  },

  /**
   * For a field that is drawn anew while somebody types there: leaving the page would finish its "3." as 3. The answer
   * gives the new field what is half typed.
   */
  lift(el: HTMLInputElement): (next: HTMLInputElement) => void {
    const field = fields.get(el);
    const { value } = el;
    MoneyField.unmark(el);
    return (next) => {
      if (field) fields.set(next, field);
      next.value = value;
    };
  },

  unmark(el: HTMLElement): void {
    fields.delete(el);
    for (const type of events) ListenerRegistry.offEventDo(el, type, 'moneyField');
  },

  isMarked: (el: HTMLElement): boolean => fields.has(el),

  /** The amount, or what is wrong with it; neither for an empty field. */
  read(target: Field): TypedAmount {
    const el = inputOf(target);
    const field = el && fields.get(el);
    return field ? readTypedAmount(el.value, rulesFor(el.value, field)) : { amount: null };
  },

  /** As the field will show it once it is left; null where it holds no amount. */
  finishedText(target: Field): string | null {
    const el = inputOf(target);
    const field = el && fields.get(el);
    return field ? usualText(el, field) : null;
  },

  write(target: Field, amount: unknown): void {
    const el = inputOf(target);
    const field = el && fields.get(el);
    if (field) el.value = Object.assign(field, writtenNumber(amount)).text;
  },

  /** Says at the field why its text can't be taken, until something else is typed. */
  refuse(target: Field, problem: string): void {
    const el = inputOf(target);
    if (!el) return;
    showProblem(el, problem);
    el.focus();
  },
};
