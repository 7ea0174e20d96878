import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { UiElement } from '#core/elements/element';
import '../../../../ui/styles/main.css';
import { openStage } from '../testing/stage';
import { CustomSelect, type CustomSelectEventDetail } from './customSelect';

let stage: HTMLElement;

beforeEach(async () => {
  stage = await openStage();
  return () => stage.remove();
});

function add(markup: string): CustomSelect {
  stage.insertAdjacentHTML('beforeend', markup);
  return stage.querySelector<CustomSelect>('custom-select:last-of-type')!;
}
const optionsOf = (count: number) =>
  Array.from({ length: count }, (_, index) => `<option value="${index}">Choice ${index}</option>`).join('');
const trigger = (select: CustomSelect) => select.shadowRoot!.querySelector<HTMLElement>('.select-trigger')!;
const label = (select: CustomSelect) => trigger(select).querySelector('.select-value')!;
const rows = (select: CustomSelect) => [...select._dropdown.querySelectorAll<HTMLElement>('.select-option')].filter((row) => !row.hidden);
const focused = (select: CustomSelect) => select._dropdown.querySelector<HTMLElement>('.focused')?.dataset.value;
const isOpen = (select: CustomSelect) => trigger(select).getAttribute('aria-expanded') === 'true';
/** Its list fades before it can open again. */
const closed = (select: CustomSelect) => vi.waitFor(() => expect(select._dropdown.dataset.portaled).toBeUndefined());

function listen(select: CustomSelect): [string, CustomSelectEventDetail, unknown][] {
  const heard: [string, CustomSelectEventDetail, unknown][] = [];
  const note = (event: Event) => heard.push([event.type, (event as CustomEvent<CustomSelectEventDetail>).detail, select.value]);
  for (const name of ['change', 'select']) stage.addEventListener(name, note);
  return heard;
}

test('a single select takes any value, and shows its placeholder for one it does not know', () => {
  const select = add('<custom-select><option disabled selected>Choose one</option><option value="a">Alpha</option></custom-select>');
  expect([select.value, label(select).textContent, label(select).className]).toEqual(['', 'Choose one', 'select-value placeholder']);
  expect([select.setValue('a').value, label(select).textContent, label(select).className]).toEqual(['a', 'Alpha', 'select-value']);
  expect([select.setValue(5).value, label(select).textContent, select.getAttribute('value')]).toEqual(['5', 'Choose one', '5']);
  expect([select.setValue(null).value, select.hasAttribute('value')]).toEqual(['', false]);
});

test('its options tell what is chosen, so that the markup can be stored and put back', () => {
  const select = add(`<custom-select multiple value="1,3">${optionsOf(5)}</custom-select>`);
  const chosen = () => [...select.querySelectorAll('option[selected]')].map((option) => (option as HTMLOptionElement).value);
  expect([select.value, chosen(), select.getAttribute('value'), label(select).textContent]).toEqual([
    ['1', '3'],
    ['1', '3'],
    '["1","3"]',
    'Choice 1, Choice 3',
  ]);
  select.selectValue('4');
  expect([chosen(), label(select).textContent]).toEqual([['1', '3', '4'], '3 selected']);
  select.value = [];
  expect([chosen(), select.hasAttribute('value'), label(select).textContent]).toEqual([[], false, 'Select an option']);
});

test('a pick is heard outside, a written value is not', () => {
  const single = add(`<custom-select value="1">${optionsOf(3)}</custom-select>`);
  const heard = listen(single);
  single.value = '2';
  single.selectValue('0');
  expect(heard).toEqual([
    ['change', { value: '0', oldValue: '2' }, '0'],
    ['select', { value: '0', oldValue: '2' }, '0'],
  ]);
});

test('an action menu keeps its label and is back at it before anyone hears of the pick', () => {
  const menu = add(
    '<custom-select><option value="default" selected disabled data-remove="true" data-maintain="true">Ledger</option><option value="income">Income</option></custom-select>',
  );
  const heard = listen(menu);
  menu.selectValue('income');
  expect(heard.map(([type, { value }, held]) => [type, value, held])).toEqual([
    ['select', 'income', 'default'],
    ['change', 'income', 'default'],
  ]);
  menu.openDropdown();
  expect([label(menu).textContent, rows(menu).length]).toEqual(['Ledger', 1]);
});

