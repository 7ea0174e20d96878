/*
 * Looks for accessibility barriers in the ledger, first in what is there to read, then in the
 * forms that write into it. Each test gets an application of its own from openWorkspace, which
 * also sees to its end. The lists at the top are turned into screens by map, and every screen is
 * opened from the state the one before has left.
 */
import { expect, test } from 'vitest';
import { choose } from '../steps/workspace.ts';
import { click, enter, findBarriers, openWorkspace, afterEscape, type Screens } from './barriers.ts';

const graphs = ['showRestEasyBtn', 'showGaussianBtn', 'showDayGraphBtn', 'showCashflowBtn'];
const kinds = ['spending', 'income', 'creditRepay', 'loanRepay', 'restEasy'];

test('nothing keeps anybody from reading the ledger', async () => {
  // Opening nothing, the first entry has the workspace examined as it comes up.
  const found = await findBarriers(await openWorkspace(), [
    ['workspace', () => Promise.resolve()],
    ['row details', click('.rowContainer:not(.transactionGroupRow) .editName')],
    ...graphs.map((id): Screens[number] => [id, click(`#${id}`)]),
    ['line switched off', click('.customLegendItems')],
    ['filters', click('#toolbarFilterToggle')],
    ['open select', click('#filterSpendingCategories')],
  ]);
  expect(found).toEqual({});
});

test('nothing keeps anybody from writing into the ledger', async () => {
  // Nothing is open at first, so bulk edit needs no Escape. The import presses it twice, since the
  // amounts owed were opened from within another entry form.
  const found = await findBarriers(await openWorkspace(), [
    ['bulk edit', enter('bulkEdit')],
    [
      'bulk deletion with its rows',
      async (page) => {
        // Works on the bulk edit form that the entry before has left open.
        await choose(page, '#bulkEditAction', 'delete');
        await page.click('#bulkEditSelectionListToggle');
      },
    ],
    ...kinds.map((kind): Screens[number] => [kind, afterEscape(enter(kind))]),
    [
      'amounts owed',
      async (page) => {
        // afterEscape returns an opener, which is called here with the page at once, because
        // another click has to follow.
        await afterEscape(enter('creditRepay'))(page);
        await page.click('#correctAmountsOwed');
      },
    ],
    ['import', afterEscape(afterEscape(enter('bulkImport')))],
  ]);
  expect(found).toEqual({});
});
