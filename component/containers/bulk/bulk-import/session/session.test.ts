import { beforeEach, expect, test } from 'vitest';
import { UserState } from '#core/state/userState';
import { getConditionBlockConditionConfig, isConditionComplete, matchValues } from './conditions';
import { getConnectionPairs, getConnectionSources, isConnectionAllowed, setConnection } from './connections';
import { recordChange, redoChange, undoChange } from './history';
import type { ConditionBlock, ImportSession } from './importSession';
import { getDeletedKey, getHeaderById } from './items';
import { isLabelComplete, setLabelBlockValues } from './labels';
import { getMerchantHeader, getUserConnections } from './mappedSources';
import { changeMerchantChoice, getMerchantCategoryValue, getMerchantValueName, setMerchantCategoryValue } from './merchantChoices';
import { findIncompleteSource } from '../steps/checks';
import { column, sampleSession } from './testing';

let session: ImportSession;
let payee: string;
let amount: string;

const addIfBlock = (values: string[]): ConditionBlock => {
  const id = `if_${session.conditionBlockIndex++}`;
  const conditions = values.map((value, index) => ({ id: `${id}::condition::${index}`, value, from: '', to: '' }));
  const block = { id, position: { x: 0, y: 0 }, collapsed: false, conditions };
  session.conditionBlocks.push(block);
  return block;
};
const config = (block: ConditionBlock) => getConditionBlockConditionConfig(session, block);

beforeEach(() => {
  UserState.REGION = 'United Kingdom';
  UserState.CARDS.DEBIT = ['Monzo'];
  UserState.CATEGORIES.SPENDING = ['Clothes', 'Groceries'];
  UserState.CATEGORIES.INCOME = ['Sales'];
  session = sampleSession();
  payee = column(session, 'Payee');
  amount = column(session, 'Amount');
});

test('a file starts with a card, a region and a description for all its rows', () => {
  expect(session.labelBlocks.map(({ value }) => value)).toEqual(['', 'United Kingdom', 'Imported transaction from october.csv']);
  expect(getUserConnections(session)).toEqual([]);
  const [card] = session.labelBlocks;
  expect(isLabelComplete(session, card)).toBe(false);
  setLabelBlockValues(card, ['Monzo']);
  expect(isLabelComplete(session, card)).toBe(true);
});

test('an IF block without its column gives nothing', () => {
  setLabelBlockValues(session.labelBlocks[0], ['Monzo']);
  const [condition] = addIfBlock(['Transfer']).conditions;
  setConnection(session, condition.id, 'ledgerSpending');
  expect(findIncompleteSource(session)?.message).toBe('Connect a column to the IF block for Spending before continuing.');
  setConnection(session, column(session, 'Type'), 'if_0::entry');
  expect(findIncompleteSource(session)).toBeNull();
});

test('lines push out those that can not stand beside them', () => {
  const { conditions } = addIfBlock(['a', 'b']);
  const [first, second] = conditions.map(({ id }) => id);
  const draw = (source: string, target: string) => setConnection(session, source, target);
  draw(payee, 'merchant');
  draw(payee, 'description');
  expect(getConnectionSources(session, 'description')).toEqual([payee]);
  expect(draw(payee, 'merchant')).toBe(false);
  draw(first, 'merchant');
  draw(second, 'merchant');
  expect(getConnectionSources(session, 'merchant')).toEqual([first, second]);
  draw('label_card', 'merchant');
  expect(getConnectionSources(session, 'merchant')).toEqual(['label_card']);
  draw(amount, 'ledgerSpending');
  draw('label_card', 'ledgerSpending');
  expect(getConnectionSources(session, 'ledgerSpending').toSorted()).toEqual([amount, 'label_card']);
  expect(isConnectionAllowed(session, 'label_card', 'if_0::entry')).toBe(false);
});

