import '#containers/shared-ui/colour-picker/customColourPicker';
import { UiElement } from '#core/elements/element';
import { MoneyField } from '#core/elements/moneyField';
import { UiEvents } from '#core/elements/uiEvents';
import { markInvalid } from '#core/elements/invalidFields';
import { UserState } from '#core/state/userState';
import { cardOf, fundOf } from './fundCards';
import { showFundWarning, type FundChanges } from './fundChanges';
import { findFund, nameProblem, type Fund } from './funds';
import { goalEditor } from './templates';

interface EditorHost {
  changes: FundChanges;
  /** Whatever else is open. */
  closeOthers(): void;
  /** The server has taken it. */
  onSaved(change: { from: string; to: string }): void;
}

const fields = ['name', 'target', 'colour'] as const;
type Field = (typeof fields)[number];
/** The fund's name, and what was typed: the rest may have changed by the time it is put back. */
interface BegunEdit {
  fund: string;
  typed: [Field, string][];
}
type Picker = HTMLElementTagNameMap['custom-colour-picker'];

/** As the picker says it. */
const colourOf = ({ colour }: Fund): string => colour.toLowerCase() || '#ffffff';

/** Changes a fund's name, target and colour where the fund stands. */
export class SinkingFundEditor {
  #active: { fund: Fund; card: HTMLElement; editor: HTMLElement } | null = null;
  #isSaving = false;
  /** The name that was sent with a change, but never answered. */
  #unanswered: string | null = null;

  constructor(private readonly host: EditorHost) {}

