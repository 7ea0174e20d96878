import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { EventBus } from '#core/eventBus';
import type { LumetoService } from '#core/service/lumetoService';
import type { SavedMapping } from '#domain/savedMapping';
import { describeMapping } from './mappingContent';
import { SavedMappings } from './savedMappings';
import { all, categorise, click, connect, container, lines, load, map, one, openImport, said, server, texts } from '../testing/openImport';

openImport();

test('a server.saved mapping opens from its card, maps the next file, and is asked about only when it changed', async () => {
  await load();
  map();
  click('#bulkImportSaveMappings');
  expect(one<HTMLInputElement>('#bulkImportSaveMappingTitleInput').value).toBe('october');
  click('#bulkImportSaveMappingConfirm');
  // Drawn while the save is under way.
  connect('csv_5', 'description');
  await vi.waitFor(() => expect(said.at(-1)).toBe('Mappings saved.'));
  const asked = container.closeModal();
  click('#bulkImportCloseSave');
  expect(await asked).toBe(true);
  expect(server.saved.map(({ id, title }) => `${id} ${title}`)).toEqual(['1 october']);

  container.openModal();
  await vi.waitFor(() => expect(texts('.bulkImportMappingCard b')).toEqual(['october']));
  expect(all('.bulkImportPicture path')).toHaveLength(server.saved[0].connections.length);
  const chosen = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(() => {});
  click('[data-bulk-import-saved-mapping="1"]');
  chosen.mockRestore();
  const data = new DataTransfer();
  data.items.add(new File(['Payee,Date,Amount,Notes\nTFL,01/11/2026,-5,x'], 'november.csv'));
  const field = one<HTMLInputElement>('#bulkImportFile');
  field.files = data.files;
  field.dispatchEvent(new Event('change'));
  await vi.waitFor(() => expect(said.at(-1)).toBe('4 CSV headers loaded. Saved mappings applied.'));
  expect(lines()).toBe(server.saved[0].connections.length);
  const isAsked = () => {
    const loss = { isFound: false };
    EventBus.emit('Workspace:FindLoss', loss);
    return loss.isFound;
  };
  expect(isAsked()).toBe(false);
  await categorise();
  click('#bulkImportSaveReplace');
  await vi.waitFor(() => expect(said.at(-1)).toBe('Mappings saved. Categories are kept once you upload these payments.'));
  click('#bulkImportBack');
  expect(isAsked(), 'with what was chosen for the merchants').toBe(true);
});

test('a refused save keeps the mapping and its title, and cards that can not be read are asked for again', async () => {
  await load();
  map();
  server.isDown = true;
  click('#bulkImportSaveMappings');
  await userEvent.fill(one('#bulkImportSaveMappingTitleInput'), 'Monzo');
  click('#bulkImportSaveMappingConfirm');
  await vi.waitFor(() => expect(said.at(-1)).toBe('Mappings could not be saved. Out of order.'));
  const asked = container.closeModal();
  click('#bulkImportCloseSave');
  await vi.waitFor(() => expect(one<HTMLInputElement>('#bulkImportSaveMappingTitleInput').value).toBe('Monzo'));
  click('#bulkImportSaveMappingConfirm');
  expect(await asked).toBe(false);
  // The server may have the first one after all: by its key it is known again.
  expect(server.saveKeys).toEqual([expect.any(String), server.saveKeys[0]]);

  const discarded = container.closeModal();
  click('#bulkImportCloseDiscard');
  await discarded;
  // The answer from before would do.
  localStorage.clear();
  container.openModal();
  await vi.waitFor(() => expect(one('#bulkImportSavedMappingsProblem').hidden).toBe(false));
  server.isDown = false;
  click('#bulkImportSavedMappingsRetry');
  await vi.waitFor(() => expect(one('#bulkImportSavedMappingsProblem').hidden).toBe(true));
});

test('a save whose answer was lost is no change of another device', async () => {
  await load();
  const mapping = describeMapping(container.session);
  const stored: SavedMapping = { ...mapping, id: '1', title: 'Monzo', savedAt: 'later' };
  const save = vi.fn().mockRejectedValue(new Error('Silence'));
  const getBulkImportMappings = async () => ({ success: true, mappings: [stored] });
  const mappings = new SavedMappings({ saveBulkImportMapping: save, getBulkImportMappings } as unknown as LumetoService);
  const replaced = { id: '1', savedAt: 'earlier' };
  for (const _ of [1, 2]) await mappings.save('Monzo', mapping, replaced);
  stored.csvFileName = 'other.csv';
  await mappings.save('Monzo', mapping, replaced);
  expect(save.mock.calls.map(([{ savedAt }]) => savedAt)).toEqual(['earlier', 'later', 'earlier']);
});
