import '#containers/shared-ui/colour-picker/customColourPicker';
import { DialogKeyboard } from '#containers/shared-ui/dialogKeyboard';
import { isInSight } from '#containers/shared-ui/shortcuts/inSight';
import { fillFields, readFields, type FieldValues } from '#containers/shared-ui/unfinished/formFields';
import { UiElement } from '#core/elements/element';
import { showProblem } from '#core/elements/fieldProblem';
import { sendByEnter } from '#core/elements/lineOfText';
import { MoneyField } from '#core/elements/moneyField';
import { UiEvents } from '#core/elements/uiEvents';
import { UserState } from '#core/state/userState';
import type { FundChanges } from './fundChanges';
import { findFund, nameProblem } from './funds';

const byId = <El extends HTMLElement>(id: string): El => document.getElementById(id) as El;
const fields = ['newGoalName', 'newGoalTarget', 'sinkingFundColour'];
const picker = () => byId<HTMLElementTagNameMap['custom-colour-picker']>('sinkingFundColour');

/** The form for a new fund, below its button. */
export class NewFundForm {
  readonly #keyboard = new DialogKeyboard(() => this.close());

  constructor(private readonly changes: FundChanges) {}

  setup(): void {
    MoneyField.mark('newGoalTarget');
    UiEvents.onClick('#newSinkFund', () => this.toggle());
    UiEvents.onClick('#addNewGoal', () => this.add());
    sendByEnter('sinkingFundControls');
    UiElement.onEvent(document, 'pointerdown', 'SinkingFund:newFundOutside', (event) => this.#closeFromOutside(event));
  }

  destroy(): void {
    this.close();
  }

  read(): FieldValues | undefined {
    return byId('sinkingFundControls').hidden ? undefined : readFields(fields);
  }

  putBack(values: FieldValues): void {
    this.toggle();
    fillFields(values);
  }

  toggle(): void {
    if (!byId('sinkingFundControls').hidden) return this.close();
    const [name, target] = [byId<HTMLInputElement>('newGoalName'), byId<HTMLInputElement>('newGoalTarget')];
    // It came about after all, though no answer said so.
    if (findFund(name.value)) name.value = target.value = '';
    if (!name.value && !target.value) picker().randomise();
    this.#setOpen(true);
    UiElement.getId('newGoalTarget').attachSymbol(UserState.CURRENCY, { inset: 10, gap: 6 });
    this.#keyboard.take(byId('sinkingFundControls'), byId('newGoalName'));
  }

  close(): void {
    if (byId('sinkingFundControls')?.hidden !== false) return;
    this.#hide();
    for (const id of ['newGoalName', 'newGoalTarget']) UiElement.getId(id).value('');
  }

  async add(): Promise<void> {
    // A second click of the same press comes when the form is closed.
    if (byId('sinkingFundControls').hidden) return;
    const [nameField, targetField] = [byId<HTMLInputElement>('newGoalName'), byId<HTMLInputElement>('newGoalTarget')];
    const name = nameField.value.trim();
    const { amount: target, problem } = MoneyField.read(targetField);
    const wrongTarget = problem ?? (target ? undefined : 'Enter a target amount greater than zero.');
    const wrongName = name ? nameProblem(name) : 'Name the fund.';
    if (wrongTarget) showProblem(targetField, wrongTarget);
    if (wrongName) showProblem(nameField, wrongName);
    if (wrongName || wrongTarget || !target) return (wrongName ? nameField : targetField).focus();

    const colour = picker().value;
    this.close();
    byId('newSinkFund').focus();
    const isSaved = await this.changes.save({
      change: ({ GOALS, DEPOSITS, COLOUR }) => ({
        GOALS: { ...GOALS, [name]: target },
        DEPOSITS: { ...DEPOSITS, [name]: 0 },
        COLOUR: { ...COLOUR, [name]: colour },
      }),
      record: { title: `Added sinking fund: ${name}`, amount: target },
      refused: 'Sinking Fund Not Added',
    });
    // What was typed waits there for another try, unless somebody has gone on to the next fund.
    if (isSaved || nameField.value || targetField.value) return;
    nameField.value = name;
    MoneyField.write(targetField, target);
  }

  #hide(): void {
    picker().closePanel();
    this.#keyboard.release();
    this.#setOpen(false);
  }

  #setOpen(isOpen: boolean): void {
    byId('sinkingFundControls').hidden = !isOpen;
    Object.assign(byId('newSinkFund'), { ariaExpanded: String(isOpen) }).dataset.open = String(isOpen);
  }

  /**
   * Whoever searches the ledger, goes to the settings or reads a guide beside it comes back to it. After anything else, what
   * was typed waits there.
   */
  #closeFromOutside(event: Event): void {
    if (byId('sinkingFundControls').hidden) return;
    const beside =
      '#sinkingFundControls, #newSinkFund, tool-bar-container, #docsSideContainer, .select-dropdown, [data-shared-colour-picker-root]';
    const isBeside = event.composedPath().some((node) => node instanceof Element && node.matches(beside));
    if (!isBeside && isInSight()) this.#hide();
  }
}
