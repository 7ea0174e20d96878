import { expect, test } from 'vitest';
import { EventBus } from '#core/eventBus';
import { Bulk } from './bulk';

test('opens one dialog at a time, and leaves one alone that wants to stay open', async () => {
  const bulk = new Bulk(document.createElement('div'));
  const opened: string[] = [];
  let isImportClosed: boolean | undefined = false;
  EventBus.subscribe('BulkImport:Close', () => Promise.resolve(isImportClosed));
  EventBus.subscribe('BulkEdit:Open', (seed) => opened.push(`edit ${seed?.name}`));
  EventBus.subscribe('BulkImport:Open', () => opened.push('import'));
  EventBus.subscribe('BulkEdit:Toggle', () => opened.push('toggle'));

  await bulk.openEdit({ ledger: 'Spending', name: 'Shell' });
  await bulk.toggleEdit();
  expect(opened).toEqual([]);
  isImportClosed = undefined;
  await bulk.openEdit({ ledger: 'Spending', name: 'Shell' });
  await bulk.toggleEdit();
  await bulk.openImport();
  expect(opened).toEqual(['edit Shell', 'toggle', 'import']);
  bulk.onDestroy();
});
