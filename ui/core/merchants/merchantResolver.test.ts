import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import type { LedgerEntry } from '#domain/ledger/entry';
import { MerchantResolver, type MerchantSuggestion } from './merchantResolver';
import { groupSuggestions, MERCHANT_SUGGESTION_LIMITS } from './merchantSuggestions';

const uk = 'United Kingdom';
const hash = 'a'.repeat(32);

const payment = (name: string, fields: Partial<LedgerEntry> = {}): LedgerEntry => ({
  ledger: 'Spending',
  date: '10/03/2026',
  amount: 5,
  name,
  category: 'Groceries',
  card: 'Monzo',
  region: uk,
  ...fields,
});
const found = (name: string, region = uk) => ({ name, region, category: 'Shopping', image_hash: hash });

let input: HTMLInputElement;
let picked: MerchantSuggestion[];

beforeEach(() => {
  document.body.innerHTML = '<input id="merchant"><button>Next</button>';
  input = document.querySelector('input')!;
  picked = [];
  UserState.REGION = uk;
  UserState.INTERFACE.MERCHANT_ICON = true;
  UserState.MERCHANT_ICONS = {};
  FinancialState.TRANSACTION.LIST = [payment('Tesco'), payment('Terry’s', { category: 'Gifts' }), payment('Tesco', { category: 'Old' })];
});
afterEach(removeHost);

const attach = () => new MerchantResolver().attach({ input, delay: 1, onSelect: (suggestion) => picked.push(suggestion) });
const offered = () => Array.from(document.querySelectorAll('.suggestedMerchant'), ({ textContent }) => textContent);
const highlighted = () => document.querySelector('.merchantSuggestedActive')?.textContent;
const whenOffered = (...names: string[]) => vi.waitFor(() => expect(offered()).toEqual(names));

test('the region’s merchants come first, then what only the user knows, then other regions', () => {
  // Filed at home, though it is a merchant of another country.
  UserState.MERCHANT_ICONS = { telekom: { name: 'Telekom', category: 'Bills', card: 'Amex', region: uk } };
  const rows = groupSuggestions(
    'te',
    [found('Tesco'), found('Ted Baker'), found('TESCO', 'Ireland'), found('Telekom', 'Germany'), found('Temu', '')],
    uk,
    MERCHANT_SUGGESTION_LIMITS,
  );
  expect(rows.map(({ name, groupLabel, category, card }) => [name, groupLabel, category, card])).toEqual([
    ['Tesco', '', 'Groceries', 'Monzo'],
    ['Ted Baker', '', 'Shopping', ''],
    ['Terry’s', 'Your History', 'Gifts', 'Monzo'],
    ['Telekom', 'Germany', 'Bills', 'Amex'],
  ]);
  expect(rows[0].hash).toBe(hash);
});

test('a merchant is chosen by keys alone, and brings what the user last chose for it', async () => {
  const send = answerRequests(() => ({ body: { success: true, 0: found('Tesco'), 1: found('Ted Baker') } }));
  attach();
  await userEvent.type(input, 'te');
  await whenOffered('Tesco', 'Ted Baker', 'Terry’s');
  expect(highlighted()).toContain('Tesco');
  await userEvent.keyboard('{ArrowUp}{ArrowUp}');
  expect(highlighted()).toContain('Ted Baker');
  await userEvent.keyboard('{ArrowUp}{Enter}');
  expect([input.value, offered(), picked[0].card]).toEqual(['Tesco', [], 'Monzo']);
  const asked = send.mock.calls.length;
  await new Promise((resolve) => setTimeout(resolve, 30));
  expect([send.mock.calls.length, offered()]).toEqual([asked, []]);
});

