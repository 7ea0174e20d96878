import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { HalfTyped } from '#containers/shared-ui/unfinished/halfTyped';
import { startAnew } from '#containers/shared-ui/unfinished/testing/startAnew';
import { Calendar } from '#core/constants';
import { loadContainers } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import { nextFrame } from '#core/motion/motion';
import { fillBudgets } from '#core/state/storeFill';
import { noteApplied } from '#core/state/storeVersions';
import { UserState } from '#core/state/userState';
import { allAnswered, answerRequests, removeHost } from '#core/testing/fakeHost';
import type { BudgetDefinition, BudgetInsights, BudgetPlan, BudgetStat } from '#domain/budgets';
import '../../../../ui/styles/main.css';
import { Insights } from '../insights';
import { Budget } from './budget';

const year = Calendar.THIS_YEAR;
const budget = (amount: number, ...categories: string[]) => ({ amount, categories, onPreview: true });
const plan: BudgetPlan = { [year]: { Food: budget(400, 'Food'), Fun: budget(80, '娯楽') } };

/** What the server holds, and how it answers. */
let stored: BudgetPlan;
let spent: number;
let refuses: string[];
let loses: boolean;
let isLate: Promise<void> | undefined;
let asked = 0;
let version = 1;
const sent: { path: string; body: Record<string, unknown> }[] = [];

function insightsOf(budgets: BudgetPlan): BudgetInsights {
  const budgetStats = Object.entries(budgets[year] as Record<string, ReturnType<typeof budget>>).map(
    ([name, { amount, categories, onPreview }]): BudgetStat => ({
      name,
      categories,
      onPreview,
      years: [year],
      total: amount,
      spent,
      transactionCount: 1,
      categorySpend: {},
      compared: { current: 0, previous: 0 },
    }),
  );
  const burn = {
    state: 'track',
    headline: `Spent ${spent}`,
    narrative: 'So far',
    graphMode: 'monthly',
    canToggleGranularity: false,
  } as const;
  return {
    scopeMonths: [Calendar.MONTH],
    scopeYears: [year],
    budgetStats,
    totalBudget: 480,
    budgetSpentTotal: spent,
    comparisonAvailable: false,
    previewBurnInsights: { __all__: { monthly: burn } },
  };
}

const byId = <E extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as E;
const rows = () =>
  [...document.querySelectorAll<HTMLElement>('.previewBudget')].map((row) => row.innerText.split('\n').slice(0, 3).join(' '));
const cards = () => [...document.querySelectorAll<HTMLElement>('.budgetDoughnuts')].map(({ dataset }) => dataset.budget_card);
const warnings: string[] = [];

/** News of the ledger, which end the replies that the page has kept. */
function changeLedger(): void {
  localStorage.clear();
  EventBus.emit('Financial:SpendingList');
}

beforeAll(async () => {
  HalfTyped.goOn();
  document.documentElement.dataset.theme = 'dark';
  await page.viewport(1440, 900);
  stored = plan;
  spent = 100;
  refuses = [];
  answerRequests(async (address, { body }) => {
    const path = address.split('?')[0];
    if (body) sent.push({ path, body: JSON.parse(String(body)) });
    const waits = isLate;
    if (path === '/insights') asked++;
    const reply = { success: true, processed: insightsOf(stored) };
    await waits;
    if (refuses.includes(path)) return { body: { success: false, message: 'Not today.' } };
    if (path === '/insert/budget') stored = JSON.parse(String(body)).budgets;
    if (path === '/insert/budget/edit') {
      const { originalName, name, amount } = JSON.parse(String(body));
      const { [originalName]: edited, ...others } = stored[year] as Record<string, BudgetDefinition>;
      stored = { [year]: { ...others, [name]: { ...edited, amount } } };
    }
    if (loses) throw new Error('The answer is lost.');
    return { body: path === '/insights' ? reply : { success: true, budgets: stored, resourceVersions: { budgets: ++version } } };
  });
  EventBus.subscribe('Notification:Show', ({ title = '', message = '' }) => warnings.push(`${title}: ${message}`));
  Object.assign(UserState.INTERFACE, { BUDGETS: true });
  UserState.CATEGORIES.SPENDING = ['Food', 'A & B', 'A - B', '食品', '娯楽'];
  UserState.CATEGORIES.SPENDING_BUCKETS = { fixed: ['Food'], flexible: ['A & B', 'A - B'], irregular: [] };
  document.body.insertAdjacentHTML('beforeend', '<div id="fiscalExpandedPortal"></div>');
  expect(await loadContainers([{ container: Insights, children: [{ container: Budget }] }])).toBe(true);
});

