import { askServer } from '../../test/steps/askServer.mjs';
import { median } from './figures.mjs';
import { measureIn, rest, rounds } from './pace.mjs';

const COUNT = 40;

/** Gives every year of the plan as many budgets as anybody might keep. */
async function planBudgets(page, count) {
  const { catSpending: names } = (await askServer(page, 'GET /api/config')).config;
  const { budgets } = await askServer(page, 'GET /api/budgets');
  const letter = (index) => String.fromCharCode(65 + index);
  const entries = Array.from({ length: count }, (_, index) => {
    const categories = [names[index % names.length], names[(index * 7 + 3) % names.length]];
    return [`Budget ${letter(index % 26)}${letter(Math.floor(index / 26))}`, { amount: 100 + index, categories, onPreview: true }];
  });
  const years = Object.keys(budgets).filter((key) => /^\d+$/.test(key));
  const plan = Object.fromEntries(years.map((year) => [year, Object.fromEntries(entries)]));
  return (await askServer(page, 'POST /insert/budget', { budgets: plan })).success;
}

/** Runs in the page: the time from another month until the first balance of the budgets starts to count. */
async function timeMonth(month) {
  const rows = document.getElementById('previewBudgetSelectorRows');
  const start = performance.now();
  const counted = new Promise((resolve) => {
    const changes = new MutationObserver((records) => {
      if (!records.some(({ target }) => target.closest?.('.previewRightBalanceValue'))) return;
      changes.disconnect();
      resolve(performance.now());
    });
    changes.observe(rows, { childList: true, subtree: true });
  });
  window.choose('monthSelectSpending', month);
  return (await counted) - start;
}

/** How long the figures of forty budgets take for each of some months. */
export async function measureBudgets(page) {
  if (!(await planBudgets(page, COUNT))) throw new Error('The budgets were refused');
  await page.waitForFunction((count) => document.querySelectorAll('.previewBudget').length > count, COUNT - 1);
  const times = [];
  for (const month of rounds(['4', '3', '2', '1', '12'])) {
    await rest(2500);
    times.push(await measureIn(page, timeMonth, month));
  }
  return median(times);
}
