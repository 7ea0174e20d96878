/*
 * Checks the catalogue against the real tour data: how many steps and sections each scope gives,
 * that every step has something to light and to say, and how unknown scopes are read. The counts
 * are fixed by hand, so adding or removing a step means changing its row here.
 */
import { expect, test } from 'vitest';
import { getSectionKey, getSectionLabel, getSeedDomains, getSteps, getTourOptions, normaliseScope } from './tourCatalogue';

// The count includes the closing step. Without a third value two sections are expected: the
// scope's own and `finish`.
test.each([
  ['full', 53, 18],
  ['mainAccount', 2],
  ['transactions', 12],
  ['csvImport', 9],
  ['cashflow', 3],
  ['restEasy', 4],
  ['investments', 3],
  ['netWorth', 2],
  ['insights', 9],
  ['budgets', 4],
  ['sinkingFunds', 2],
  ['loans', 8],
  ['charts', 6],
  ['financialAudit', 2],
  ['monthlyReport', 2],
  ['documentation', 7],
  ['settings', 8],
  ['bugReport', 2],
  ['logout', 2],
])('leads through %s in %i steps that each light something, up to the end', (scope, count, sections = 2) => {
  const steps = getSteps(scope);
  // Safe to `pop`, as `getSteps` builds a new array on each call.
  const end = steps.pop();

  expect(steps).toHaveLength(count - 1);
  expect(steps.filter(({ selector, title, description }) => !selector || !title || !description)).toEqual([]);
  expect(end).toMatchObject({ action: 'finish', placement: 'centre' });
  const keys = new Set([...steps, end!].map((step) => getSectionKey(step, scope)));
  expect(keys.size).toBe(sections);
  // A label equal to its key means that no scope bears that key and the lookup fell through.
  expect([...keys].map(getSectionLabel).filter((label) => keys.has(label))).toEqual([]);
});

test('takes an unknown scope for the whole tour', () => {
  expect(['Loans', '', undefined, ' loans '].map(normaliseScope)).toEqual(['full', 'full', 'full', 'loans']);
  expect(getSteps('Loans')).toEqual(getSteps('full'));
  expect([...getSeedDomains('Loans')]).toEqual(['all']);
  expect(getSeedDomains('logout').size).toBe(0);
  // The 18 scopes and the full tour.
  expect(getTourOptions()).toHaveLength(19);
});