beforeEach(async () => {
  [stored, spent, refuses, loses, isLate] = [plan, 100, [], false, undefined];
  fillBudgets(structuredClone(plan));
  noteApplied(['budgets'], {});
  changeLedger();
  await expect.poll(rows).toEqual(['All budgets On track £380.00', 'Food On Track £300.00', 'Fun Over Budget £20.00']);
  sent.length = warnings.length = 0;
});

afterAll(removeHost);

test('a refused or lost read keeps the last figures, says so, and a retry mends it', async () => {
  refuses = ['/insights'];
  spent = 120;
  changeLedger();
  await expect.poll(() => byId('budgetUnread').checkVisibility()).toBe(true);
  expect(rows()[1]).toBe('Food On Track £300.00');
  refuses = [];
  byId('budgetUnread').click();
  await expect.poll(() => rows()[1]).toBe('Food On Track £280.00');
  expect(byId('budgetUnread').checkVisibility()).toBe(false);
});

test('other months never stand under the figures of these', async () => {
  refuses = ['/insights'];
  const months = document.createElement('input');
  Object.assign(months, { id: 'monthSelectSpending', value: String((Calendar.MONTH % 12) + 1) });
  document.body.append(months);
  EventBus.emit('FinancialMonth:Change');
  const note = () => document.querySelector('#previewBudgetContainer > .budgetUnreadNote')!.checkVisibility();
  await expect.poll(() => [note(), byId('previewBudgets').checkVisibility()]).toEqual([true, false]);
  months.remove();
  refuses = [];
  document.querySelector<HTMLElement>('.budgetRetry')!.click();
  await expect.poll(() => [note(), byId('previewBudgets').checkVisibility()]).toEqual([false, true]);
});

test('asking for a preview leaves the workspace', async () => {
  const isExpanded = () => byId('budgetExpansionPopup').checkVisibility();
  EventBus.emit('Shortcut:ExpandBudget', { animate: false });
  expect(isExpanded()).toBe(true);
  EventBus.emit('Shortcut:PreviewBudget');
  await expect.poll(isExpanded).toBe(false);
});

test('Escape leaves the workspace, but closes first what is open in it', async () => {
  const isExpanded = () => byId('budgetExpansionPopup').checkVisibility();
  EventBus.emit('Shortcut:ExpandBudget', { animate: false });
  document.querySelector<HTMLElement>('[data-budget_settings_name="Fun"]')!.click();
  await userEvent.keyboard('{Escape}');
  expect([byId('budgetSettingsPopup').ariaHidden, isExpanded()]).toEqual(['true', true]);
  await userEvent.keyboard('{Escape}');
  await expect.poll(isExpanded).toBe(false);
});

test('an answer that comes late never replaces a newer one', async () => {
  let answer = () => {};
  isLate = new Promise((resolve) => (answer = resolve));
  asked = 0;
  changeLedger();
  await expect.poll(() => asked).toBe(1);
  isLate = undefined;
  spent = 150;
  changeLedger();
  await expect.poll(() => rows()[1]).toBe('Food On Track £250.00');
  answer();
  await allAnswered();
  // A figure takes several frames to change.
  for (let frame = 0; frame < 5; frame++) await nextFrame();
  expect(rows()[1]).toBe('Food On Track £250.00');
});

async function fillForm(name: string, amount: string, ...categories: string[]): Promise<void> {
  if (byId('newBudgetDropdown').ariaHidden !== 'false') EventBus.emit('Budget:NewBudgetRequested');
  await userEvent.fill(byId('nameOfBudget'), name);
  await userEvent.fill(byId('budgetAmount'), amount);
  for (const label of document.querySelectorAll<HTMLElement>('#newBudgetCategories label'))
    if (categories.includes(label.innerText.trim()) !== label.querySelector('input')!.checked) label.click();
}

