/**
 * Says yes on the page that the bank opens.
 * @param {import('playwright-core').Page} page
 * @param {string} button what leads to the bank
 */
export async function approveAt(page, button) {
  const [consent] = await Promise.all([page.context().waitForEvent('page'), page.click(button)]);
  await consent.click('button[value=approve]');
  await page.waitForSelector('#bankConnectionPopup', { state: 'hidden' });
}

/**
 * Links a made-up bank in the settings, which stay open. Plain JavaScript, since the bench links one too.
 * @param {import('playwright-core').Page} page
 */
export async function linkBank(page) {
  await page.click('#settings');
  await page.click('[data-settings-tab="connected-accounts"]');
  await page.waitForSelector('#bankInstitution:not([disabled])');
  await page.click('#bankInstitution');
  await page.keyboard.type('Monzo');
  await page.keyboard.press('Enter');
  await approveAt(page, '#openBankingConnect');
  await page.getByText('Monzo Bank Limited account').waitFor();
}
