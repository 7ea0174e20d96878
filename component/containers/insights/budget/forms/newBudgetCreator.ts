import { DialogKeyboard } from '#containers/shared-ui/dialogKeyboard';
import { fillFields, readFields, type FieldValues } from '#containers/shared-ui/unfinished/formFields';
import { isInSight } from '#containers/shared-ui/shortcuts/inSight';
import { Calendar } from '#core/constants';
import { UiElement } from '#core/elements/element';
import { markInvalid } from '#core/elements/invalidFields';
import { sendByEnter } from '#core/elements/lineOfText';
import { MoneyField } from '#core/elements/moneyField';
import { UiEvents } from '#core/elements/uiEvents';
import { whileBusy } from '#core/elements/whileBusy';
import { html } from '#core/markup';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { budgetsOf, isBudgetName, isPlanYear } from '#domain/budgets';
import { getViewDetails } from '../figures/view';
import { changeYear, saveBudget } from '../plan/budgetPlan';
import { showBudgetWarning, warnNotSaved } from '../plan/budgetWarning';
import { categories, categoryBucket } from '../templates/formTemplates';
import { keyOf, takeBudgetName } from './budgetNames';
import { countCategories, getSpendingBucketGroups } from './categoryBuckets';

interface BegunBudget {
  values: FieldValues;
  categories: string[];
}

const FADE_MS = 100;
const typedFields = ['nameOfBudget', 'budgetAmount', 'newBudgetYears'];
const dropdown = (): HTMLElement | null => document.getElementById('newBudgetDropdown');
const boxes = (): HTMLInputElement[] => [...document.querySelectorAll<HTMLInputElement>('.budgetCheckBox')];
/** By its name: the order of the user's categories may change while the form is open. */
const categoryOf = ({ dataset }: HTMLInputElement): string => dataset.new_budget_category!;
const tickedCategories = (): string[] => boxes().flatMap((box) => (box.checked ? categoryOf(box) : []));

const typedNow = (): BegunBudget => ({ values: readFields(typedFields), categories: tickedCategories() });

/** The form for a new budget, below the tool bar's button. */
export class NewBudgetCreator {
  readonly #keyboard = new DialogKeyboard(() => this.close({ animate: true }));
  #isOpen = false;
  /** Sent, but never answered. */
  #unanswered: { name: string; year: number } | null = null;

  /** `onCreated` hears of a budget that the server has taken. */
  constructor(private readonly onCreated: (name: string, year: number) => void) {}