test('a new budget has the categories that were ticked, however alike they look', async () => {
  EventBus.emit('Shortcut:ExpandBudget', { animate: false });
  await fillForm('constructor', '50', 'A - B', '娯楽');
  expect(byId('newBudgetCategorySummary').textContent).toBe('2 categories selected');
  byId('saveNewBudget').click();
  await expect.poll(cards).toEqual(['Food', 'Fun', 'constructor']);
  expect((stored[year] as Record<string, unknown>).constructor).toEqual(budget(50, 'A - B', '娯楽'));
  expect(sent.find(({ path }) => path === '/insert/budget')!.body.before).toEqual(plan);
  EventBus.emit('Budget:CollapseRequested', { animate: false });
});

/** What stands in the form for a new budget while it is open. */
const begun = () =>
  byId('newBudgetDropdown').ariaHidden === 'false' && [
    ...['nameOfBudget', 'budgetAmount'].map((id) => byId<HTMLInputElement>(id).value),
    ...Array.from(document.querySelectorAll<HTMLElement>('#newBudgetCategories label:has(:checked)'), (label) => label.innerText.trim()),
  ];

test('a half-typed budget is there again after a tour, which shows the form too', async () => {
  const own = UserState.CATEGORIES.SPENDING;
  EventBus.emit('Shortcut:ExpandBudget', { animate: false });
  await fillForm('Boat', '1.850,20', 'A - B', '娯楽');
  HalfTyped.interrupt();
  UserState.CATEGORIES.SPENDING = ['Travel', ...own];
  await fillForm('Example', '1');
  EventBus.emit('Budget:CollapseRequested', { animate: false });
  await expect.poll(begun).toBe(false);
  UserState.CATEGORIES.SPENDING = own;
  HalfTyped.goOn();
  await expect.poll(begun).toEqual(['Boat', '1,850.20', 'A - B', '娯楽']);
  EventBus.emit('Budget:CollapseRequested', { animate: false });
});

test('a half-typed budget outlives the settings, and the new start of the workspace once they are saved', async () => {
  const own = UserState.CATEGORIES.SPENDING;
  document.body.insertAdjacentHTML('beforeend', '<p id="besideSettings"><button id="settings">Settings</button><button>Save</button></p>');
  const [settings, save] = byId('besideSettings').querySelectorAll('button');
  EventBus.emit('Shortcut:ExpandBudget', { animate: false });
  await fillForm('Boat', '850,20', 'A - B', '娯楽');
  settings.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  settings.focus();
  byId('fiscalExpandedPortal').inert = true;
  await userEvent.keyboard('{Tab}');
  expect([document.activeElement, begun()]).toEqual([save, ['Boat', '850.20', 'A - B', '娯楽']]);
  byId('fiscalExpandedPortal').inert = false;
  byId('besideSettings').remove();
  await startAnew(() => (UserState.CATEGORIES.SPENDING = ['Boats', ...own.filter((name) => name !== 'A - B')]));
  await expect.poll(begun).toEqual(['Boat', '850.20', '娯楽']);
  UserState.CATEGORIES.SPENDING = own;
  EventBus.emit('Budget:CollapseRequested', { animate: false });
});

test('a guide takes nothing of a half-typed budget, and a click beside the form ends it', async () => {
  const press = (target: Element) => target.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  EventBus.emit('Shortcut:ExpandBudget', { animate: false });
  await fillForm('Boat', '850,20', 'A - B', '娯楽');
  document.body.insertAdjacentHTML('beforeend', '<aside id="docsSideContainer"><button>Start the tour</button></aside>');
  press(document.querySelector('#docsSideContainer button')!);
  expect(begun()).toEqual(['Boat', '850.20', 'A - B', '娯楽']);
  byId('docsSideContainer').remove();
  press(byId('budgetGraphList'));
  expect(begun()).toBe(false);
  await startAnew();
  expect(begun()).toBe(false);
  EventBus.emit('Budget:NewBudgetRequested');
  expect(begun()).toEqual(['', '']);
  EventBus.emit('Budget:CollapseRequested', { animate: false });
});

