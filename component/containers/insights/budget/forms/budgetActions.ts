import { DialogKeyboard } from '#containers/shared-ui/dialogKeyboard';
import { UiElement } from '#core/elements/element';
import { markInvalid } from '#core/elements/invalidFields';
import { MoneyField } from '#core/elements/moneyField';
import { UiEvents } from '#core/elements/uiEvents';
import { LumetoService } from '#core/service/lumetoService';
import { isBudgetName, type BudgetStat } from '#domain/budgets';
import { changeYear, saveBudget, withDisplayPeriod, type Saved } from '../plan/budgetPlan';
import { lostReply } from '#core/service/lostAnswer';
import { getViewDetails } from '../figures/view';
import { showBudgetWarning, warnNotSaved } from '../plan/budgetWarning';
import { attributedTransactionLabel, findBudget, findRenamed, isSameCategorySet, othersOf, type ActiveBudget } from './activeBudget';
import { keyOf, takeBudgetName } from './budgetNames';
import { countCategories } from './categoryBuckets';
import {
  editValues,
  element,
  gearOf,
  placeBeside,
  renderCategories,
  selectedCategories,
  showAmount,
  tickCategories,
  togglePanel,
} from './settingsFields';

interface SettingsHost {
  statOf(name: string): BudgetStat | undefined;
  /** The server has taken a change; of a new name, the preview's selection follows it. */
  onSaved(change: { name: string; earlierName: string; isEdited: boolean }): unknown;
  onDeleted(name: string): unknown;
}

interface BudgetEdit {
  name: string;
  amount: number;
}

interface BegunSettings {
  budget: ActiveBudget;
  texts: Record<'editBudgetName' | 'editBudgetAmount', string>;
  categories: readonly string[];
  onPreview: boolean;
  openPanels: readonly string[];
}

const FADE_MS = 140;
const POPUP = 'budgetSettingsPopup';
const panels = ['budgetManageCategories', 'budgetEditOpen'];

/** The settings of one budget: its categories, its name and amount, its place on the preview, and its end. */
export class BudgetActions {
  readonly #keyboard = new DialogKeyboard(() => this.close());
  readonly #service = new LumetoService();
  #activeBudget: ActiveBudget | null = null;
  /** Sent, but never answered: the name that the budget would have, none after a deletion. */
  #unanswered: { name?: string } | null = null;
  #isSaving = false;

  constructor(private readonly host: SettingsHost) {}

  setup(): void {
    element('editBudgetAmount').setInputBehaviour('num');
    takeBudgetName('editBudgetName');
    UiEvents.onClick('.budgetDropdownIcon', (_event, { dataset }) => this.openSettings(dataset.budget_settings_name!));
    UiEvents.onClick('#budgetSettingsClose', () => this.close());
    UiEvents.onClick('#budgetSettingsSave', () => this.saveSettings());
    UiEvents.onClick('#budgetSettingsDelete', () => this.deleteBudget());
    UiEvents.onClick('#budgetManageCategories', () => togglePanel('budgetManageCategories'));
    UiEvents.onClick('#budgetEditOpen', () => {
      if (togglePanel('budgetEditOpen')) element('editBudgetName').focus();
    });
    const followInput = () => {
      element('editBudgetStatus').text('');
      this.#updateDirtyState();
    };
    UiElement.onEvent(POPUP, 'input', 'Budget:settingsInput', followInput);
    UiElement.onEvent(
      POPUP,
      'keydown',
      'Budget:settingsEnter',
      (event) => {
        if ((event.target as Element).matches('#budgetEditPanel input')) void this.saveSettings();
      },
      { key: 'Enter' },
    );
  }

