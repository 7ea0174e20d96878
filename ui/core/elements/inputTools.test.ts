import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import '../../styles/main.css';
import { UiElement } from './element';
import type { InputBehaviour } from './inputTools';

// Without a theme the page is hidden, and takes no focus.
document.documentElement.dataset.theme = 'dark';
afterEach(() => (document.body.innerHTML = ''));

function field(behaviour?: InputBehaviour, value = ''): UiElement<HTMLInputElement> & { el: HTMLInputElement } {
  document.body.innerHTML = '<form><input id="field"></form>';
  const element = UiElement.getId<HTMLInputElement>('field').value(value);
  if (behaviour) element.setInputBehaviour(behaviour);
  return element as UiElement<HTMLInputElement> & { el: HTMLInputElement };
}

/** Types at the bar in the text, as a keyboard does. */
function type({ el }: { el: HTMLInputElement }, text: string, key: string): string {
  const caret = text.indexOf('|');
  el.value = text.replace('|', key);
  el.setSelectionRange(caret + key.length, caret + key.length);
  el.dispatchEvent(new Event('input'));
  return `${el.value.slice(0, el.selectionStart!)}|${el.value.slice(el.selectionStart!)}`;
}

test.each<[InputBehaviour, string, string, string]>([
  ['email', 'siobhan.o|@b.ie', "'brien", "siobhan.o'brien|@b.ie"],
  ['email', '|', 'mailto:ann@b.ie?subject=Hello', 'ann@b.ie|'],
  ['email', '|', 'Ann Lee <ann@b.ie>', 'ann@b.ie|'],
  ['username', 'ann|', '.b', 'annb|'],
])('%s: typing into "%s" the text "%s" gives "%s"', (behaviour, before, key, after) => {
  expect(type(field(behaviour), before, key)).toBe(after);
});

test('a grouped field is read without its commas and written with them', () => {
  const amount = field('num', '12345.50');
  expect([amount.el.value, amount.value(), amount.valueAsFloat(), amount.valueAsInt()]).toEqual(['12,345.50', '12345.50', 12345.5, 12345]);
  expect(amount.value(9876.5).el!.value).toBe('9,876.5');
  expect(field('num', '.5').valueAsInt()).toBeNaN();
  expect(field(undefined, '-12').valueAsFloat()).toBe(12);
  expect(field('signed-num', '-12').valueAsFloat()).toBe(-12);
});

test.each<[InputBehaviour, string, string[]]>([
  ['num', '1234567', ['1,234,567', '123,456', '12,345', '1,234', '']],
  ['num', '1234{ArrowLeft}{ArrowLeft}5{Backspace}{Backspace}', ['134', '1,234', '12,534', '1,234', '']],
  ['username', 'an n!a', ['anna', 'ann', 'an', '']],
  ['email', 'ann <a@b.ie>', ['a@b.ie', '']],
])('%s: what was typed as "%s" is undone and done again in the form it had', async (behaviour, typed, shown) => {
  const { el } = field(behaviour);
  if (behaviour === 'email') el.type = 'email';
  el.focus();
  await userEvent.keyboard(typed);
  const seen = [el.value];
  const step = async (keys: string) => {
    await userEvent.keyboard(keys);
    seen.push(el.value);
  };
  for (const _ of shown.slice(1)) await step('{Control>}z{/Control}');
  for (const _ of shown.slice(1)) await step('{Control>}y{/Control}');
  expect(seen).toEqual([...shown, ...shown.toReversed().slice(1)]);
  expect(el.selectionStart).toBe(el.selectionEnd);
});

test.each([
  ['10000', '1,000|'],
  ['1000{ArrowLeft}{ArrowLeft}0', '1,0|00'],
  ['1000{ArrowLeft}{Backspace}', '1,00|0'],
])('undoing "%s" puts the caret back to where it was', async (typed, shown) => {
  const { el } = field('num');
  el.focus();
  await userEvent.keyboard(`${typed}{Control>}z{/Control}`);
  expect(`${el.value.slice(0, el.selectionStart!)}|${el.value.slice(el.selectionStart!)}`).toBe(shown);
});

test.each<[InputBehaviour, string, string[]]>([
  ['num', '3456', ['123,456', '']],
  ['username', '日本', ['12', '']],
])('%s: an input method finishes "%s" before the field takes its form', async (behaviour, composed, shown) => {
  const { el } = field(behaviour);
  el.focus();
  await userEvent.keyboard('12');
  const inputMethod = cdp() as unknown as { send(method: string, values: object): Promise<void> };
  const compositions = vi.fn();
  el.addEventListener('compositionstart', compositions);
  for (const text of ['に', 'にほ']) await inputMethod.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 });
  expect([el.value, compositions.mock.calls.length]).toEqual(['12にほ', 1]);
  await inputMethod.send('Input.insertText', { text: composed });
  for (const text of shown) {
    expect(el.value).toBe(text);
    await userEvent.keyboard('{Control>}z{/Control}');
  }
});

test('a new behaviour replaces the old one, also through another wrapper', () => {
  const amount = field('num', '1234');
  UiElement.getId('field').setInputBehaviour('username');
  expect(type(amount, '1234|', 'a')).toBe('1234a|');
  expect(amount.value()).toBe('1234a');
});

test('options reach a custom select, which takes the last selected one', () => {
  const calls: string[] = [];
  const select = UiElement.createElement('custom-select');
  Object.assign(select.el!, { parseOptions: () => calls.push(`${select.el!.children.length} options`), value: '' });
  select.addOptions([
    { text: 'One', selected: true },
    { text: 'Two', value: 2, selected: true, dataAttributes: { detail: 'x' } },
    { text: 'Three', disabled: true },
  ]);
  expect(calls).toEqual(['3 options']);
  expect(select.value()).toBe('2');
  expect(select.el!.innerHTML).toBe(
    '<option value="One" selected="">One</option><option value="2" selected="" data-detail="x">Two</option>' +
      '<option value="Three" disabled="">Three</option>',
  );
});

test('a field has one symbol, and its text starts behind it', () => {
  const amount = field('num').attachSymbol('£').attachSymbol('CHF');
  const symbol = amount.closest('.currency-input-container')!.query('.currency-symbol').el!;
  expect(document.querySelectorAll('.currency-symbol')).toHaveLength(1);
  expect(parseFloat(amount.el!.style.paddingLeft)).toBe(Math.ceil(15 + symbol.getBoundingClientRect().width + 12));
});

test('a right-aligned symbol keeps its distance from the text', async () => {
  const amount = field().attachRightAlignedSymbol('£', { gap: 6 });
  const right = () => parseFloat(amount.closest('div')!.query('.currency-symbol').el!.style.right);
  await new Promise(requestAnimationFrame);
  const empty = right();
  type(amount as { el: HTMLInputElement }, '|', '12345');
  expect(right()).toBeGreaterThan(empty + 20);
});

test('the warning ring goes and leaves the style sheet in charge', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'requestAnimationFrame'] });
  onTestFinished(() => void vi.useRealTimers());
  const amount = field().invalidInput(200);
  vi.advanceTimersByTime(100);
  expect(amount.el!.style.boxShadow).toContain('rgb(217, 74, 78)');
  vi.advanceTimersByTime(400);
  expect(amount.attr('style')).toBe('');
});