test('what is typed on while a budget is saved stays, and categories moved elsewhere stay those that were ticked', async () => {
  const own = UserState.CATEGORIES.SPENDING;
  let answer = () => {};
  EventBus.emit('Shortcut:ExpandBudget', { animate: false });
  await fillForm('Boat', '50', '娯楽');
  UserState.CATEGORIES.SPENDING = own.toReversed();
  isLate = new Promise((resolve) => (answer = resolve));
  byId('saveNewBudget').click();
  await expect.poll(() => sent.some(({ path }) => path === '/insert/budget')).toBe(true);
  await fillForm('Car', '60', '娯楽');
  answer();
  isLate = undefined;
  await expect.poll(cards).toEqual(['Food', 'Fun', 'Boat']);
  expect([begun(), stored[year]]).toEqual([['Car', '60', '娯楽'], expect.objectContaining({ Boat: budget(50, '娯楽') })]);
  UserState.CATEGORIES.SPENDING = own;
  await fillForm('', '');
  await userEvent.keyboard('{Escape}');

  document.querySelector<HTMLElement>('[data-budget_settings_name="Fun"]')!.click();
  byId('budgetEditOpen').click();
  await userEvent.fill(byId('editBudgetAmount'), '90');
  isLate = new Promise((resolve) => (answer = resolve));
  byId('budgetSettingsSave').click();
  await expect.poll(() => sent.some(({ path }) => path === '/insert/budget/edit')).toBe(true);
  await userEvent.fill(byId('editBudgetAmount'), '95');
  answer();
  isLate = undefined;
  await expect.poll(() => byId('budgetSettingsAmount').textContent).toBe('£90.00');
  expect([byId<HTMLInputElement>('editBudgetAmount').value, byId('budgetSettingsPopup').ariaHidden]).toEqual(['95', 'false']);
  await startAnew(() => EventBus.emit('Budget:CollapseRequested', { animate: false }));
  await expect.poll(() => byId('budgetSettingsPopup').ariaHidden).toBe('false');
  expect(byId<HTMLInputElement>('editBudgetAmount').value).toBe('95');
  byId('budgetSettingsClose').click();
  EventBus.emit('Budget:CollapseRequested', { animate: false });
});

test('a refused budget is taken out again, and the form keeps what was typed', async () => {
  EventBus.emit('Shortcut:ExpandBudget', { animate: false });
  await fillForm('food', '50');
  byId('saveNewBudget').click();
  await expect.poll(() => warnings).toEqual([expect.stringContaining('There is a budget named food')]);
  const refused = () => [document.activeElement?.id, document.activeElement?.ariaInvalid];
  expect([sent, refused()]).toEqual([[], ['nameOfBudget', 'true']]);
  await fillForm('', '');
  await userEvent.keyboard('{Enter}');
  expect(refused()).toEqual(['nameOfBudget', 'true']);

  refuses = ['/insert/budget'];
  await fillForm('Pets', '50');
  byId('saveNewBudget').click();
  await expect.poll(() => warnings.at(-1)).toBe('Budget Not Created: Not today.');
  expect([UserState.BUDGET, byId<HTMLInputElement>('nameOfBudget').value]).toEqual([plan, 'Pets']);
  EventBus.emit('Budget:CollapseRequested', { animate: false });
});

test('what the server did though its answer was lost ends the form without blaming anybody', async () => {
  const follow = () => {
    loses = false;
    fillBudgets(structuredClone(stored));
    noteApplied(['budgets'], {});
    changeLedger();
  };
  EventBus.emit('Shortcut:ExpandBudget', { animate: false });
  await fillForm('Pets', '50');
  loses = true;
  byId('saveNewBudget').click();
  await expect.poll(() => warnings).toEqual([expect.stringMatching('^Change Not Confirmed: No answer came.')]);
  follow();
  await expect.poll(() => byId('newBudgetDropdown').ariaHidden).toBe('true');

  const settings = () => byId('budgetSettingsPopup').ariaHidden;
  await expect.poll(cards).toEqual(['Food', 'Fun', 'Pets']);
  document.querySelector<HTMLElement>('[data-budget_settings_name="Pets"]')!.click();
  byId('budgetEditOpen').click();
  await userEvent.fill(byId('editBudgetName'), 'Cats');
  loses = true;
  byId('budgetSettingsSave').click();
  await expect.poll(() => byId('editBudgetStatus').textContent).toMatch('No answer came.');
  follow();
  await expect.poll(settings).toBe('true');

  await expect.poll(cards).toEqual(['Food', 'Fun', 'Cats']);
  document.querySelector<HTMLElement>('[data-budget_settings_name="Cats"]')!.click();
  loses = true;
  warnings.length = 0;
  byId('budgetSettingsDelete').click();
  await expect.poll(() => warnings.at(-1)).toMatch('Change Not Confirmed: No answer came.');
  expect(settings()).toBe('false');
  follow();
  await expect.poll(settings).toBe('true');
  expect(warnings.length).toBe(1);
  EventBus.emit('Budget:CollapseRequested', { animate: false });
});

