import '#containers/shared-ui/select/customSelect';
import { afterEach, expect, test } from 'vitest';
import { html, type Markup } from '../markup';
import { write } from './write';

afterEach(() => document.body.replaceChildren());

const find = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)!;
const row = (name: string, text: string, more: Markup | string = '') =>
  html`<li data-name="${name}" class="row${text === 'changed' ? ' isChanged' : ''}"><input /><details><summary>${text}</summary></details>${more}</li>`;

test('somebody types on while the rows around change, move and go', () => {
  write(document.body, html`${row('a', 'one')}${row('b', 'two')}${row('c', 'three')}`);
  const [field, details] = [find<HTMLInputElement>('[data-name=b] input'), find<HTMLDetailsElement>('[data-name=b] details')];
  field.focus();
  field.value = 'half typed';
  field.setSelectionRange(4, 4);
  details.open = true;
  field.parentElement!.classList.add('marked');
  write(document.body, html`<p>News</p>${row('c', 'three')}${row('d', 'four')}${row('b', 'changed')}`);
  expect(document.body.innerText.match(/\w+/g)).toEqual(['News', 'three', 'four', 'changed']);
  expect([document.activeElement, field.value, field.selectionStart]).toEqual([field, 'half typed', 4]);
  expect([details.open, find('[data-name=b]').className]).toEqual([true, 'row marked isChanged']);
});

test('the same words are written again where others have emptied the place or drawn in it', () => {
  const rows = html`${row('a', 'one')}${row('b', 'two')}`;
  for (const change of [() => find('[data-name=a]').remove(), () => document.body.replaceChildren(), () => write(document.body, 'None')]) {
    write(document.body, rows);
    change();
    write(document.body, rows);
    expect(document.body.innerText.match(/\w+/g)).toEqual(['one', 'two']);
  }
});

test('a button that means something else by now loses the focus', () => {
  const button = (action: string) => html`<button data-id="1" data-action="${action}">Go on</button>`;
  write(document.body, row('a', 'one', button('keep')));
  find('button').focus();
  write(document.body, row('a', 'two', button('keep')));
  expect(document.activeElement).toBe(find('button'));
  write(document.body, row('a', 'two', button('delete')));
  expect(document.activeElement).toBe(document.body);
});

test('a select and a switch follow, whatever the user has chosen before', () => {
  const page = (card: string, cards: string[], isOn: boolean) => html`<div>
    <custom-select value="${card}">${cards.map((each) => html`<option>${each}</option>`)}</custom-select
    ><input type="checkbox" ${isOn ? 'checked' : ''} />
  </div>`;
  const [select, isOn] = [
    () => find<HTMLElementTagNameMap['custom-select']>('custom-select'),
    () => find<HTMLInputElement>('input').checked,
  ];
  write(document.body, page('Monzo', ['Monzo', 'Amex'], true));
  const before = select();
  find('input').click();
  write(document.body, page('Visa', ['Monzo', 'Visa'], true));
  write(document.body, page('Visa', ['Monzo', 'Visa'], false));
  expect([select() === before, select().value, select().options.map(({ text }) => text), isOn()]).toEqual([
    true,
    'Visa',
    ['Monzo', 'Visa'],
    false,
  ]);
});
