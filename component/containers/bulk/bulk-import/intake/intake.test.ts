import { expect, test, vi } from 'vitest';
import { EventBus } from '#core/eventBus';
import { click, connect, container, drop, load, one, openImport, said, texts } from '../testing/openImport';

openImport();

test.each([
  ['Shop,1/12/2026,-5.00\nDate,Payee,Type,Amount\n1/12/2026,Shop,Card,2', 'first row doesn’t name its columns'],
  ['Date,Payee,Amount\n30.12.2026,Shop,2,50', 'A row has more values than there are columns'],
  ['Datum;Wer;Betrag\n30.12.2026;Shop;Bar;2,50', 'Put quotes around values that hold ";"'],
  ['Date,Payee,Amount\n30/12/2026,Shop,-2.50\n29/12/2026,Sho', 'The last row breaks off, so its payment is missing: "29/12/2026,Sho".'],
  ['Date,Payee,Amount\n30/12/2026,"Shop,2\n29/12/2026,"Bus",1', 'A quotation mark isn’t closed'],
  ['Date,Amount\n1,2\n1,1,234.50\n1,2,', 'A row has more values than there are columns, so amounts may be wrong: "1,1,234.50".'],
  ['Date,Payee\n1,Caf\uFFFD', 'Some letters of this file can’t be read: "1,Caf\uFFFD".'],
  ['D\0a\0t\0e\0', 'This file isn’t plain text.'],
])('what can not be read for certain is said: %j', async (text, problem) => {
  drop(text, 'october.csv');
  await vi.waitFor(() => expect(said.at(-1)).toContain(problem));
});

test('a doubt about the file stays in sight as long as it is open', async () => {
  await load('Date,Payee,Amount\n30/12/2026,Shop,-2,50\n29/12/2026,Bus,-1.00\n28/12/2026,Bus,-1.00');
  const note = () => texts('#bulkImportPreviewNote').join();
  await vi.waitFor(() => expect(note()).toMatch(/^A row has more values than there are columns/));
  connect('csv_1', 'merchant');
  connect('csv_2', 'amount');
  await vi.waitFor(() => expect(texts('#bulkImportPreviewContent').join()).toContain('Bus x2'));
  expect(note()).toContain('A row has more values');
});

test('another file asks before it takes the place of a mapping', async () => {
  await load();
  connect('csv_1', 'merchant');
  drop('Date,Shop\n', 'november.csv');
  await vi.waitFor(() =>
    expect(texts('#bulkImportCloseConfirmText')).toEqual(['Opening november.csv will lose the current mapping changes.']),
  );
  click('#bulkImportCloseKeep');
  expect(one('#bulkImportFileName').textContent).toBe('october.csv');
  drop('Date,Shop\n', 'november.csv');
  await vi.waitFor(() => expect(one('#bulkImportCloseConfirm').ariaHidden).toBe('false'));
  click('#bulkImportCloseDiscard');
  await vi.waitFor(() => expect(one('#bulkImportFileName').textContent).toBe('november.csv'));
});

test('closing asks while lines would be lost, and a file that is none changes nothing', async () => {
  await load();
  connect('csv_1', 'merchant');
  const other = new DataTransfer();
  other.items.add(new File(['x'], 'picture.png', { type: 'image/png' }));
  one('#bulkImportModal').dispatchEvent(new DragEvent('drop', { dataTransfer: other, bubbles: true }));
  expect([said.at(-1), one('#bulkImportFileName').textContent]).toEqual(['Drop a CSV file.', 'october.csv']);

  for (const end of ['BulkImport:Close', 'Workspace:LeaveWork'] as const) {
    const kept = EventBus.emitAsync(end);
    click('#bulkImportCloseKeep');
    expect(await kept).toEqual([false]);
  }
  const closed = EventBus.emitAsync('BulkImport:Close');
  click('#bulkImportCloseDiscard');
  expect(await closed).toEqual([true]);
  expect(container.session.headers).toEqual([]);
});