test('a deletion or a period that the server refuses comes back', async () => {
  EventBus.emit('Shortcut:ExpandBudget', { animate: false });
  refuses = ['/insert/budget'];
  document.querySelector<HTMLElement>('[data-budget_settings_name="Fun"]')!.click();
  byId('budgetSettingsDelete').click();
  await expect.poll(() => warnings).toEqual(['Budget Not Deleted: Not today.']);
  expect([UserState.BUDGET, byId('budgetSettingsPopup').ariaHidden]).toEqual([plan, 'false']);
  byId('budgetSettingsClose').click();
  EventBus.emit('Budget:CollapseRequested', { animate: false });
  document.querySelector<HTMLElement>('[data-budget_period="Food"][data-budget_period_value="daily"]')!.click();
  await expect.poll(() => warnings.length).toBe(2);
  expect(UserState.BUDGET).toEqual(plan);
});

test('open settings follow another device, but for what was changed in them', async () => {
  EventBus.emit('Shortcut:ExpandBudget', { animate: false });
  document.querySelector<HTMLElement>('[data-budget_settings_name="Fun"]')!.click();
  document.querySelector<HTMLElement>('[data-budget_settings_category="食品"]')!.click();
  const theirs = (budgets: object) => {
    stored = { [year]: { Food: budget(400, 'Food'), ...budgets } };
    fillBudgets(structuredClone(stored));
    changeLedger();
  };
  theirs({ Fun: budget(95, '娯楽', 'A & B') });
  await expect.poll(() => byId<HTMLInputElement>('editBudgetAmount').value).toBe('95');
  const ticked = [...document.querySelectorAll<HTMLElement>('.budgetSettingsCategoryCheck:checked')];
  expect(ticked.map(({ dataset }) => dataset.budget_settings_category)).toEqual(['食品', '娯楽']);
  theirs({ Theatre: budget(95, '娯楽', 'A & B') });
  await expect.poll(() => byId<HTMLInputElement>('editBudgetName').value).toBe('Theatre');
  expect([byId('budgetSettingsPopup').ariaHidden, document.querySelectorAll('.budgetSettingsCategoryCheck:checked').length]).toEqual([
    'false',
    2,
  ]);
  theirs({});
  await expect.poll(() => warnings).toEqual(['Budget Changed Elsewhere: Theatre was renamed or deleted on another device.']);
  expect(byId('budgetSettingsPopup').ariaHidden).toBe('true');
  EventBus.emit('Budget:CollapseRequested', { animate: false });
});

test('a tour gives open settings back, with what was typed', async () => {
  const show = (budgets: BudgetPlan) => {
    stored = budgets;
    fillBudgets(structuredClone(budgets));
    changeLedger();
  };
  EventBus.emit('Shortcut:ExpandBudget', { animate: false });
  document.querySelector<HTMLElement>('[data-budget_settings_name="Fun"]')!.click();
  byId('budgetEditOpen').click();
  await userEvent.fill(byId('editBudgetName'), 'Theatre');

  HalfTyped.interrupt();
  show({ [year]: { Travel: budget(90) } });
  await expect.poll(cards).toEqual(['Travel']);
  EventBus.emit('Budget:CollapseRequested', { animate: false });
  await expect.poll(() => byId('budgetSettingsPopup').ariaHidden).toBe('true');

  // Another device has changed it meanwhile.
  show({ [year]: { Food: budget(400, 'Food'), Fun: budget(95, '娯楽') } });
  HalfTyped.goOn();
  await expect.poll(() => byId('budgetSettingsPopup').ariaHidden).toBe('false');
  const typed = ['editBudgetName', 'editBudgetAmount'].map((id) => byId<HTMLInputElement>(id).value);
  expect([typed, byId('budgetEditPanel').hidden, warnings]).toEqual([['Theatre', '95'], false, []]);
  byId('budgetSettingsClose').click();
  EventBus.emit('Budget:CollapseRequested', { animate: false });
});