test('marks what waits for the user', () => {
  const select = add(`<custom-select>${optionsOf(2)}</custom-select>`);
  select.setOptionAttention('1', true);
  select.openDropdown();
  expect([rows(select)[1]!.ariaLabel, select.querySelectorAll('option')[1]!.dataset.attention]).toEqual(['Choice 1, needs review', 'true']);
  select.setOptionAttention('1', 1 as unknown as boolean);
  expect([rows(select)[1]!.ariaLabel, select.querySelectorAll('option')[1]!.dataset.attention]).toEqual([null, 'false']);
});

test('texts of options are never markup', () => {
  const select = add(
    '<custom-select><option value="&quot;&gt;" data-detail="&lt;i&gt;" selected>&lt;b&gt;Bold&lt;/b&gt;</option></custom-select>',
  );
  select.openDropdown();
  expect(label(select).textContent).toBe('<b>Bold</b> <i>');
  expect(rows(select)[0]!.dataset.value).toBe('">');
});

test('works by keyboard alone, and leaves the dialog around it open', async () => {
  const select = add(
    `<custom-select>${optionsOf(4)}<option disabled>Section</option><option value="last">Last</option></custom-select><button>Next</button>`,
  );
  let escapes = 0;
  // As a dialog does that wants the key before whatever lies below it.
  const countEscape = (event: KeyboardEvent) => (escapes += Number(event.key === 'Escape'));
  document.addEventListener('keydown', countEscape, { capture: true });
  onTestFinished(() => document.removeEventListener('keydown', countEscape, { capture: true }));
  select.focus();
  await userEvent.keyboard('{ArrowUp}');
  expect(isOpen(select)).toBe(false);
  await userEvent.keyboard('{ArrowDown}');
  expect([isOpen(select), focused(select)]).toEqual([true, '0']);
  await userEvent.keyboard('{End}{ArrowDown}{ArrowUp}');
  expect(focused(select)).toBe('3');
  await userEvent.keyboard('{Enter}');
  expect([isOpen(select), select.value]).toEqual([false, '3']);
  await closed(select);
  await userEvent.keyboard(' la');
  expect(focused(select)).toBe('last');
  await userEvent.keyboard('{Escape}');
  expect([isOpen(select), escapes]).toEqual([false, 0]);
  await userEvent.keyboard('{Escape}');
  expect(escapes).toBe(1);
  await closed(select);
  await userEvent.keyboard('{Enter}{Tab}');
  expect([isOpen(select), document.activeElement?.textContent]).toEqual([false, 'Next']);
});

test('a name of several words is typed with its blanks', async () => {
  const select = add('<custom-select><option>Barclays Current</option><option>Barclays Savings</option></custom-select>');
  // A busy computer may take longer from one letter to the next than people do.
  const clock = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(0);
  onTestFinished(() => clock.mockRestore());
  select.focus();
  await userEvent.keyboard('{Enter}barclays s');
  expect([isOpen(select), focused(select)]).toEqual([true, 'Barclays Savings']);
  await userEvent.keyboard(' ');
  expect([isOpen(select), select.value]).toEqual([false, 'Barclays Savings']);
});

test('whoever is at an option by keyboard chooses that one or none, though another device changes what there is', async () => {
  const select = add(`<custom-select>${optionsOf(3)}</custom-select>`);
  const heard = listen(select);
  const offer = (...names: string[]) => {
    select.replaceChildren();
    new UiElement(select).addOptions(names.map((text) => ({ text })));
  };
  offer('Amex', 'Barclaycard', 'Monzo');
  select.focus();
  await userEvent.keyboard('{Enter}{ArrowDown}');
  offer('Aqua', 'Amex', 'Barclaycard', 'Monzo');
  expect(focused(select)).toBe('Barclaycard');
  for (const last of ['Monzo', 'Nationwide']) offer('Aqua', 'Amex', last);
  await userEvent.keyboard('{Enter}');
  expect([isOpen(select), select.value, heard]).toEqual([false, '', []]);
});

test('typing opens a closed list at what is typed for, but no menu', async () => {
  const long = add(`<custom-select>${optionsOf(40)}</custom-select>`);
  long.focus();
  await userEvent.keyboard('ice 2{Tab}');
  expect([long.value, isOpen(long)]).toEqual(['2', false]);
  const short = add('<custom-select><option>Amex</option><option>Monzo</option></custom-select>');
  short.focus();
  await userEvent.keyboard('mo{Enter}');
  expect([short.value, isOpen(short)]).toEqual(['Monzo', false]);
  const menu = add('<custom-select data-maintain="true"><option value="default">More</option><option>Delete</option></custom-select>');
  menu.focus();
  await userEvent.keyboard('d');
  expect(isOpen(menu)).toBe(false);
});