  openSettings(name: string): void {
    const stat = this.host.statOf(name);
    // Of several years on view, the latest says what is on preview, too.
    const budget = findBudget(name, stat?.years.at(-1) ?? getViewDetails().viewYear);
    if (!budget || this.#isSaving) return;
    this.close();
    this.#activeBudget = budget;
    element('budgetSettingsTransactionCount').text(attributedTransactionLabel(stat ?? { years: [budget.year] }));
    element('budgetSettingsKeepPreview').checked(budget.onPreview);
    this.#showEdit();
    renderCategories(budget);
    placeBeside(name);
    this.#updateDirtyState();
    this.#setOpen(true);
  }

  close(): void {
    if (this.#isSaving || !this.#activeBudget) return;
    this.#setOpen(false);
    // Its card may have been written anew meanwhile.
    if (document.activeElement === document.body) gearOf(this.#activeBudget.name)?.focus({ preventScroll: true });
    this.#activeBudget = null;
    this.#unanswered = null;
  }

  /**
   * The plan may have changed by what got no answer here, or on another device: what the user hasn't touched follows it,
   * and the settings close once all that was sent stands there.
   */
  followPlan(): void {
    const known = this.#activeBudget;
    if (!known || this.#isSaving) return;
    const sent = this.#unanswered;
    const budget = findBudget(known.name, known.year) ?? findBudget(sent?.name ?? known.name, known.year) ?? findRenamed(known);
    if (!budget) {
      this.close();
      if (sent && !sent.name) return;
      return showBudgetWarning('Budget Changed Elsewhere', `${known.name} was renamed or deleted on another device.`);
    }
    placeBeside(budget.name);
    const hasOwnCategories = !isSameCategorySet(selectedCategories(), known.categories);
    this.#activeBudget = budget;
    if (editValues().name === known.name) element('editBudgetName').value(budget.name);
    if (editValues().amount === known.amount) MoneyField.write('editBudgetAmount', budget.amount);
    if (!hasOwnCategories && !isSameCategorySet(budget.categories, known.categories)) renderCategories(budget);
    if (element('budgetSettingsKeepPreview').checked() === known.onPreview) element('budgetSettingsKeepPreview').checked(budget.onPreview);
    element('budgetSettingsName').text(budget.name);
    showAmount(budget);
    this.#updateDirtyState();
    if (sent?.name && !this.#isDirty()) this.close();
  }

  read(): BegunSettings | undefined {
    return this.#activeBudget && this.#isDirty() ? readSettings(this.#activeBudget) : undefined;
  }

  putBack({ budget, texts, categories, onPreview, openPanels }: BegunSettings): void {
    this.openSettings(budget.name);
    if (!this.#activeBudget) return;
    for (const [id, text] of Object.entries(texts)) element(id).value(text);
    tickCategories(categories);
    element('budgetSettingsKeepPreview').checked(onPreview);
    for (const panel of openPanels) togglePanel(panel, true);
    // What was touched differs from the budget as it was then: the rest is brought up to date.
    this.#activeBudget = budget;
    this.followPlan();
  }

  async saveSettings(): Promise<void> {
    const budget = this.#activeBudget;
    if (!budget || this.#isSaving || !this.#isDirty()) return;
    const categories = selectedCategories();
    const onPreview = element('budgetSettingsKeepPreview').checked()!;
    if (!isSameCategorySet(categories, budget.categories) && categories.length === 0) {
      const message = 'A budget must keep at least one category so Lumeto can calculate its spending total.';
      return showBudgetWarning('Budget Category Required', message);
    }
    if (!onPreview && !othersOf(budget).some(([, other]) => other.onPreview)) {
      element('budgetSettingsKeepPreview').checked(true);
      markInvalid(['budgetSettingsKeepPreview']);
      this.#updateDirtyState();
      return showBudgetWarning('Preview Required', 'At least one budget must stay on preview so the budget graph has a source.');
    }
    const isEdited = this.#isEditDirty();
    const edit = isEdited ? this.#validateEdit(budget) : undefined;
    if (edit === null) return;
    this.#setSaving(true);
    const isSaved = (!edit || (await this.#persistEdit(budget, edit))) && (await this.#persistConfiguration(categories, onPreview));
    this.#setSaving(false);
    const { name } = this.#activeBudget!;
    // Whoever has typed on meanwhile isn't done.
    if (isSaved && !this.#isDirty()) this.close();
    if (isSaved || name !== budget.name) this.host.onSaved({ name, earlierName: budget.name, isEdited });
  }

  async deleteBudget(): Promise<void> {
    const budget = this.#activeBudget;
    if (!budget || this.#isSaving) return;
    const { name, year } = budget;
    this.#setSaving(true);
    const saved = await saveBudget((plan) =>
      withDisplayPeriod(
        changeYear(plan, year, ({ [name]: _deleted, ...others }) => others),
        name,
        undefined,
      ),
    );
    this.#setSaving(false);
    if (saved.isLost) this.#unanswered = {};
    if (!saved.success) return warnNotSaved('Budget Not Deleted', saved, 'The budget could not be deleted. Please try again.');
    this.close();
    this.host.onDeleted(name);
  }

  /** Goes to the server first, which answers with the whole plan. */
  async #persistEdit({ name: originalName, year }: ActiveBudget, { name, amount }: BudgetEdit): Promise<boolean> {
    element('editBudgetStatus').text('Saving changes…');
    const request = this.#service.insert({ amount, name, originalName, year }, 'budget/edit');
    const reply: Saved = await request.catch(() => lostReply);
    element('editBudgetStatus').text(reply.success ? '' : reply.message || 'The budget could not be updated.');
    if (reply.isLost) this.#unanswered = { name };
    if (!reply.success) return false;
    this.#activeBudget = { ...this.#activeBudget!, name, amount };
    this.#showHeader();
    return true;
  }

  async #persistConfiguration(categories: string[], onPreview: boolean): Promise<boolean> {
    const budget = this.#activeBudget!;
    if (isSameCategorySet(categories, budget.categories) && onPreview === budget.onPreview) return true;
    const saved = await saveBudget((plan) =>
      changeYear(plan, budget.year, (budgets) => ({ ...budgets, [budget.name]: { ...budgets[budget.name], categories, onPreview } })),
    );
    if (saved.isLost) this.#unanswered = { name: budget.name };
    if (saved.success) this.#activeBudget = { ...budget, categories, onPreview };
    else warnNotSaved('Budget Settings Not Saved', saved, 'The changes could not be saved. Please try again.');
    return saved.success;
  }

  /** What can be saved, or null when the user has to mend it first. */
  #validateEdit(budget: ActiveBudget): BudgetEdit | null {
    const { name, amount, problem } = editValues();
    const refuse = (id: string, message: string): null => {
      if (element('budgetEditOpen').el!.ariaExpanded !== 'true') togglePanel('budgetEditOpen');
      markInvalid([id]);
      element('editBudgetStatus').text(message).el!.scrollIntoView({ block: 'nearest' });
      return null;
    };
    if (!isBudgetName(name)) return refuse('editBudgetName', 'Use alphabet letters and single spaces for the budget name.');
    if (!amount) return refuse('editBudgetAmount', problem ?? 'Enter a budget amount greater than zero.');
    if (othersOf(budget).some(([other]) => keyOf(other) === keyOf(name)))
      return refuse('editBudgetName', 'A budget with this name already exists.');
    return { name, amount };
  }

  #isEditDirty(): boolean {
    const { name, amount } = editValues();
    return name !== this.#activeBudget?.name || amount !== this.#activeBudget.amount;
  }

  #isDirty(): boolean {
    const budget = this.#activeBudget;
    if (!budget) return false;
    const isOnPreview = element('budgetSettingsKeepPreview').checked();
    return isOnPreview !== budget.onPreview || !isSameCategorySet(selectedCategories(), budget.categories) || this.#isEditDirty();
  }

  #updateDirtyState(): void {
    const isDirty = this.#isDirty();
    element('budgetSettingsCategorySummary').text(countCategories(selectedCategories().length));
    const save = element('budgetSettingsSave').el as HTMLButtonElement;
    save.disabled = !isDirty || this.#isSaving;
    save.ariaHidden = String(!isDirty);
    save.classList.toggle('is-dirty', isDirty);
  }

  #setSaving(isSaving: boolean): void {
    this.#isSaving = isSaving;
    (element('budgetSettingsDelete').el as HTMLButtonElement).disabled = isSaving;
    this.#updateDirtyState();
  }

  #showHeader(): void {
    element('budgetSettingsName').text(this.#activeBudget!.name);
    showAmount(this.#activeBudget!);
  }

  #showEdit(): void {
    const { name, amount } = this.#activeBudget!;
    this.#showHeader();
    element('editBudgetName').value(name);
    MoneyField.write('editBudgetAmount', amount);
    element('editBudgetStatus').text('');
  }

  #setOpen(isOpen: boolean): void {
    const popup = element(POPUP);
    popup.el!.ariaHidden = String(!isOpen);
    document.getElementById('expandedBudgetMain')!.classList.toggle('is-budget-settings-open', isOpen);
    if (isOpen) {
      for (const panel of panels) togglePanel(panel, false);
      popup.el!.hidden = false;
      popup.fadeIn(FADE_MS, 'flex', 0, null, false);
      this.#keyboard.take(popup.el!, document.getElementById('budgetManageCategories'));
      popup.el!.scrollIntoView({ block: 'nearest' });
    } else {
      this.#keyboard.release();
      popup.fadeOut(FADE_MS, 0, false);
    }
  }
}

function readSettings(budget: ActiveBudget): BegunSettings {
  const textOf = (id: string) => String(element(id).value());
  return {
    budget,
    texts: { editBudgetName: textOf('editBudgetName'), editBudgetAmount: textOf('editBudgetAmount') },
    categories: selectedCategories(),
    onPreview: element('budgetSettingsKeepPreview').checked()!,
    openPanels: panels.filter((panel) => element(panel).el!.ariaExpanded === 'true'),
  };
}
