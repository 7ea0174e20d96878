import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../../../ui/styles/main.css';
import { openStage } from '../testing/stage';
import { CustomDate, type CustomDateEventDetail } from './customDate';

let stage: HTMLElement;
const today = new Intl.DateTimeFormat('en-GB').format(new Date());

beforeEach(async () => {
  stage = await openStage();
  return () => stage.remove();
});

function add(markup: string): CustomDate {
  stage.insertAdjacentHTML('beforeend', markup);
  return stage.querySelector<CustomDate>('custom-date:last-of-type')!;
}
const part = <E extends HTMLElement>(date: CustomDate, name: string) => date.shadowRoot!.querySelector<E>(`.date-${name}`)!;
const field = (date: CustomDate) => part<HTMLInputElement>(date, 'input');
const layer = () => document.querySelector('[data-shared-date-root]')!.shadowRoot!;
const openPanel = () => layer().querySelector<HTMLElement>('.date-panel[aria-hidden=false]')!;
const focusedDay = () => (layer().activeElement as HTMLElement | null)?.dataset.date;
/** Its calendar fades before it can open again. */
const closed = (date: CustomDate) => vi.waitFor(() => expect(part(date, 'panel')).not.toBeNull());

/** What a form hears: the new date and the one before. */
function listen(date: CustomDate): string[] {
  const heard: string[] = [];
  const note = ({ type, detail }: Event & { detail?: CustomDateEventDetail }) =>
    detail?.isoValue !== undefined && heard.push(`${type} ${detail.oldValue}>${detail.value}`);
  for (const name of ['input', 'change']) date.addEventListener(name, note);
  return heard;
}

test('shows today unless told otherwise, and takes any common form', () => {
  const date = add('<custom-date></custom-date>');
  const heard = listen(date);
  expect([date.value, field(date).value, date.getAttribute('value')]).toEqual([today, today, today.split('/').reverse().join('-')]);
  date.value = '2026-02-01';
  expect([date.value, date.valueAsDate, date.formatDisplayDate('2026-02-01'), date.formatDisplayDate('01/02/2026')]).toEqual([
    '01/02/2026',
    new Date(2026, 1, 1),
    '01/02/2026',
    '',
  ]);
  date.value = 'nonsense';
  expect([date.value, heard]).toEqual([today, []]);
  expect(add('<custom-date value="" min="2099-05-01"></custom-date>').value, 'within its limits').toBe('01/05/2099');
});

test('typing is heard at once, and committed once when the field is left', async () => {
  const date = add('<custom-date value="10/01/2026"></custom-date><button>Next</button>');
  const heard = listen(date);
  await userEvent.click(field(date));
  await userEvent.keyboard('1/2/2026');
  expect([field(date).value, date.value, heard]).toEqual(['01/02/2026', '01/02/2026', ['input 10/01/2026>01/02/2026']]);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(field(date).value, 'undone').toBe('10/01/2026');
  await userEvent.keyboard('{Control>}a{/Control}02022026{Tab}');
  expect(heard.slice(2)).toEqual(['input 10/01/2026>02/02/2026', 'change 10/01/2026>02/02/2026']);
});

test('a date can be mended in the middle, and the caret stays beside what was typed', async () => {
  const date = add('<custom-date value="10/01/2026"></custom-date>');
  const caret = () => [field(date).value, field(date).selectionStart];
  await userEvent.click(field(date));
  await userEvent.keyboard('{Home}25');
  expect(caret(), 'over the old digits').toEqual(['25/01/2026', 2]);
  await userEvent.keyboard('/12');
  expect(caret()).toEqual(['25/12/2026', 5]);
  await userEvent.keyboard('{Home}1/2/2027');
  expect(caret(), 'without zeros too').toEqual(['01/02/2027', 10]);
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', ' 25/12/2026\n');
  field(date).dispatchEvent(new ClipboardEvent('paste', { clipboardData }));
  expect(caret(), 'pasted with the blanks around it').toEqual(['25/12/2026', 10]);
  await userEvent.keyboard('{Home}{Delete}');
  expect([caret(), date.value], 'without the zero that would come back').toEqual([['5/12/2026', 0], '05/12/2026']);
  await userEvent.keyboard('1');
  expect(caret()).toEqual(['15/12/2026', 1]);
});