test('a key that is held down neither opens the list nor chooses in it', async () => {
  const select = add(`<custom-select value="0">${optionsOf(3)}</custom-select>`);
  const trigger = select.shadowRoot!.querySelector('.select-trigger')!;
  const hold = (key: string) =>
    trigger.dispatchEvent(new KeyboardEvent('keydown', { key, repeat: true, bubbles: true, composed: true, cancelable: true }));
  for (const key of ['Enter', ' ']) hold(key);
  expect(isOpen(select)).toBe(false);
  select.focus();
  await userEvent.keyboard('{Enter}{ArrowDown}');
  for (const key of ['Enter', ' ']) hold(key);
  expect([isOpen(select), select.value]).toEqual([true, '0']);
});

test('a long list is searched, and gives the focus back', async () => {
  const short = add(`<custom-select>${optionsOf(12)}<option data-remove="true">Removed</option></custom-select>`);
  short.openDropdown();
  expect([rows(short).length, short._dropdown.querySelector('input')]).toEqual([12, null]);
  const select = add(`<custom-select>${optionsOf(40)}</custom-select><button>Next</button>`);
  select.value = '30';
  select.focus();
  await userEvent.keyboard('{Enter}');
  const row = select._dropdown.querySelector<HTMLElement>('.selected')!.getBoundingClientRect();
  const list = select._dropdown.getBoundingClientRect();
  expect(row.top > list.top && row.bottom <= list.bottom, 'the chosen row is in sight').toBe(true);
  await userEvent.keyboard('ICE 2');
  expect([rows(select).length, focused(select)]).toEqual([11, '2']);
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect([select.value, isOpen(select), document.activeElement]).toEqual(['20', false, select]);
  await closed(select);
  expect(rows(select)).toHaveLength(40);
  await userEvent.keyboard('{Enter}nothing');
  expect([rows(select).length, focused(select)]).toEqual([0, undefined]);
  await userEvent.keyboard('{Tab}');
  expect([isOpen(select), document.activeElement?.textContent]).toEqual([false, 'Next']);
});

test('Tab takes what was typed for, and nothing that the pointer only passes', async () => {
  const select = add(`<custom-select>${optionsOf(40)}</custom-select><button>Next</button>`);
  select.focus();
  await userEvent.keyboard('{Enter}ice 2{Tab}');
  expect([select.value, isOpen(select), document.activeElement?.textContent]).toEqual(['2', false, 'Next']);
  await closed(select);
  select.focus();
  await userEvent.keyboard('{Enter}ice 3');
  await userEvent.hover(rows(select)[4]!);
  await userEvent.keyboard('{Tab}');
  expect([select.value, isOpen(select)]).toEqual(['2', false]);
});

test('a press picks once, however long it is held, and keeps the keys working', async () => {
  const select = add(`<custom-select multiple>${optionsOf(4)}</custom-select>`);
  await userEvent.click(select);
  await userEvent.click(rows(select)[2]!, { delay: 500 });
  expect([select.value, isOpen(select)]).toEqual([['2'], true]);
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(select.value).toEqual(['2', '3']);

  // Names of its own: the list before is still fading out, and a press must not look for its rows there.
  const single = add(`<custom-select>${optionsOf(4).replaceAll('Choice', 'Other')}</custom-select>`);
  single.openDropdown();
  expect([isOpen(select), isOpen(single)], 'one list at a time').toEqual([false, true]);
  await userEvent.click(rows(single)[1]!);
  expect([single.value, isOpen(single)]).toEqual(['1', false]);
  await closed(single);
  await userEvent.click(single);
  expect(isOpen(single), 'a press of its own').toBe(true);
});

test('a double click opens the list, and one on an option presses nothing beneath it', async () => {
  const select = add(`<custom-select>${optionsOf(3)}</custom-select>`);
  stage.insertAdjacentHTML('beforeend', '<button style="position: fixed; inset: 0; z-index: -1">Add to ledger</button>');
  const pressed = vi.fn();
  stage.querySelector('button')!.addEventListener('click', pressed);
  await userEvent.dblClick(trigger(select));
  expect(isOpen(select)).toBe(true);
  await vi.waitFor(() => expect(rows(select)[1].getBoundingClientRect().height).toBeGreaterThan(0));
  const { x, y } = rows(select)[1].getBoundingClientRect();
  await userEvent.click(rows(select)[1]);
  await closed(select);
  const under = document.elementFromPoint(x + 5, y + 5)!;
  for (const detail of [2, 1]) under.dispatchEvent(new MouseEvent('click', { detail, clientX: x + 5, clientY: y + 5, bubbles: true }));
  expect([select.value, under.textContent, pressed.mock.calls.length]).toEqual(['1', 'Add to ledger', 1]);
});

