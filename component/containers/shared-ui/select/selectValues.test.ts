/*
 * Checks how written values become the held values of a multiple select, and what a pick does to
 * them. Both tables run against one month list, in which "0" is exclusive and "13" is disabled.
 */
import { expect, test } from 'vitest';
import type { CustomSelectOption } from './selectOptions';
import { normaliseValues, toggleValue } from './selectValues';

const option = (value: string, change: Partial<CustomSelectOption> = {}): CustomSelectOption => ({
  value,
  text: value,
  detail: '',
  shortcut: '',
  keywords: '',
  disabled: false,
  unavailable: false,
  selected: false,
  removed: false,
  exclusive: false,
  attention: false,
  ...change,
});
const months = [
  option('0', { exclusive: true }),
  ...Array.from({ length: 12 }, (_, index) => option(String(index + 1))),
  option('13', { disabled: true }),
];

// Where nothing usable is left, be it empty, broken JSON or a disabled value, the exclusive "0" is
// held.
test.each<[unknown, string[]]>([
  [[], ['0']],
  ['', ['0']],
  [null, ['0']],
  [['0', '3'], ['3']],
  [
    [5, ' 2 ', '2'],
    ['2', '5'],
  ],
  ['3,1', ['1', '3']],
  ['["3","1"]', ['1', '3']],
  ['[3', ['0']],
  [['13'], ['0']],
])('a month chooser reads %j as %j', (written, held) => expect(normaliseValues(written, months)).toEqual(held));

test('a comma may belong to a value', () => {
  expect(normaliseValues('1,2', [option('1'), option('1,2')])).toEqual(['1,2']);
});

// Letting go of the last month leads back to "0".
test.each([
  [['0'], '5', ['5']],
  [['5'], '5', ['0']],
  [['1', '5'], '0', ['0']],
  [['5'], '1', ['1', '5']],
])('%j with %s picked becomes %j', (held, picked, next) => expect(toggleValue(held, picked, months)).toEqual(next));
