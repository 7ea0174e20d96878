/** Runs in the page: files every payment anew, and gives the time until the ledger shows it and the longest frame meanwhile. */
async function refileEverything() {
  const pause = (time) => new Promise((resolve) => setTimeout(resolve, time));
  const select = (id, value) => document.getElementById(id).selectValue(value);
  document.getElementById('selectLedger').selectValue('bulkEdit');
  await pause(1000);
  select('bulkEditCurrentRegion', '');
  const category = document.getElementById('bulkEditNewCategory').options.at(-1).value;
  select('bulkEditNewCategory', category);
  await pause(1000);

  const isShown = () => document.getElementById('transactionContent').textContent.split(category).length > 5;
  const count = Number.parseInt(document.getElementById('bulkEditPreviewCount').textContent, 10);
  const start = performance.now();
  let longest = 0;
  document.getElementById('bulkEditSubmit').click();
  for (let last = start; !isShown() && last - start < 30_000;) {
    const now = await new Promise((resolve) => requestAnimationFrame(resolve));
    longest = Math.max(longest, now - last);
    last = now;
  }
  const time = performance.now() - start;
  await pause(2500);
  document.getElementById('cancelBulkEdit').click();
  return { count, time, longest };
}

export function measureBulk(page) {
  return page.evaluate(refileEverything);
}
