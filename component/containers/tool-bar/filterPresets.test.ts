import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EventBus } from '#core/eventBus';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import type { FilterPreset } from '#domain/ledger/replies';
import { captureFilters, applyFilters } from './presetFilters';
import { ToolBar } from './tool-bar';
import page from './tool-bar.html?raw';

let bar: ToolBar;
let presets: FilterPreset[];
let sent: Record<string, unknown>[];
const $ = (id: string) => document.getElementById(id) as HTMLInputElement;
const status = () => $('filterPresetStatus').textContent;
const select = (id: string, value: unknown) => {
  Object.assign($(id), { value });
  $(id).dispatchEvent(new Event('change', { bubbles: true }));
};

beforeEach(() => {
  UserState.CARDS.DEBIT = ['Monzo'];
  FinancialState.YEARS = ['2024', '2025'];
  [presets, sent] = [[], []];
  answerRequests((path, { body }) => {
    if (!path.includes('filter-preset')) return { body: { success: false } };
    const request = body ? JSON.parse(String(body)) : null;
    if (request) sent.push(request);
    if (path.startsWith('/delete')) presets = presets.filter(({ id }) => id !== request.id);
    else if (request) presets = [...presets.filter(({ id }) => id !== request.id), { id: 7, ...request }];
    return { body: { success: true, presets, preset: presets.at(-1) } };
  });
  document.body.innerHTML = page;
  bar = new ToolBar(document.body);
  bar.afterInit();
});
afterEach(() => {
  bar.onDestroy();
  removeHost();
});

test('a preset is saved, brings its view back whole, says what Save replaces, and goes', async () => {
  $('toolbarPresetToggle').click();
  await vi.waitFor(() => expect(status()).toBe('Save or apply filter presets.'));
  select('filterCards', ['Monzo']);
  select('searchFields', ['name', 'date']);
  select('selectYear', ['2024', '2025']);
  $('searchSpending').value = 'tesco';
  const view = captureFilters();
  $('filterPresetName').value = ` ${'x'.repeat(90)}`;
  $('filterPresetName').dispatchEvent(new Event('input'));
  $('filterPresetSave').click();
  await vi.waitFor(() => expect(status()).toBe('Preset saved.'));
  expect(sent).toEqual([{ name: 'x'.repeat(80), filters: view, key: expect.any(String) }]);

  $('restFilterOptions').click();
  expect(captureFilters()).not.toEqual(view);
  document.body.insertAdjacentHTML('beforeend', '<div id="transactionTable" hidden></div>');
  const showLedger = vi.fn();
  const unsubscribe = EventBus.subscribe('BankSync:OpenCashflow', showLedger);
  $('filterPresetApply').click();
  unsubscribe();
  expect(captureFilters()).toEqual(view);
  expect(showLedger, 'subscriptions give way to the ledger').toHaveBeenCalledOnce();

  $('filterPresetName').value = 'Shops';
  $('filterPresetName').dispatchEvent(new Event('input'));
  expect(status()).toBe(`Save replaces “${'x'.repeat(80)}”.`);
  $('filterPresetDelete').click();
  await vi.waitFor(() => expect(status()).toBe('Preset deleted.'));
  expect([$('filterPresetName').value, $('filterPresetApply')]).toMatchObject(['', { disabled: true }]);
});

test('what is no longer there is left out of a stored view', () => {
  const { date } = captureFilters();
  applyFilters({
    date: { months: ['x'], years: [] },
    filters: { groups: { cards: ['Gone', 'Monzo'] }, matchMode: 'both' },
    search: { fields: ['all', 'name'] },
  });
  expect(captureFilters()).toMatchObject({
    date,
    filters: { groups: { cards: ['Monzo'], spending: [] }, matchMode: 'any' },
    search: { fields: ['all'], query: '' },
  });
});

test('a preset that was deleted elsewhere is no longer said to be replaced', async () => {
  localStorage.clear();
  presets = [{ id: 7, name: 'Shops', filters: captureFilters() }];
  $('toolbarPresetToggle').click();
  await vi.waitFor(() => expect($('filterPresetSelect').textContent).toContain('Shops'));
  select('filterPresetSelect', '7');
  expect(status()).toBe('Save replaces “Shops”.');
  localStorage.clear();
  presets = [];
  EventBus.emit('Realtime:ResourcesChanged', { resources: ['filterPresets'], source: 'server' });
  await vi.waitFor(() => expect(status()).toBe('Save or apply filter presets.'));
  answerRequests(() => ({ body: { success: false, message: 'You have too many.' } }));
  $('filterPresetSave').click();
  await vi.waitFor(() => expect(status()).toBe('Preset could not be saved. You have too many.'));
});

test('a preset whose saving got no answer is the same one when it is saved again', async () => {
  const save = async (name: string, isAnswered: boolean) => {
    answerRequests((_path, { body }) => {
      if (body) sent.push(JSON.parse(String(body)));
      if (body && !isAnswered) throw new Error('No answer');
      return { body: { success: true, presets, preset: presets[0] } };
    });
    $('filterPresetName').value = name;
    $('filterPresetName').dispatchEvent(new Event('input'));
    $('filterPresetSave').click();
    await vi.waitFor(() => expect(status()).toMatch(isAnswered ? 'Preset saved.' : /^No answer came/));
  };
  await save('Shops', false);
  await save('Bills', true);
  await save('Shops', true);
  await save('Shops', true);
  const [lost, other, again, anew] = sent.map(({ key }) => key);
  expect([again === lost, other === lost, anew === lost]).toEqual([true, false, false]);
});

test('a list that was read before a preset was saved doesn’t take it away again', async () => {
  localStorage.clear();
  await vi.waitFor(() => expect(status()).toBe('Save or apply filter presets.'));
  const late: (() => void)[] = [];
  answerRequests(async (_path, { body }) => {
    const known = [...presets];
    if (body) presets = [{ id: 7, ...JSON.parse(String(body)) }];
    else if (late.length === 0) await new Promise<void>((answer) => late.push(answer));
    const versions = body && { resourceVersions: { filterPresets: 2 } };
    return { body: { success: true, presets: body ? presets : known, preset: presets[0], ...versions } };
  });
  $('toolbarPresetToggle').click();
  await vi.waitFor(() => expect(late).toHaveLength(1));
  $('filterPresetName').value = 'Shops';
  $('filterPresetSave').disabled = false;
  $('filterPresetSave').click();
  await vi.waitFor(() => expect(status()).toBe('Preset saved.'));
  late[0]();
  await vi.waitFor(() => expect(status()).toBe('Save replaces “Shops”.'));
});