test('the focus is back at its budget after a change, under a new name too', async () => {
  const focused = () => document.activeElement!.ariaLabel;
  EventBus.emit('Shortcut:ExpandBudget', { animate: false });
  document.querySelector<HTMLElement>('[data-budget_settings_name="Fun"]')!.focus();
  await userEvent.keyboard('{Enter}');
  document.querySelector<HTMLElement>('[data-budget_settings_category="食品"]')!.click();
  byId('budgetSettingsSave').click();
  await expect.poll(() => [byId('budgetSettingsPopup').ariaHidden, focused()]).toEqual(['true', 'Open Fun budget settings']);
  // News from another device write the cards anew while the settings are open.
  await userEvent.keyboard('{Enter}');
  stored = { [year]: { ...(stored[year] as object), Pets: budget(20) } } as BudgetPlan;
  fillBudgets(structuredClone(stored));
  changeLedger();
  await expect.poll(cards).toEqual(['Food', 'Fun', 'Pets']);
  expect(document.querySelector<HTMLElement>('.is-settings-card')!.dataset.budget_card).toBe('Fun');
  await userEvent.keyboard('{Escape}');
  expect(focused()).toBe('Open Fun budget settings');
  EventBus.emit('Budget:CollapseRequested', { animate: false });
});

test('the last budget stays on the preview, and a budget keeps a category', async () => {
  stored = { [year]: { Food: budget(400, 'Food') } };
  fillBudgets(structuredClone(stored));
  EventBus.emit('Shortcut:ExpandBudget', { animate: false });
  changeLedger();
  await expect.poll(cards).toEqual(['Food']);
  document.querySelector<HTMLElement>('[data-budget_settings_name="Food"]')!.click();
  byId('budgetSettingsKeepPreview').click();
  byId('budgetSettingsSave').click();
  expect([warnings.at(-1), byId<HTMLInputElement>('budgetSettingsKeepPreview').checked]).toEqual([
    expect.stringMatching('^Preview Required'),
    true,
  ]);
  document.querySelector<HTMLElement>('.budgetSettingsCategoryCheck:checked')!.click();
  byId('budgetSettingsSave').click();
  expect([warnings.at(-1), sent]).toEqual([expect.stringMatching('^Budget Category Required'), []]);
  byId('budgetSettingsClose').click();
  EventBus.emit('Budget:CollapseRequested', { animate: false });
});

test('a category that has left the settings stays in its budget', async () => {
  stored = { [year]: { Food: budget(400, 'Food', 'Coffee') } };
  fillBudgets(structuredClone(stored));
  EventBus.emit('Shortcut:ExpandBudget', { animate: false });
  changeLedger();
  await expect.poll(cards).toEqual(['Food']);
  document.querySelector<HTMLElement>('[data-budget_settings_name="Food"]')!.click();
  expect(byId<HTMLButtonElement>('budgetSettingsSave').disabled).toBe(true);
  byId<HTMLInputElement>('editBudgetAmount').value = '450';
  byId('editBudgetAmount').dispatchEvent(new InputEvent('input', { bubbles: true }));
  byId('budgetSettingsSave').click();
  await expect.poll(() => stored).toEqual({ [year]: { Food: budget(450, 'Food', 'Coffee') } });
  expect(sent.filter(({ path }) => path === '/insert/budget')).toEqual([]);
  EventBus.emit('Budget:CollapseRequested', { animate: false });
});

test('a row menu is walked by keys and gives the focus back', async () => {
  const toggle = document.querySelector<HTMLElement>('[data-preview_budget_menu="Food"] .previewBudgetMenuToggle')!;
  const focused = () => (document.activeElement as HTMLElement).innerText.trim() || document.activeElement!.ariaLabel;
  toggle.focus();
  await userEvent.keyboard('{Enter}');
  expect(focused()).toBe('View Transactions');
  await userEvent.keyboard('{ArrowDown}{ArrowRight}');
  expect(focused()).toBe('Month');
  await userEvent.keyboard('{ArrowUp}{Enter}');
  expect([focused(), toggle.ariaExpanded]).toEqual(['Open Food menu', 'false']);
  await expect.poll(() => stored.__display_periods).toEqual({ Food: 'weekly' });
  await userEvent.keyboard('{Enter}{Escape}');
  expect([focused(), toggle.ariaExpanded]).toEqual(['Open Food menu', 'false']);
});
