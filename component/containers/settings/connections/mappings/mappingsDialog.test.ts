import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { LumetoService } from '#core/service/lumetoService';
import { answerRequests, removeHost, type ServerAnswer } from '#core/testing/fakeHost';
import type { BankTransactionMapping } from '#domain/bankReview';
import page from '../../settings.html?raw';
import { MappingsDialog } from './mappingsDialog';

const tesco: BankTransactionMapping = {
  id: 'm1',
  outcome: 'import',
  mode: 'automatic',
  status: 'active',
  statusReason: '',
  when: 'Money out to Tesco',
  // oxlint-disable-next-line unicorn/no-thenable
  then: 'Import as Groceries',
  lastMatchedAt: '2026-10-02T08:00:00Z',
  matchCount: 3,
};
const loan: BankTransactionMapping = { ...tesco, id: 'm2', outcome: 'loan_repayment', when: 'Money out to Halifax', lastMatchedAt: null };

let dialog: MappingsDialog;
let isSure: boolean;
let answer: (path: string) => ServerAnswer['body'] | Promise<ServerAnswer['body']>;
let sent: string[];

const element = (id: string) => document.getElementById(id)!;
const list = () => element('bankMappingsList').textContent.replace(/\s+/g, ' ').trim();
const toggle = (id: string) => document.querySelector<HTMLInputElement>(`.bankMappingStatus[data-mapping-id="${id}"]`)!;
const listed = (...mappings: BankTransactionMapping[]) => ({ success: true, mappings, counts: { active: mappings.length, paused: 0 } });

beforeEach(() => {
  isSure = true;
  sent = [];
  answer = () => listed(tesco, loan);
  answerRequests(async (path, { method, body }) => {
    if (method !== 'GET') sent.push(`${method} ${path} ${body ?? ''}`.trim());
    return { body: await answer(path) };
  });
  document.body.innerHTML = page;
  dialog = new MappingsDialog({ service: new LumetoService(), ask: async () => isSure });
  dialog.onInit();
  dialog.open('account-1', 'Monzo');
});

afterEach(() => {
  dialog.close();
  removeHost();
});

test('says what is done with which payments, pauses it, and deletes it only when that is meant', async () => {
  await vi.waitFor(() =>
    expect(list()).toMatch(/^Import ?Automatic.*Money out to Tesco.*02\/10\/2026 · 3 matches.*Loan Repayment.*Halifax/),
  );
  answer = () => listed({ ...tesco, status: 'paused', statusReason: 'user_paused' }, loan);
  toggle('m1').click();
  await vi.waitFor(() => expect(list()).toContain('Paused by you.'));
  expect(document.activeElement).toBe(toggle('m1'));

  const remove = () => document.querySelector<HTMLElement>('.bankMappingDelete[data-mapping-id="m1"]')!.click();
  isSure = false;
  remove();
  await Promise.resolve();
  expect(sent).toHaveLength(1);
  isSure = true;
  answer = () => listed(loan);
  remove();
  await vi.waitFor(() => expect(list()).not.toContain('Tesco'));
  expect(sent).toHaveLength(2);
});

test('what the server refuses shows again as it is, beside the reason', async () => {
  await vi.waitFor(() => expect(toggle('m1')).not.toBeNull());
  answer = (path) => (path.includes('?') ? listed(tesco, loan) : { success: false, message: 'The card is gone.' });
  toggle('m1').click();
  await vi.waitFor(() => expect(element('bankMappingsError').textContent).toBe('The card is gone.'));
  expect(toggle('m1').checked).toBe(true);
  answer = () => ({ success: false, message: 'No answer.' });
  toggle('m1').click();
  await vi.waitFor(() => expect(list()).toBe(''));
  await vi.waitFor(() => expect(document.activeElement).toBe(element('bankMappingsClose')));
  expect(element('bankMappingsRetry').hidden).toBe(false);
});

test('a list that can not be read is asked for again, and a late one never shows under another account', async () => {
  await vi.waitFor(() => expect(toggle('m1')).not.toBeNull());
  dialog.close();
  let answerLate: (body: ServerAnswer['body']) => void;
  const late = new Promise<ServerAnswer['body']>((resolve) => (answerLate = resolve));
  answer = (path) => (path.includes('account-2') ? late : { success: false });
  dialog.open('account-2', 'Starling');
  dialog.close();
  dialog.open('account-3', 'Halifax');
  await vi.waitFor(() => expect(element('bankMappingsError').textContent).toBe('Transaction mappings could not be loaded.'));
  answerLate!(listed(tesco));
  answer = () => listed();
  element('bankMappingsRetry').click();
  await vi.waitFor(() => expect(list()).toMatch(/^No transaction mappings yet/));
  expect(element('bankMappingsRetry').hidden).toBe(true);
});
