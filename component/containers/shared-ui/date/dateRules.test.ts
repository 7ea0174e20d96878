import { expect, test } from 'vitest';
import {
  canMoveMonth,
  findFault,
  firstShownDay,
  getFocusableDate,
  getRange,
  isCompleteUserInput,
  keySteps,
  normaliseDateValue,
  readFinishedText,
} from './dateRules';

const range = getRange('2026-02-10', '2026-04-20');
const always = getRange(null, null);

test.each([
  ['eight digits are a date', normaliseDateValue('01022026'), 20260201],
  ['so are day, month and year without zeros', normaliseDateValue(' 1/2/2026 '), 20260201],
  ['with hyphens', normaliseDateValue('01-02-2026'), 20260201],
  ['with one of each', normaliseDateValue('1/2-2026'), 20260201],
  ['with full stops', normaliseDateValue('1.2.2026'), 20260201],
  ['and the year first', normaliseDateValue('2026-02-01'), 20260201],
  ['with slashes too', normaliseDateValue('2026/2/01'), 20260201],
  ['a leap day exists', normaliseDateValue('29022028'), 20280229],
  ['in leap years alone', normaliseDateValue('29/02/2026'), null],
  ['no day rolls over into the next month', normaliseDateValue('31/04/2026'), null],
  ['a year needs four digits', normaliseDateValue('1/2/26'), null],
  ['until the text is finished', readFinishedText('1.2.26'), 20260201],
  ['as a date behind its month needs two', readFinishedText('2026/2/1'), 20260201],
  ['but a year that has only begun is none', readFinishedText('01/02/20'), null],
  ['and lies between 1900', normaliseDateValue('31/12/1899'), null],
  ['and 2100', normaliseDateValue('01/01/2101'), null],
  ['a year first needs the zero of its date', normaliseDateValue('2026-2-1'), null],
  ['a moment is its local day', normaliseDateValue(new Date(2026, 1, 1, 23, 59)), 20260201],
  ['no moment is no day', normaliseDateValue(new Date(Number.NaN)), null],

  ['a date under way is not wrong yet', isCompleteUserInput('12/13/202'), false],
  ['nor is one that begins with the year', isCompleteUserInput('2026-02-'), false],
  ['a whole one is', isCompleteUserInput('12/13/2026'), true],

  ['a day before the range moves to its start', getFocusableDate(20260101, range), 20260210],
  ['one after it to its end', getFocusableDate(20270101, range), 20260420],
  ['bounds that contradict each other hold nobody back', getRange('2026-05-01', '2026-04-01'), always],
  ['bounds that are no dates neither', getRange('01/05/2026', 'soon'), always],
  ['a month before the range is out of reach', canMoveMonth(20260215, -1, range), false],
  ['one that the range reaches into is not', canMoveMonth(20260315, -1, range), true],
  ['nor the last one', canMoveMonth(20260331, 1, range), true],
  ['what follows it is', canMoveMonth(20260401, 1, range), false],
  ['the calendar begins in January 1900', canMoveMonth(19000131, -1, always), false],
  ['and ends in December 2100', canMoveMonth(21001201, 1, always), false],

  ['a month that begins on a Monday is shown from there', firstShownDay(20260615), 20260601],
  ['any other from the Monday before', firstShownDay(20260801), 20260727],
  ['a month on from a 31st is the last day', keySteps.PageDown!(20260131), 20260228],
  ['a month back from a leap day keeps the day', keySteps.PageUp!(20280229), 20280129],
  ['a week begins on Monday', keySteps.Home!(20260301), 20260223],
  ['and ends on Sunday', keySteps.End!(20260225), 20260301],
])('%s', (_rule, actual, expected) => expect(actual).toEqual(expected));

test.each([
  ['text that is no date', { isTextInvalid: true }, 'badInput', 'Enter a date such as 31/12/2026, the day first, between 1900 and 2100.'],
  ['no date where one is needed', { value: null, isRequired: true }, 'valueMissing', 'Please select a date.'],
  ['a date before the first', { value: 20260209 }, 'rangeUnderflow', 'Select a date on or after 10/02/2026.'],
  ['a date after the last', { value: 20260421 }, 'rangeOverflow', 'Select a date on or before 20/04/2026.'],
])('finds fault with %s', (_fault, state, flag, message) => {
  const sound = { value: 20260301, isTextInvalid: false, isRequired: false, range };
  expect([findFault(sound), findFault({ ...sound, ...state })]).toEqual([null, { flag, message }]);
});