  setup(): void {
    UiEvents.onClick('.editSinkingFund', (_event, item) => this.open(item));
    UiEvents.onClick('.closeSinkingFundEdit', () => this.close());
    UiEvents.onClick('.saveSinkingFundEdit', () => this.save());
    UiElement.onEvent(window, 'keydown', 'SinkingFund:editorEscape', (event) => this.#leaveAtEscape(event), { key: 'Escape' });
  }

  destroy(): void {
    this.close({ isForced: true });
  }

  open(item: HTMLElement): void {
    const fund = findFund(fundOf(item));
    if (this.#isSaving || !fund) return;
    this.close({ isForced: true });
    this.host.closeOthers();
    const card = cardOf(item);
    card.querySelector('.goalHeader')!.insertAdjacentHTML('afterend', goalEditor(fund).text);
    const editor = card.querySelector<HTMLElement>('.goalEditor')!;
    this.#active = { fund, card, editor };
    card.classList.add('isEditing');
    MoneyField.mark(this.#field('target'));
    new UiElement(this.#field('target')).attachSymbol(UserState.CURRENCY, { inset: 10, gap: 1 });
    MoneyField.write(this.#field('target'), fund.target);
    editor.addEventListener('input', () => this.#followInput());
    this.#field('colour').addEventListener('change', () => this.#followInput());
    editor.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement)) return;
      event.preventDefault();
      void this.save();
    });
    this.#field('name').focus();
  }

  close({ isForced = false } = {}): void {
    if (!this.#active || (this.#isSaving && !isForced)) return;
    const { card, editor } = this.#active;
    // While it is being saved, its disabled fields can't keep the focus.
    const hadFocus = editor.contains(document.activeElement) || document.activeElement === document.body;
    this.#field<Picker>('colour').closePanel();
    this.#active = null;
    this.#unanswered = null;
    editor.remove();
    card.classList.remove('isEditing');
    if (hadFocus) card.querySelector<HTMLElement>('.toggleGoalDropdown')!.focus({ preventScroll: true });
  }

  /** What got no answer here may have been made all the same; else another device has renamed or deleted the fund. */
  followFunds(): void {
    if (!this.#active || this.#isSaving) return;
    const from = this.#active.fund.name;
    const to = this.#unanswered;
    const fund = findFund(from);
    if (fund) this.#follow(fund);
    if (fund && (to !== from || this.#isDirty())) return;
    this.close();
    if (to && findFund(to)) return this.host.onSaved({ from, to });
    showFundWarning('Sinking Fund Changed Elsewhere', `${from} was renamed or deleted on another device.`);
  }

  /** All fields are saved together: those that nobody has touched here must not undo a change made elsewhere. */
  #follow(fund: Fund): void {
    const touched = this.#touched;
    if (!touched.includes('target')) MoneyField.write(this.#field('target'), fund.target);
    if (!touched.includes('colour')) this.#field<Picker>('colour').value = colourOf(fund);
    this.#active!.fund = fund;
    this.#updateSave();
  }

  read(): BegunEdit | undefined {
    const typed = this.#active ? this.#touched.map((name): [Field, string] => [name, this.#field(name).value]) : [];
    return typed.length > 0 ? { fund: this.#active!.fund.name, typed } : undefined;
  }

  putBack({ fund, typed }: BegunEdit): void {
    const card = [...document.querySelectorAll<HTMLElement>('.goal')].find(({ dataset }) => dataset.fund === fund);
    if (!card) return;
    this.open(card);
    for (const [name, value] of typed) this.#field(name).value = value;
    this.#updateSave();
  }

  async save(): Promise<void> {
    if (!this.#active || this.#isSaving || !this.#isDirty()) return;
    const values = this.#validate();
    if (!values) return;
    const from = this.#active.fund.name;
    this.#setSaving(true);
    const reply = await this.host.changes.edit({ ...values, originalName: from });
    this.#setSaving(false);
    if (reply.isLost) this.#unanswered = values.name;
    if (!reply.success) {
      if (this.#active) this.#field('name').focus();
      return this.#say(reply.message || 'The sinking fund could not be updated. Please try again.');
    }
    this.close();
    this.host.onSaved({ from, to: values.name });
  }

  /** Whoever leaves the search or another form by it hasn't called this off. */
  #leaveAtEscape({ defaultPrevented, target }: KeyboardEvent): void {
    const isHere = target === document.body || this.#active?.card.contains(target as Node);
    if (isHere && !defaultPrevented) this.close();
  }

  #field<El extends HTMLElement = HTMLInputElement>(name: Field): El {
    return this.#active!.editor.querySelector<El>(`[data-sinking_edit_field="${name}"]`)!;
  }

  #values() {
    const { amount, problem } = MoneyField.read(this.#field('target'));
    return { colour: this.#field<Picker>('colour').value, name: this.#field('name').value.trim(), target: amount, problem };
  }

  /** What can be saved; null when the user has to mend it first. */
  #validate(): { colour: string; name: string; target: number } | null {
    const { colour, name, target, problem } = this.#values();
    const wrongName = nameProblem(name, this.#active!.fund.name);
    if (wrongName) return this.#refuse('name', wrongName);
    if (!target) return this.#refuse('target', problem ?? 'Enter a target amount greater than zero.');
    return { colour, name, target };
  }

  #refuse(field: Field, text: string): null {
    markInvalid([this.#field(field)]);
    this.#say(text);
    return null;
  }

  get #touched(): Field[] {
    const { fund } = this.#active!;
    const known = { ...fund, colour: colourOf(fund) };
    const values = this.#values();
    return fields.filter((name) => values[name] !== known[name]);
  }

  #isDirty(): boolean {
    return this.#touched.length > 0;
  }

  #followInput(): void {
    if (!this.#active) return;
    this.#say('');
    this.#updateSave();
  }

  #updateSave(): void {
    const save = this.#active!.editor.querySelector<HTMLButtonElement>('.saveSinkingFundEdit')!;
    save.disabled = this.#isSaving || !this.#isDirty();
  }

  #setSaving(isSaving: boolean): void {
    this.#isSaving = isSaving;
    if (!this.#active) return;
    for (const name of fields) this.#field(name).disabled = isSaving;
    this.#updateSave();
  }

  #say(text: string): void {
    if (this.#active) this.#active.editor.querySelector('.sinkingFundEditStatus')!.textContent = text;
  }
}
