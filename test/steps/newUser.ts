/*
 * Brings a new user as far as the workspace: signUp fills in the form, and setUp waits for the
 * workspace before it sends the remaining answers straight to the server.
 */
import type { Page } from 'playwright-core';
import { askServer } from './askServer.mjs';
import { workspaceShows } from './workspace.ts';

export const ada = { email: 'ada@example.com', password: 'Difference1' };

export async function signUp(page: Page, { email, password } = ada): Promise<void> {
  await page.fill('#newUsername', 'ada');
  await page.fill('#newEmail', email);
  await page.fill('#newPassword', password);
  await page.check('#termsAgreement');
  await page.click('#signup');
}

/** Answers the questions of the set-up and the welcome without their pages. */
export async function setUp(page: Page): Promise<void> {
  await page.waitForSelector('body.inWorkspace');
  const cards = { DEBIT: ['Monzo'], CREDIT: [] };
  await askServer(page, 'POST /onboarded', {
    region: 'United Kingdom',
    baseline: '100.00',
    reserve: '0.00',
    year: 2026,
    cards,
    bankMappings: [],
  });
  await askServer(page, 'POST /intro/seen', {});
  // Both answers went past the open page, so it has to load again to take them in.
  await page.reload();
  await workspaceShows(page);
}