test('text that is no date is marked when it can become none, and holds nothing up', async () => {
  const date = add('<custom-date value="10/01/2026"></custom-date>');
  const heard = listen(date);
  const state = () => [field(date).ariaInvalid, date.value, date.isValidDateInput(), date.checkValidity()];
  await userEvent.click(field(date));
  await userEvent.keyboard('31/02/202');
  expect(state()).toEqual(['false', '10/01/2026', false, true]);
  await userEvent.keyboard('6');
  expect(state()).toEqual(['true', '', false, false]);
  await userEvent.keyboard('{Backspace}{Backspace}{Backspace}{Backspace}{Tab}');
  expect([field(date).value, ...state()], 'unfinished, and left so').toEqual(['31/02/', 'true', '', false, false]);
  expect([date.valueAsDate, heard]).toEqual([new Date(2026, 0, 10), []]);
  expect(document.querySelector('.field-note')?.textContent).toContain('Enter a date');
  await userEvent.keyboard('{Enter}{Enter}');
  expect([date.value, document.querySelector('.field-note')], 'picked from the calendar').toEqual(['10/01/2026', null]);
});

test('an emptied field holds nothing until it is left, and then today', async () => {
  const date = add('<custom-date value="10/01/2026" required></custom-date>');
  const heard = listen(date);
  await userEvent.click(field(date));
  await userEvent.keyboard('{Delete}');
  expect([date.value, date.checkValidity()]).toEqual(['', false]);
  await userEvent.keyboard('{Enter}');
  expect([date.value, heard]).toEqual([today, ['input 10/01/2026>', `change 10/01/2026>${today}`]]);
});

test('a date that may be empty stays so when its field is left', async () => {
  const date = add('<custom-date may-be-empty></custom-date>');
  expect(date.value).toBe('');
  date.value = '10/01/2026';
  const heard = listen(date);
  await userEvent.click(field(date));
  await userEvent.keyboard('{Delete}{Enter}');
  expect([date.value, date.checkValidity(), heard]).toEqual(['', true, ['input 10/01/2026>', 'change 10/01/2026>']]);
});

test('the calendar works by keyboard alone, and leaves the dialog around it open', async () => {
  const date = add('<custom-date value="31/01/2026"></custom-date>');
  const heard = listen(date);
  const escapes = vi.fn();
  stage.addEventListener('keydown', (event) => event.key === 'Escape' && escapes());
  await userEvent.keyboard('{Tab}{ArrowDown}');
  expect([date.isPanelOpen(), focusedDay()]).toEqual([true, '2026-01-31']);
  await userEvent.keyboard('{PageDown}{ArrowRight}{End}');
  expect([focusedDay(), openPanel().querySelector('.date-title')!.textContent]).toEqual(['2026-03-01', 'March 2026']);
  await userEvent.keyboard('{Tab}{Tab}{Enter}{Enter}');
  expect([openPanel().querySelector('.date-title')!.textContent, heard], 'pages turn without a pick').toEqual(['May 2026', []]);
  await userEvent.keyboard('{Escape}');
  expect([date.isPanelOpen(), date.shadowRoot!.activeElement, escapes.mock.calls.length]).toEqual([false, field(date), 0]);
  await closed(date);
  await userEvent.keyboard('{ArrowDown}{ArrowUp}{Enter}');
  expect([date.value, date.isPanelOpen(), heard]).toEqual([
    '24/01/2026',
    false,
    ['input 31/01/2026>24/01/2026', 'change 31/01/2026>24/01/2026'],
  ]);
});

