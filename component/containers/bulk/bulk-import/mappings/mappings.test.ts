import { beforeEach, expect, test } from 'vitest';
import { UserState } from '#core/state/userState';
import type { SavedMapping } from '#domain/savedMapping';
import { readCsvTable } from '../reading/csvColumns';
import { getConnectionSources, removeConnection, setConnection } from '../session/connections';
import type { ImportSession } from '../session/importSession';
import { getDeletedKey, getHeaderById } from '../session/items';
import { setLabelBlockValues } from '../session/labels';
import { startImportSession } from '../session/loadedFile';
import { column, sampleSession } from '../session/testing';
import { applyMapping } from './applyMapping';
import { describeMapping, getMappingSignature } from './mappingContent';

let saved: SavedMapping;
const next = (text: string): ImportSession => startImportSession('november.csv', readCsvTable(text));
const labelOf = (session: ImportSession, target: string) =>
  getConnectionSources(session, target).map((id) => getHeaderById(session, id)?.label);

beforeEach(() => {
  UserState.REGION = 'United Kingdom';
  UserState.CARDS.CREDIT = [];
  UserState.CARDS.DEBIT = ['Monzo'];
  const session = sampleSession();
  for (const [label, target] of Object.entries({ Payee: 'merchant', Date: 'date', Amount: 'amount' }))
    setConnection(session, column(session, label), target);
  const conditions = [{ id: 'if_3::condition::0', value: '__condition:number:positive', from: '', to: '' }];
  session.conditionBlocks = [{ id: 'if_3', position: { x: -40, y: 300 }, collapsed: true, conditions }];
  setConnection(session, column(session, 'Amount'), 'if_3::entry');
  setConnection(session, conditions[0].id, 'ledgerIncome');
  setLabelBlockValues(session.labelBlocks[0], ['Monzo']);
  const type = getHeaderById(session, column(session, 'Type'))!;
  session.deletedItems.add(getDeletedKey('csvValue', type.values[2].id));
  saved = { ...describeMapping(session), id: '7', title: 'Monzo', savedAt: '' };
});

test('next month everything comes back by the names of the columns, in whatever order they are', () => {
  const session = next('amount,Fee,TYPE,Date,Payee\n-5,0,transfer,01/11/2026,TFL\n-6,0,Card payment,02/11/2026,PRET');
  expect(applyMapping(session, saved)).toEqual({ missing: [], leftOut: ['1 row with "Transfer" in Type left out again.'] });
  expect(['merchant', 'date', 'amount', 'if_3::entry'].flatMap((target) => labelOf(session, target))).toEqual([
    'Payee',
    'Date',
    'amount',
    'amount',
  ]);
  expect(session.conditionBlocks).toEqual(saved.conditionBlocks);
  expect(session.conditionBlockIndex).toBe(4);
  expect(session.labelBlocks.map(({ value }) => value)).toEqual(['Monzo', 'United Kingdom', 'Imported transaction from november.csv']);
  expect(new Set(session.headers.map(({ position }) => position!.y)).size).toBe(5);
  removeConnection(session, 'csv_3', 'date');
  expect(getMappingSignature(session)).not.toBe(session.savedMappingSignature);
  setConnection(session, 'csv_3', 'date');
  expect(getMappingSignature(session)).toBe(session.savedMappingSignature);
});

test('a column that is gone is named, and no other one takes its lines', () => {
  UserState.CARDS.DEBIT = ['Starling'];
  const session = next('Date,Payee,Kind,Balance\n01/11/2026,TFL,Transfer,900');
  expect(applyMapping(session, saved)).toEqual({
    missing: [
      'The column "Amount" is missing: connect Amount and IF Block anew.',
      'The column "Type" is missing: rows with "Transfer" are no longer left out.',
      '"Monzo" is no longer in your settings: choose another one.',
    ],
    leftOut: [],
  });
  expect(labelOf(session, 'amount')).toEqual([]);
});

test('a merchant stays left out where its bank writes the day beside it, and a single payment takes no others along', () => {
  const month = (number: string) =>
    next(`Payee,Amount\n"EASY SAVER, FP 01/${number}/26",-200\n"EASY SAVER, FP 15/${number}/26",-50\n"TFL 02/${number}/26",-5\nTFL,-90`);
  const october = month('10');
  setConnection(october, column(october, 'Payee'), 'merchant');
  const leaveOut = (row: number) => october.deletedItems.add(getDeletedKey('csvValue', october.headers[0].values[row].id));
  const findAgain = () => {
    const november = month('11');
    const { leftOut } = applyMapping(november, { ...saved, ...describeMapping(october) });
    expect(describeMapping(november).leftOut).toEqual(describeMapping(october).leftOut);
    return leftOut;
  };
  leaveOut(0);
  expect(findAgain()).toEqual([]);
  leaveOut(1);
  expect(findAgain()).toEqual(['2 rows with "EASY SAVER" in Payee left out again.']);
  leaveOut(3);
  expect(findAgain()).toEqual(['1 row with "TFL" in Payee left out again.', '2 rows with "EASY SAVER" in Payee left out again.']);
});

test.each(['TRANSFER TO EASY SAVER', '28DEC26 TRANSFER TO EASY SAVER'])('a name is found again that says how it was paid: %s', (text) => {
  const leftOut = [{ column: 'Payee', values: ['TRANSFER TO EASY SAVER'], areNames: true as const }];
  const again = applyMapping(next(`Payee,Amount\n${text},-200`), { ...saved, leftOut }).leftOut;
  expect(again).toEqual(['1 row with "TRANSFER TO EASY SAVER" in Payee left out again.']);
});

test('what was left out is remembered over a month that has none of it', () => {
  const session = next('Date,Payee,Type,Amount\n01/11/2026,TFL,Card payment,-9');
  const leftOut = [...saved.leftOut, { column: 'Payee', values: ['EASY SAVER'], areNames: true as const }];
  applyMapping(session, { ...saved, leftOut });
  expect(describeMapping(session).leftOut).toEqual(leftOut);
});
