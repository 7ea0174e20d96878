import { beforeAll, expect, test } from 'vitest';
import { UserState } from '#core/state/userState';
import { dayOf, daysBetween } from '#domain/dates';
import { getFileNotes } from '../rows/fileNotes';
import { MappedRows } from '../rows/mappedRows';
import { findIncompleteSource, findInvalidRow, findMissingTargets } from '../steps/checks';
import { createTourSession } from './tourStages';

beforeAll(() => {
  UserState.REGION = 'United Kingdom';
  UserState.CATEGORIES.SPENDING = ['Groceries', 'Transport', 'Coffee & Snacks'];
  UserState.CARDS.DEBIT = ['Demo Current'];
});

test.each([
  ['seed', 'headers', 5],
  ['mapping', 'headers', 1],
  ['ifBlock', 'headers', 0],
  ['labels', 'headers', 0],
  ['categories', 'categories', 0],
  ['review', 'review', 0],
] as const)('stage %s stands on the page "%s" with %i fields to connect', (stage, step, missing) => {
  const session = createTourSession(stage);
  expect([session.step, findMissingTargets(session).length, session.undoStack.length]).toEqual([step, missing, 0]);
  expect(getFileNotes(session, new MappedRows(session))).toEqual([]);
});

test('ends with payments of the last days that could be uploaded', () => {
  const session = createTourSession('review');
  const rows = new MappedRows(session);
  const today = dayOf(new Date());
  expect([findIncompleteSource(session), findInvalidRow(rows), rows.getLedgerMode(3)]).toEqual([null, '', 'spending']);
  expect(['merchant', 'category', 'card'].map((name) => rows.getText(name, 3))).toEqual([
    'Pret A Manger',
    'Coffee & Snacks',
    'Demo Current',
  ]);
  expect(rows.visible.map((row) => daysBetween(rows.getDay(row)!, today)).every((days) => days > 0 && days < 14)).toBe(true);
});
