import { beforeEach, expect, test } from 'vitest';
import { UserState } from '#core/state/userState';
import { setConnection } from '../session/connections';
import type { ImportSession } from '../session/importSession';
import { getDeletedKey } from '../session/items';
import { setLabelBlockValues } from '../session/labels';
import { changeMerchantChoice, setMerchantCategoryValue } from '../session/merchantChoices';
import { column, sampleSession } from '../session/testing';
import { MappedRows } from './mappedRows';
import { findMixedSigns } from './mixedSigns';
import { findMissingCategory, getMerchantGroups } from './merchantGroups';

let session: ImportSession;
const draw = (label: string, target: string) => setConnection(session, column(session, label), target);
const rows = () => new MappedRows(session);
const groups = () => getMerchantGroups(session, rows());

beforeEach(() => {
  UserState.REGION = 'United Kingdom';
  UserState.CARDS.DEBIT = ['Monzo'];
  UserState.CATEGORIES.SPENDING = ['Clothes'];
  UserState.CATEGORIES.INCOME = ['Sales'];
  session = sampleSession();
  setLabelBlockValues(session.labelBlocks[0], ['Monzo']);
  draw('Payee', 'merchant');
  draw('Date', 'date');
  draw('Amount', 'amount');
  const sign = (index: number, value: string) => ({ id: `if_0::condition::${index}`, value, from: '', to: '' });
  const conditions = [sign(0, '__condition:number:negative'), sign(1, '__condition:number:positive')];
  session.conditionBlocks = [{ id: 'if_0', position: { x: 0, y: 0 }, collapsed: false, conditions }];
  draw('Amount', 'if_0::entry');
  setConnection(session, 'if_0::condition::0', 'ledgerSpending');
  setConnection(session, 'if_0::condition::1', 'ledgerIncome');
});

test('every row says what the lines make of it, and IF blocks keep out what none of their conditions covers', () => {
  const mapped = rows();
  expect(mapped.visible).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9]);
  expect([mapped.getLedgerMode(8), mapped.getAmount(8)]).toEqual(['spending', { pence: null, foreign: -1200 }]);
  const texts = ['merchant', 'region', 'card', 'ledger', 'description', 'category'].map((attribute) => mapped.getText(attribute, 9));
  expect(texts).toEqual(['NORTHLINE PRESS', 'United Kingdom', 'Monzo', 'Income', 'Imported transaction from october.csv', '']);
  expect([mapped.getAmount(9), mapped.getDay(9), mapped.getLedgerMode(0)]).toEqual([{ pence: 195000 }, 20261028, 'spending']);
});

test('a country counts as the region that reads alike, or else as the user’s own', () => {
  session = sampleSession('Payee,Country\nCafé,FRANCE\nFee,\nShop,Elsewhere');
  draw('Country', 'region');
  expect([0, 1, 2].map((row) => rows().getText('region', row))).toEqual(['France', 'United Kingdom', 'United Kingdom']);
});

test('deleted rows and values are left out, also once their column is deleted', () => {
  session.deletedItems.add(getDeletedKey('previewRow', 1));
  session.deletedItems.add(getDeletedKey('csvValue', session.headers[1].values[0].id));
  expect(rows().visible).toEqual([3, 4, 5, 6, 7, 8, 9]);
  session.deletedItems.add(getDeletedKey('header', column(session, 'Payee')));
  expect(rows().visible).toEqual([3, 4, 5, 6, 7, 8, 9]);
});

test('texts that go by one name are one merchant, with a category for each of its ledgers', () => {
  expect(groups().map(({ name, modes, rowCount }) => [name, modes.join(), rowCount])).toEqual([
    ['TFL TRAVEL CHARGE', 'spending', 2],
    ['PRET A MANGER', 'spending', 1],
    ['PUREGYM LTD', 'spending', 1],
    ['VINTED', 'spending,income', 2],
    ['SAINSBURYS S/MKT', 'spending', 2],
    ['CAFE DE FLORE', 'spending', 1],
    ['NORTHLINE PRESS', 'income', 1],
  ]);
  const { values } = session.headers[1];
  for (const value of values) {
    changeMerchantChoice(session, value, { name: 'Vinted' });
    setMerchantCategoryValue(session, value, 'spending', 'Clothes');
  }
  expect(groups()).toHaveLength(1);
  expect(findMissingCategory(session, groups())).toMatchObject({ mode: 'income', group: { name: 'Vinted', rowCount: 10 } });
  for (const value of values) setMerchantCategoryValue(session, value, 'income', 'Sales');
  expect(findMissingCategory(session, groups())).toBeNull();
  expect(rows().getText('category', 9)).toBe('Sales');
});

test('money in and money out under one ledger are pointed out', () => {
  expect(findMixedSigns(session, rows())).toBe('');
  session.conditionBlocks = [];
  draw('Amount', 'ledgerSpending');
  expect(findMixedSigns(session, rows())).toMatch(/^Spending gets 8 amounts below zero and 2 above\./);
});