test('a click elsewhere closes the list of any select, not only of the last one on the page', async () => {
  const first = add(`<custom-select>${optionsOf(2)}</custom-select>`);
  add(`<custom-select>${optionsOf(2)}</custom-select>`);
  first.openDropdown();
  document.body.click();
  expect(isOpen(first)).toBe(false);
});

test('a pointer that goes away closes the list, unless asked to stay', async () => {
  const select = add(`<custom-select>${optionsOf(2)}</custom-select>`);
  const move = (clientY: number) => document.dispatchEvent(new MouseEvent('mousemove', { clientX: 100, clientY }));
  select.openDropdown();
  const { bottom } = select._dropdown.getBoundingClientRect();
  move(bottom + 200);
  expect(isOpen(select), 'a pointer that was never there').toBe(true);
  move(bottom + 50);
  expect(isOpen(select)).toBe(true);
  move(bottom + 51);
  expect(isOpen(select)).toBe(false);
  select.openDropdown();
  expect(isOpen(select), 'while it fades').toBe(false);
  await closed(select);
  select.openDropdown();
  select.stopDropdownMouseTracking();
  move(bottom + 200);
  expect(isOpen(select)).toBe(true);
});

test.each([
  ['a short list, whose trigger has the focus', 4, '{ArrowDown}{ArrowDown}', 'Choice 1'],
  ['a long list, whose search has it', 40, '{ArrowDown}3{ArrowDown}', 'Choice 13'],
])('moving through %s is heard', async (_, count, keys, heard) => {
  const select = add(`<custom-select aria-label="Card">${optionsOf(count)}</custom-select>`);
  select.focus();
  await userEvent.keyboard(keys);
  let focus: Element = document.activeElement!;
  while (focus.shadowRoot?.activeElement) focus = focus.shadowRoot.activeElement;
  const tree = focus.getRootNode() as ShadowRoot;
  const list = tree.getElementById(focus.getAttribute('aria-controls')!)!;
  const row = tree.getElementById(focus.getAttribute('aria-activedescendant')!)!;
  expect([focus.role, list.role, list.ariaLabel, row.role, row.textContent.trim()]).toEqual([
    'combobox',
    'listbox',
    'Card',
    'option',
    heard,
  ]);
  expect([list.contains(row), row.checkVisibility()]).toEqual([true, true]);
});

test('a list without rows says so', async () => {
  const select = add('<custom-select></custom-select>');
  select.openDropdown();
  expect(select._dropdown.textContent.trim()).toBe('Nothing to choose from');
  new UiElement(select).addOptions(Array.from({ length: 20 }, (_, index) => ({ text: `Card ${index}` })));
  select.closeDropdown();
  await closed(select);
  select.focus();
  await userEvent.keyboard('{Enter}x');
  expect(select._dropdown.textContent).toContain('Nothing found');
  new UiElement(select).empty();
  await Promise.resolve();
  expect([select.optionCount, rows(select).length]).toEqual([0, 0]);
});

test('a name typed in full is meant, though others are found by it too', async () => {
  const select = add(
    `<custom-select><option data-keywords="Northern Ireland">United Kingdom</option><option>Ireland</option>${optionsOf(12)}</custom-select>`,
  );
  select.focus();
  await userEvent.keyboard('{Enter}ireland{Enter}');
  expect(select.value).toBe('Ireland');
});

test('a value with a comma in it is one value from the start', () => {
  const select = add('<custom-select multiple value="Food, drink"><option>Food, drink</option><option>Food</option></custom-select>');
  expect(select.value).toEqual(['Food, drink']);
});

test('a disabled select stays shut for the user', async () => {
  const select = add(`<custom-select disabled>${optionsOf(2)}</custom-select>`);
  expect(trigger(select).tabIndex).toBe(-1);
  trigger(select).click();
  expect(isOpen(select)).toBe(false);
  select.disabled = false;
  expect(trigger(select).tabIndex).toBe(0);
});

test('a select that leaves the page takes its list along, and opens again later', () => {
  const select = add(`<custom-select>${optionsOf(2)}</custom-select>`);
  select.openDropdown();
  expect(select.shadowRoot!.contains(select._dropdown)).toBe(false);
  select.remove();
  expect([select.shadowRoot!.contains(select._dropdown), CustomSelect.activeSelect]).toEqual([true, null]);
  stage.append(select);
  select.openDropdown();
  expect(isOpen(select)).toBe(true);
});