  setupNewBudgetInputs(): void {
    UiElement.getId('budgetAmount').setInputBehaviour('num');
    takeBudgetName('nameOfBudget');
    UiEvents.onClick('#selectAllBudgetCategories', () => this.#tick(true));
    UiEvents.onClick('#clearBudgetCategories', () => this.#tick(false));
    UiEvents.onClick('#saveNewBudget', () => whileBusy('saveNewBudget', () => this.createNewBudget()));
    UiElement.onEvent('newBudgetCategories', 'change', 'Budget:newCategories', () => this.#showCount());
    sendByEnter('newBudgetDropdown');
    UiElement.onEvent(document, 'pointerdown', 'Budget:newBudgetOutside', (event) => this.#closeFromOutside(event));
  }

  /** Opens the form, or closes it when it is open. */
  newBudget(): void {
    const form = dropdown();
    if (!form) return;
    if (this.#isOpen) return this.close({ animate: true });
    UiElement.getId('nameOfBudget').emptyInput();
    UiElement.getId('budgetAmount').emptyInput();
    this.#offerYears();
    this.#offerCategories();
    this.#setOpen(form, true);
    new UiElement(form).fadeIn(FADE_MS, 'flex', 0, null, false);
    this.#keyboard.take(form, document.getElementById('nameOfBudget'));
  }

  close({ animate = false } = {}): void {
    const form = dropdown();
    if (!form || !this.#isOpen) return;
    this.#keyboard.release();
    this.#setOpen(form, false);
    new UiElement(form).fadeOut(animate ? FADE_MS : 0, 0, false);
  }

  read(): BegunBudget | undefined {
    return this.#isOpen ? typedNow() : undefined;
  }

  putBack({ values, categories: ticked }: BegunBudget): void {
    if (!this.#isOpen) this.newBudget();
    fillFields(values);
    for (const box of boxes()) box.checked = ticked.includes(categoryOf(box));
    this.#showCount();
  }

  /** A budget that was made all the same mustn't be asked for a second time, nor its name be called taken. */
  followPlan(): void {
    if (!this.#unanswered) return;
    const { name, year } = this.#unanswered;
    if (!Object.hasOwn(budgetsOf(UserState.BUDGET, year), name)) return;
    this.#unanswered = null;
    if (String(UiElement.getValue('nameOfBudget')).trim() === name) this.close();
  }

  async createNewBudget(): Promise<void> {
    this.followPlan();
    if (!this.#isOpen) return;
    const name = String(UiElement.getValue('nameOfBudget')).trim();
    const { amount, problem } = MoneyField.read('budgetAmount');
    const year = UiElement.getValueAsInt('newBudgetYears');
    const isNamed = isBudgetName(name);
    if (problem) MoneyField.refuse('budgetAmount', problem);
    markInvalid([!isNamed && 'nameOfBudget', !problem && !amount && 'budgetAmount']);
    if (name && !isNamed) showBudgetWarning('Budget Name Invalid', 'Budget names can only use alphabet letters and spaces.');
    if (!isNamed || !amount) return;
    if (Object.keys(budgetsOf(UserState.BUDGET, year)).some((other) => keyOf(other) === keyOf(name))) {
      markInvalid(['nameOfBudget']);
      return showBudgetWarning('Budget Name Taken', `There is a budget named ${name} in ${year} already. Choose another name.`);
    }

    const sent = JSON.stringify(typedNow());
    const chosen = new Set(tickedCategories());
    const budget = { amount, categories: UserState.CATEGORIES.SPENDING.filter((name) => chosen.has(name)), onPreview: true };
    const saved = await saveBudget((plan) => changeYear(plan, year, (budgets) => ({ ...budgets, [name]: budget })));
    this.#unanswered = saved.isLost ? { name, year } : null;
    if (!saved.success) return warnNotSaved('Budget Not Created', saved, 'The budget could not be saved. Please try again.');
    // Whoever has begun the next one meanwhile goes on with it.
    if (JSON.stringify(typedNow()) === sent) this.close();
    this.onCreated(name, year);
    if (budget.categories.length === 0)
      showBudgetWarning('Budget Without Categories', `${name} counts no spending until you choose categories in its settings.`);
  }

  #setOpen(form: HTMLElement, isOpen: boolean): void {
    this.#isOpen = isOpen;
    form.ariaHidden = String(!isOpen);
    const button = document.getElementById('newBudget');
    button?.setAttribute('data-open', String(isOpen));
    button?.setAttribute('aria-expanded', String(isOpen));
    button?.classList.toggle('is-active', isOpen);
    document.getElementById('expandedBudgetMain')?.classList.toggle('is-new-budget-open', isOpen);
  }

  #offerYears(): void {
    const { viewYear, isAllYears } = getViewDetails();
    const shown = isAllYears ? Calendar.THIS_YEAR : viewYear;
    const planned = Object.keys(UserState.BUDGET).filter(isPlanYear);
    const years = [...new Set([Calendar.THIS_YEAR, shown, ...[...FinancialState.YEARS, ...planned].map(Number)])].sort(
      (first, second) => second - first,
    );
    const options = years.map((year) => ({ text: String(year), selected: year === shown }));
    UiElement.getId('newBudgetYears').empty().addOptions(options);
  }

  #offerCategories(): void {
    const { SPENDING } = UserState.CATEGORIES;
    const groups = getSpendingBucketGroups().map(({ bucket, label, categories: names }) => {
      const rows = names.map((name) => {
        const index = SPENDING.findIndex((known) => keyOf(known) === keyOf(name));
        return categories(`categoryBudget${index}`, name, index);
      });
      return categoryBucket(label, bucket, rows);
    });
    UiElement.getId('newBudgetCategories').html(html`${groups}`);
    this.#showCount();
  }

  #tick(isChecked: boolean): void {
    for (const box of boxes()) box.checked = isChecked;
    this.#showCount();
  }

  #showCount(): void {
    const all = boxes();
    const count = all.filter((box) => box.checked).length;
    const state = count === 0 ? 'empty' : count === all.length ? 'full' : 'partial';
    UiElement.getId('newBudgetCategorySummary')
      .text(count === 0 ? 'No categories selected' : countCategories(count))
      .dataset('state', state);
  }

  /**
   * The button closes the form itself, and open lists of selects stand outside of it. Whoever goes to the settings, for
   * a category that is missing here, or reads a guide beside it, comes back to it.
   */
  #closeFromOutside(event: Event): void {
    const isInside = (node: EventTarget): boolean =>
      node instanceof Element && node.matches('#newBudgetDropdown, #newBudget, #settings, #openDocs, #docsSideContainer, .select-dropdown');
    if (this.#isOpen && isInSight() && !event.composedPath().some(isInside)) this.close({ animate: true });
  }
}
