import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { UserState } from '../state/userState';
import '../../styles/main.css';
import { MoneyField } from './moneyField';

// Without a theme the page is hidden, and takes no focus.
document.documentElement.dataset.theme = 'dark';
const input = () => document.querySelector('input')!;
const note = () => document.querySelector('[role=alert]')?.textContent;

beforeEach(() => {
  UserState.REGION = 'Germany';
  document.body.innerHTML = '<input id="amount"><button>Next</button>';
  MoneyField.mark('amount');
  input().focus();
});
afterEach(() => (UserState.REGION = null));

test.each([
  ['1234567', '1,234,567', '1,234,567', 1234567],
  ['1234.5', '1,234.5', '1,234.50', 1234.5],
  ['1234,5', '1234,5', '1,234.50', 1234.5],
  ['1.234,56', '1.234,56', '1,234.56', 1234.56],
  ['1.234', '1.234', '1,234', 1234],
  ['1,234,567', '1,234,567', '1,234,567', 1234567],
  ['1,234{ArrowLeft}{Delete}5', '1,235', '1,235', 1235],
])('typing "%s" shows "%s", and "%s" once the field is left', async (keys, typed, left, amount) => {
  await userEvent.keyboard(keys);
  expect([input().value, MoneyField.read('amount')]).toEqual([typed, { amount }]);
  await userEvent.tab();
  expect([input().value, MoneyField.read('amount'), note()]).toEqual([left, { amount }, undefined]);
});

test.each([
  ['1,2|34', '5', '12,5|34'],
  ['1|,234', '{Delete}', '1|34'],
  ['1,|234', '{Backspace}', '|234'],
  ['12|,345', '.', '12.|345'],
])('at the bar in "%s" the key %s gives "%s"', async (before, key, after) => {
  const caret = before.indexOf('|');
  MoneyField.write('amount', before.replace('|', ''));
  input().setSelectionRange(caret, caret);
  await userEvent.keyboard(key);
  const { value, selectionStart } = input();
  expect(`${value.slice(0, selectionStart!)}|${value.slice(selectionStart!)}`).toBe(after);
});

test('a text that is no amount stays, and a note says why until it is mended', async () => {
  await userEvent.keyboard('12,3456{Tab}');
  expect([input().value, note()]).toEqual(['12,3456', 'Enter at most 2 decimals.']);
  const place = document.querySelector('[role=alert]')!.getBoundingClientRect();
  expect([place.left, place.top]).toEqual([input().getBoundingClientRect().left, input().getBoundingClientRect().bottom + 6]);
  input().setSelectionRange(7, 7);
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}{ArrowRight}{Backspace}');
  expect(note()).toBeUndefined();
  await userEvent.keyboard('{Backspace}{Tab}');
  expect(input().value).toBe('12.34');
});

test('a note goes with its field', async () => {
  await userEvent.keyboard('-5{Tab}');
  expect(note()).toBe('Enter it without a minus.');
  input().hidden = true;
  await vi.waitFor(() => expect(note()).toBeUndefined());
});

test('an amount written by the program is exact in every region', () => {
  MoneyField.mark('amount', { places: 3 });
  MoneyField.write('amount', 1.234);
  expect(MoneyField.read('amount')).toEqual({ amount: 1.234 });
});

test.each([
  ['1.234,56 €', '1,234.56'],
  ['12,3456', '12,3456'],
])('"%s", pasted, shows "%s", and goes in one step', async (copied, shown) => {
  const source = document.body.appendChild(document.createElement('input'));
  source.value = copied;
  source.select();
  await userEvent.copy();
  input().focus();
  await userEvent.keyboard('7');
  input().select();
  await userEvent.paste();
  expect(input().value).toBe(shown);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(input().value).toBe('7');
});

test('undoing leaves the form that an amount took when its field was left', async () => {
  await userEvent.keyboard('1234,5{Tab}{Shift>}{Tab}{/Shift}{Control>}zzzz{/Control}');
  expect(input().value).toBe('1,234.50');
});
