import { beforeEach, expect, test } from 'vitest';
import {
  dateInsertionIndex,
  escapeHtml,
  formatSignedMoney,
  hexToRgba,
  html,
  levenshtein,
  optionMarkup,
  titleCase,
  truncate,
} from '#core/markup';
import { UserState } from '#core/state/userState';

beforeEach(() => {
  UserState.REGION = null;
});

test('data never becomes markup, neither as text nor inside an attribute', () => {
  const name = `"><img src=x onerror='alert(1)'>`;
  const host = document.createElement('div');
  host.innerHTML = html`<p title="${name}">${name}</p>${[1, 2].map((n) => html`<i>${n}</i>`)}${null}`.text;
  expect(host.querySelector('img')).toBeNull();
  expect([host.querySelector('p')?.title, host.querySelector('p')?.textContent]).toEqual([name, name]);
  expect(host.querySelectorAll('i')).toHaveLength(2);
  expect(escapeHtml('&amp;')).toBe('&amp;amp;');
  expect(optionMarkup({ value: '"', label: '<', selected: true }).text).toBe('<option value="&quot;" selected>&lt;</option>');
});

test('texts are shaped for the screen', () => {
  expect([titleCase('GREEN  TEA'), truncate('0123456789', 10), truncate('0123456789', 4)]).toEqual(['Green  Tea', '0123456789', '0123...']);
  expect([formatSignedMoney(-1234.5), formatSignedMoney(1234.5), formatSignedMoney()]).toEqual(['- £1,234.50', '£1,234.50', '£0.00']);
  expect([hexToRgba('#3d9eff', 0.5), hexToRgba('fff', 1), hexToRgba('#3d9eff80', 1)]).toEqual([
    'rgba(61, 158, 255, 0.5)',
    'rgba(255, 255, 255, 1)',
    'rgba(61, 158, 255, 1)',
  ]);
  expect([levenshtein('kitten', 'sitting'), levenshtein('', 'abc')]).toEqual([3, 3]);
});

test('a dated entry goes below its own day and above older ones', () => {
  const list = ['05/02/2024', '05/02/2024', '31/01/2024'].map((date) => ({ date }));
  expect(['05/02/2024', '06/02/2024', '01/01/2024', undefined].map((date) => dateInsertionIndex({ date }, list))).toEqual([2, 0, 3, 3]);
});
