import { median } from './figures.mjs';
import { lastYear, rest, rounds } from './pace.mjs';

/** Runs in the page: notes when Enter is pressed, and when the screen shows another row of the merchant after it. */
function watchForRow(merchant) {
  const count = () =>
    [...document.querySelectorAll('#transactionContent .rowTexts')].filter((row) => row.textContent.includes(merchant)).length;
  const before = count();
  window.entry = {};
  document.addEventListener('keydown', () => (window.entry.start = performance.now()), { capture: true, once: true });
  const look = () => {
    // The frame after the one that drew it.
    if (count() > before) requestAnimationFrame(() => (window.entry.end = performance.now()));
    else requestAnimationFrame(look);
  };
  look();
}

/** Runs in the page: the length of every frame until `window.stopWatching` is called, which gives the longest. */
function watchFrames() {
  let [longest, last, isWatching] = [0, performance.now(), true];
  const watch = (now) => {
    longest = Math.max(longest, now - last);
    last = now;
    if (isWatching) requestAnimationFrame(watch);
  };
  requestAnimationFrame(watch);
  window.stopWatching = () => {
    isWatching = false;
    return longest;
  };
}

/** Runs in the page: what every payment of the bench has in common. The form begins with today, which the list may not show. */
function fillIn(date) {
  document.getElementById('spentDateInput').value = date;
  for (const id of ['category', 'cardType']) {
    const select = document.getElementById(id);
    select.selectValue([...select.options].find((option) => option.value).value);
  }
}

/** Enters payments as a person does, by keys. */
export async function measureEntry(page) {
  await page.evaluate(() => document.getElementById('selectLedger').selectValue('spending'));
  await page.waitForFunction(() => document.activeElement?.id === 'merchantInput');
  await rest(500);
  await page.evaluate(watchFrames);
  await page.keyboard.type('Tesco Metro', { delay: 120 });
  await rest(500);
  const letter = await page.evaluate(() => window.stopWatching());
  await page.keyboard.press('Tab');
  const rows = [];
  for (const amount of rounds(['1', '2', '3', '4', '5'])) {
    await page.evaluate(fillIn, `31/12/${lastYear}`);
    // Rows of one day and merchant would be drawn as one.
    const merchant = `Corner Shop ${amount}`;
    await page.fill('#merchantInput', merchant);
    await page.fill('#inputAmount', amount);
    await rest(1500);
    await page.evaluate(watchForRow, merchant);
    await page.keyboard.press('Enter');
    await page.waitForFunction(() => window.entry.end, null, { timeout: 20_000 });
    rows.push(await page.evaluate(() => window.entry.end - window.entry.start));
  }
  await page.click('#closeManualEntries');
  return { row: median(rows), letter };
}