test('a pick after typing is one change', async () => {
  const date = add('<custom-date value="10/01/2026"></custom-date>');
  const heard = listen(date);
  await userEvent.click(field(date));
  await userEvent.keyboard('15022026{ArrowDown}{ArrowRight}{Enter}{Tab}{Tab}');
  expect(heard).toEqual(['input 10/01/2026>15/02/2026', 'input 15/02/2026>16/02/2026', 'change 10/01/2026>16/02/2026']);
});

test('a date picked by pointer can be typed over at once', async () => {
  const date = add('<custom-date value="10/01/2026"></custom-date>');
  await userEvent.click(part(date, 'trigger'));
  await userEvent.click(openPanel().querySelector('[data-date="2026-01-20"]')!);
  expect(field(date).value).toBe('20/01/2026');
  await userEvent.keyboard('010220267');
  expect(field(date).value).toBe('01/02/2026');
});

test('one calendar is open at a time; a double click opens it, a press elsewhere closes it', async () => {
  const first = add('<custom-date value="10/01/2026"></custom-date>');
  const second = add('<custom-date style="margin-top: 400px" value="10/01/2026" min="2026-01-02"></custom-date>');
  await userEvent.dblClick(part(first, 'trigger'));
  expect([first.isPanelOpen(), focusedDay()]).toEqual([true, '2026-01-10']);
  await userEvent.click(part(second, 'trigger'));
  expect([first.isPanelOpen(), second.isPanelOpen()]).toEqual([false, true]);
  for (const beside of ['.date-title', '.date-day']) await userEvent.click(openPanel().querySelector(beside)!, { force: true });
  expect([second.isPanelOpen(), focusedDay()]).toEqual([true, '2026-01-10']);
  await userEvent.click(stage, { position: { x: 5, y: 5 } });
  expect(second.isPanelOpen()).toBe(false);
  await closed(second);
  second.openPanel();
  second.closePanel();
  second.openPanel();
  expect(second.isPanelOpen(), 'while it fades').toBe(false);
});

test('only days within the limits can be chosen', async () => {
  const date = add('<custom-date min="2026-01-08" max="2026-01-20" value="10/01/2026"></custom-date>');
  date.openPanel();
  const days = [...openPanel().querySelectorAll<HTMLButtonElement>('.date-day')];
  expect([days.length, days.filter((day) => !day.disabled).length]).toEqual([42, 13]);
  expect([...openPanel().querySelectorAll<HTMLButtonElement>('.date-header button')].map((button) => button.disabled)).toEqual([
    true,
    true,
  ]);
  await userEvent.keyboard('{PageUp}');
  expect(focusedDay()).toBe('2026-01-08');
});

test('takes part in a form: value, label, reset and a disabled group', async () => {
  const date = add(
    '<form><label for="due">Due</label><fieldset><custom-date id="due" name="due" value="10/01/2026"></custom-date></fieldset></form>',
  );
  const form = stage.querySelector('form')!;
  const submitted = () => [...new FormData(form)];
  await userEvent.click(stage.querySelector('label')!);
  await userEvent.keyboard('15022026');
  expect([field(date).ariaLabel, submitted()]).toEqual(['Due', [['due', '2026-02-15']]]);
  form.reset();
  expect(date.value).toBe('10/01/2026');
  date.openPanel();
  stage.querySelector('fieldset')!.disabled = true;
  expect([date.isPanelOpen(), field(date).disabled, submitted()]).toEqual([false, true, []]);
  date.openPanel();
  expect(date.isPanelOpen()).toBe(false);
});

test('leaves the page together with its calendar, and works again in another place', () => {
  const date = add('<custom-date></custom-date>');
  date.openPanel();
  date.remove();
  expect([layer().querySelector('.date-panel'), CustomDate.activeDate]).toEqual([null, null]);
  stage.append(date);
  date.openPanel();
  expect(date.isPanelOpen()).toBe(true);
});