test('an IF block asks about signs, dates or values, and keeps a choice that a month has no row for', () => {
  const block = addIfBlock(['', '']);
  expect(config(block)).toMatchObject({ kind: 'value', options: [] });
  setConnection(session, column(session, 'Date'), 'if_0::entry');
  expect(config(block).kind).toBe('date');
  setConnection(session, column(session, 'Type'), 'if_0::entry');
  expect(config(block).options.map(({ label }) => label)).toEqual(['Card payment', 'Direct debit', 'Transfer']);

  session = sampleSession('Amount\n-5\n-6');
  const saved = addIfBlock(['__condition:number:positive']);
  setConnection(session, 'csv_0', `${saved.id}::entry`);
  expect(config(saved).kind).toBe('number');
  expect(isConditionComplete(config(saved), saved.conditions[0])).toBe(true);
  expect(matchValues(session, session.headers[0], saved.conditions[0])).toEqual([false, false]);
});

test('conditions hold for values, for days from one to another, and for empty cells', () => {
  const date = getHeaderById(session, column(session, 'Date'))!;
  const from = { id: '', value: '', from: '09/10/2026', to: '' };
  expect(matchValues(session, date, from)!.filter(Boolean)).toHaveLength(3);
  expect(matchValues(session, date, { ...from, to: '01/10/2026' })).not.toContain(true);
  expect(matchValues(session, date, { ...from, from: '' })).toBeNull();
  const notes = addIfBlock([]);
  setConnection(session, column(session, 'Notes'), 'if_0::entry');
  const [blank] = config(notes).options;
  expect(
    matchValues(session, getHeaderById(session, column(session, 'Notes'))!, { id: '', value: blank.rawValue, from: '', to: '' })!.indexOf(
      true,
    ),
  ).toBe(0);
});

test('the merchant column is the one with the line, else the one behind a complete condition', () => {
  expect(getMerchantHeader(session)).toBeNull();
  const { conditions } = addIfBlock(['']);
  setConnection(session, payee, 'if_0::entry');
  setConnection(session, conditions[0].id, 'merchant');
  expect(getMerchantHeader(session)).toBeNull();
  conditions[0].value = 'VINTED';
  expect(getMerchantHeader(session)?.id).toBe(payee);
  session.deletedItems.add(getDeletedKey('header', payee));
  expect(getMerchantHeader(session)).toBeNull();
});

test('undoing takes back exactly one change and leaves merchants named since then alone', () => {
  const merchant = getHeaderById(session, payee)!.values[3];
  const texts = { undone: 'Undone.', redone: 'Redone.' };
  expect(recordChange(session, texts, () => {})).toBe(false);
  recordChange(session, texts, () => setConnection(session, payee, 'merchant'));
  const drawn = getConnectionPairs(session);
  recordChange(session, { undone: 'Back.', redone: 'Gone.' }, () => {
    session.deletedItems.add(getDeletedKey('header', payee));
    session.connections.delete(payee);
  });
  changeMerchantChoice(session, merchant, { name: 'Vinted' });
  expect(undoChange(session)).toBe('Back.');
  expect(getConnectionPairs(session)).toEqual(drawn);
  expect(session.deletedItems.size).toBe(0);
  expect([undoChange(session), undoChange(session)]).toEqual(['Undone.', '']);
  expect(getMerchantValueName(session, merchant)).toBe('Vinted');
  expect([redoChange(session), redoChange(session)]).toEqual(['Redone.', 'Gone.']);
  expect(session.connections.has(payee)).toBe(false);
});

test('a merchant has a category for each ledger, and none that the user has no name for', () => {
  const merchant = getHeaderById(session, payee)!.values[3];
  changeMerchantChoice(session, merchant, { category: 'clothes' });
  const categories = () =>
    (['spending', 'income', 'creditRepayment'] as const).map((mode) => getMerchantCategoryValue(session, merchant, mode));
  expect(categories()).toEqual(['Clothes', '', 'Credit Repayment']);
  setMerchantCategoryValue(session, merchant, 'income', 'SALES');
  setMerchantCategoryValue(session, merchant, 'spending', 'Unknown');
  expect(categories()).toEqual(['', 'Sales', 'Credit Repayment']);
});