test('a late answer changes nothing that somebody has highlighted, chosen or left', async () => {
  const answers: (() => void)[] = [];
  const rows = { success: true, 0: found('Ted Baker'), 1: found('Tennis Club') };
  answerRequests(async () => {
    await new Promise<void>((resolve) => answers.push(resolve));
    return { body: rows };
  });
  attach();
  const type = async (text: string) => {
    const before = answers.length;
    await userEvent.type(input, text);
    await vi.waitFor(() => expect(answers.length).toBeGreaterThan(before));
  };
  /** Also those that waited for a place among the requests. */
  const answerAll = async () => {
    for (let answered = 0; answered < answers.length; await new Promise((resolve) => setTimeout(resolve, 30)))
      while (answered < answers.length) answers[answered++]!();
  };

  await type('t');
  answers.at(-1)!();
  await vi.waitFor(() => expect(offered()).toHaveLength(4));
  await type('e');
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  const choice = highlighted();
  await answerAll();
  expect(highlighted()).toBe(choice);

  await userEvent.keyboard('{Escape}');
  await type('n');
  await answerAll();
  expect(highlighted()).toContain('Ted Baker');
  await userEvent.keyboard('ants’ Fund{Enter}');
  expect([input.value, picked, offered()]).toEqual(['tenants’ Fund', [], []]);
  await answerAll();

  await userEvent.clear(input);
  await type('ten');
  await userEvent.keyboard('{Tab}');
  await answerAll();
  expect(offered()).toEqual([]);
});

test('Enter pressed before the list is there waits for it, so that nobody adds by chance what they meant to choose', async () => {
  const asked: string[] = [];
  const answers: (() => void)[] = [];
  answerRequests(async (_path, { body }) => {
    const { q } = JSON.parse(String(body)) as { q: string };
    asked.push(q);
    await new Promise<void>((resolve) => answers.push(resolve));
    return { body: { success: true, ...(q === 'ted' && { 0: found('Ted Baker') }) } };
  });
  const answer = () => answers.splice(0).forEach((each) => each());
  const finish = vi.fn();
  const form = document.body.appendChild(document.createElement('div'));
  form.append(input);
  form.addEventListener('keydown', ({ key, defaultPrevented }) => key === 'Enter' && !defaultPrevented && finish());
  attach();
  const enter = async (text: string) => {
    await userEvent.fill(input, text);
    await userEvent.keyboard('{Enter}');
    await vi.waitFor(() => expect(asked.at(-1)).toBe(text));
  };

  await enter('ted');
  expect([input.value, picked, finish.mock.calls.length]).toEqual(['ted', [], 0]);
  answer();
  await vi.waitFor(() => expect(input.value).toBe('Ted Baker'));
  expect(finish).not.toHaveBeenCalled();

  await enter('unheard of');
  answer();
  await vi.waitFor(() => expect(finish).toHaveBeenCalledOnce());

  await enter('not yet');
  await userEvent.keyboard('{Enter}');
  expect(finish, 'pressed once more').toHaveBeenCalledTimes(2);
  answer();
  await new Promise((resolve) => setTimeout(resolve, 30));
  expect(finish).toHaveBeenCalledTimes(2);
});

test('without an answer, and with icons switched off, the user’s own merchants are offered', async () => {
  const send = answerRequests(() => Promise.reject(new Error('offline')));
  attach();
  await userEvent.type(input, 'tes');
  await whenOffered('Tesco');
  UserState.INTERFACE.MERCHANT_ICON = false;
  send.mockClear();
  await userEvent.type(input, '{Backspace}');
  await whenOffered('Terry’s', 'Tesco');
  expect(send).not.toHaveBeenCalled();
});

test('a merchant is known by a name that holds its own, in its region', () => {
  UserState.MERCHANT_ICONS = {
    tesco: { name: 'Tesco', card: 'Monzo', region: uk },
    'tesco express': { name: 'Tesco Express', card: 'Amex', region: uk },
    ee: { name: 'EE', card: 'Visa', region: uk },
    "sainsbury's": { name: "Sainsbury's", card: 'Monzo', region: uk },
    "sainsbury's local": { name: "Sainsbury's Local", card: 'Amex', region: uk },
  };
  const resolver = new MerchantResolver();
  const cardOf = (name: string, region?: string) => resolver.getLocalMerchant(name, region).card;
  expect([
    cardOf('TESCO express 4521'),
    cardOf('tesco', uk),
    cardOf('Tesco', 'France'),
    cardOf('Greengrocer'),
    cardOf('e.e.'),
    cardOf('SAINSBURYS LOCAL 12'),
    cardOf('TESCOTT GARAGE'),
  ]).toEqual(['Amex', 'Monzo', undefined, undefined, 'Visa', 'Amex', undefined]);
});
