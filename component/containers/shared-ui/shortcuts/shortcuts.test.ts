/*
 * Presses real keys in a browser and records what a Shortcuts instance emits on EventBus. The
 * page, the switches and the record are renewed before each test, while the instance and the
 * registered elements serve them all. Most of the weight rests on type, which parts what was heard
 * while the modifier was down from what came after its release, and so shows whether a key acts at
 * once or waits.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '#containers/shared-ui/select/customSelect';
import { EditedRow } from '#containers/transaction/editing/editedRow';
import { Calendar } from '#core/constants';
import { EventBus } from '#core/eventBus';
import { UserState } from '#core/state/userState';
import { buildShortcutGuide } from './shortcutGuide';
import { Shortcuts } from './shortcuts';

/**
 * Empty elements will do, since ":defined" asks only for a registered class. Bulk Edit has none
 * here, and a test below counts on that.
 */
const containers = ['tool-bar', 'budget', 'loans', 'sinking-fund', 'transaction', 'input-ledger', 'settings'];
/**
 * Only these topics are recorded, so an empty result speaks for them alone.
 */
const topics = [
  'Shortcut:searchTransaction',
  'Shortcut:filterTransaction',
  'Shortcut:PreviewBudget',
  'Shortcut:PreviewLoans',
  'Shortcut:ExpandBudget',
  'Shortcut:ExpandLoans',
  'Shortcut:PreviewSinkingFund',
  'Shortcut:SaveEdit',
  'Shortcut:SpendingMonth',
  'Budget:CollapseRequested',
  'Loans:CollapseRequested',
  'Settings:OpenTab',
  'ToolBar:Context',
] as const;

const keys = new Shortcuts();
const year = String(Calendar.THIS_YEAR).slice(-2);
let heard: unknown[];
let removers: (() => void)[];

// A name can be registered only once per page, and a second define would throw, so this can't move
// into beforeEach.
beforeAll(() => {
  for (const name of containers) customElements.define(`${name}-container`, class extends HTMLElement {});
  keys.onInit();
});
beforeEach(() => {
  const options = (values: number[]) => values.map((value) => `<option value="${value}">${value}</option>`).join('');
  document.body.innerHTML = `${containers.map((name) => `<${name}-container></${name}-container>`).join('')}
    <div id="toolBarContainer" data-toolbar_mode="default"></div><input>
    <custom-select id="monthSelectSpending" multiple>${options(Array.from({ length: 13 }, (_, month) => month))}</custom-select>
    <custom-select id="selectYear" multiple>${options([1, Calendar.THIS_YEAR])}</custom-select>`;
  Object.assign(UserState.INTERFACE, { BUDGETS: true, LOANS: true, SINKING_FUND: true });
  heard = [];
  // A topic without a payload is noted by its name, one with a payload as a pair. The void keeps
  // the length that push returns from reaching the bus.
  removers = topics.map((topic) =>
    EventBus.subscribe(topic, (payload: unknown) => void heard.push(payload === undefined ? topic : [topic, payload])),
  );
});
afterEach(() => removers.forEach((remove) => remove()));

const mod = navigator.platform.startsWith('Mac') ? 'Meta' : 'Control';
/** Types while the modifier is held, and tells what was heard before and after it was let go. */
async function type(typed: string): Promise<unknown[][]> {
  // A fresh list, so that nothing heard earlier is counted.
  heard = [];
  await userEvent.keyboard(`{${mod}>}${typed}`);
  // A copy, because heard goes on growing when the modifier is let go; its length then marks where
  // the second part begins.
  const before = [...heard];
  await userEvent.keyboard(`{/${mod}}`);
  return [before, heard.slice(before.length)];
}

test('keys act at once, or wait for what may follow until the modifier is let go', async () => {
  expect(await type('f')).toEqual([['Shortcut:searchTransaction'], []]);
  expect(await type('{Shift>}f{/Shift}')).toEqual([['Shortcut:filterTransaction'], []]);
  // "b" may still become "b" with the arrow, and "1" may become "12", so both wait for the
  // release. "12" can't grow any further and acts at once.
  expect(await type('b')).toEqual([[], ['Shortcut:PreviewBudget']]);
  expect(await type('b{ArrowDown}')).toEqual([['Budget:CollapseRequested'], []]);
  expect(await type('1')).toEqual([[], [['Shortcut:SpendingMonth', '1']]]);
  expect(await type('12')).toEqual([[['Shortcut:SpendingMonth', '12']], []]);
  // No entry begins with "q", and the "b" after it is lost as well. After "f", which has already
  // acted, "b" starts afresh.
  expect(await type('qb')).toEqual([[], []]);
  expect(await type('fb')).toEqual([['Shortcut:searchTransaction'], ['Shortcut:PreviewBudget']]);
  const chosen = vi.fn();
  document.getElementById('selectYear')!.addEventListener('change', chosen);
  // The result isn't read here, as the year emits no topic. The select's value and a single change
  // event are the proof.
  await type(year);
  expect([(document.getElementById('selectYear') as HTMLInputElement).value, chosen.mock.calls.length]).toEqual([
    [String(Calendar.THIS_YEAR)],
    1,
  ]);
});

