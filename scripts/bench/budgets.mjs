import { askServer } from '../../test/steps/askServer.mjs';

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
  const select = document.getElementById('monthSelectSpending');
  const rows = document.getElementById('previewBudgetSelectorRows');
  const start = performance.now();
  let counted = null;
  const changes = new MutationObserver((records) => {
    if (records.some(({ target }) => target.closest?.('.previewRightBalanceValue'))) counted ??= performance.now() - start;
  });
  changes.observe(rows, { childList: true, subtree: true });
  select.setValue([month]);
  select.dispatchEvent(new Event('change', { bubbles: true }));
  await new Promise((resolve) => setTimeout(resolve, 2500));
  changes.disconnect();
  return counted;
}

/** How long the figures of forty budgets take for each of some months. */
export async function measureBudgets(page) {
  if (!(await planBudgets(page, COUNT))) throw new Error('The budgets were refused');
  await page.waitForFunction((count) => document.querySelectorAll('.previewBudget').length > count, COUNT - 1);
  await page.waitForTimeout(2500);
  const times = [];
  for (const month of ['4', '3', '2', '1', '12']) times.push(await page.evaluate(timeMonth, month));
  return times;
}