test('without the modifier a key is text, and an open editor takes Save', async () => {
  document.querySelector('input')!.focus();
  await userEvent.keyboard('fb12');
  expect([document.querySelector('input')!.value, heard]).toEqual(['fb12', []]);
  // The input still has the focus and no row is edited, so neither of the two entries for "s"
  // holds.
  expect(await type('s')).toEqual([[], []]);
  EditedRow.set({ row: { id: 1, ledger: 'Spending' }, isAlone: true, mount: () => {} });
  expect(await type('s')).toEqual([['Shortcut:SaveEdit'], []]);
  EditedRow.set(null);
  // Removing the input also takes the focus out of a text field, which frees "s" for Sinking
  // Funds.
  document.querySelector('input')!.remove();
  expect(await type('s')).toEqual([['Shortcut:PreviewSinkingFund'], []]);
});

test('of two expanded workspaces the older one closes, and what is switched off stays asleep', async () => {
  const bar = document.getElementById('toolBarContainer')!;
  bar.dataset.toolbar_mode = 'budget-expanded';
  // Plays the tool bar's part: the mode has to move on when the context arrives, because the older
  // workspace is closed only if the mode is no longer its own.
  EventBus.subscribe('ToolBar:Context', (context) => (bar.dataset.toolbar_mode = context?.mode));
  await type('{Shift>}l{/Shift}');
  // On a busy computer the older one has closed before the keys are up.
  expect(heard.slice(0, 3)).toEqual([
    ['Shortcut:PreviewLoans', { skipDefaultToolbarContext: true }],
    ['Shortcut:ExpandLoans', { syncToolbarContext: false }],
    ['ToolBar:Context', { mode: 'loans-expanded', view: 'loans' }],
  ]);
  // The collapse comes from a timer of 430 ms, so it has to be waited for.
  await vi.waitFor(() => expect(heard.at(-1)).toEqual(['Budget:CollapseRequested', { syncToolbarContext: false }]));
  const titles = () => buildShortcutGuide().flatMap(({ shortcuts }) => shortcuts.map(({ title }) => title));
  expect(titles()).toContain('Loan preview');
  UserState.INTERFACE.LOANS = false;
  // The switch is read at the press, so turning it off works without a new start.
  expect(await type('l')).toEqual([[], []]);
  expect(titles()).not.toContain('Loan preview');
  expect(titles()).not.toContain('Bulk Edit');
});

test('keys lead nowhere that a dialog or the settings hide', async () => {
  const help = [[['Settings:OpenTab', { tab: 'help' }]], []];
  // The inert workspace silences "f" but not "k", which leads to the settings. The backdrop
  // doesn't count yet, as its aria-hidden is "true".
  document.body.insertAdjacentHTML('beforeend', '<div class="main" inert></div><div class="dialog-backdrop" aria-hidden="true"></div>');
  expect([await type('f'), await type('k')]).toEqual([[[], []], help]);
  // From here on the backdrop covers the settings too, and both keys fall silent.
  document.querySelector('.dialog-backdrop')!.ariaHidden = 'false';
  expect([await type('f'), await type('k')]).toEqual([
    [[], []],
    [[], []],
  ]);
});

test('a silence that somebody asks for holds for its time', async () => {
  // The clock stands still, so the silence can't run out while the keys are pressed.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now());
  EventBus.emit('Shortcuts:Suppress', { duration: 300 });
  // A later, shorter request must not cut the first one short.
  EventBus.emit('Shortcuts:Suppress', { duration: 1 });
  expect(await type('f')).toEqual([[], []]);
  // Date.now() still gives the frozen time, so this lands exactly 300 ms on, where the silence is
  // already over.
  clock.mockReturnValue(Date.now() + 300);
  expect(await type('f')).toEqual([['Shortcut:searchTransaction'], []]);
  clock.mockRestore();
});
