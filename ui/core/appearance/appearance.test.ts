/*
 * Checks how the theme is started, chosen, announced and matched with the server. Each test
 * imports its own copy of the appearance module, because the current theme and the start promise
 * live in module variables. What a copy emits is collected as short texts, so that order and
 * repeats can be compared. The imported stylesheet supplies the colours, and storage is emptied
 * before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { UserConfig } from '#domain/config';
import '../../styles/theme.css';
import { EventBus } from '../eventBus';

type System = { matches: boolean; change(dark: boolean): void };

/** A system whose colour scheme the test decides. */
function stubSystem(dark: boolean): System {
  const listeners: (() => void)[] = [];
  // The module keeps this one object, so change has to alter matches in place before it calls the
  // listeners.
  const scheme = {
    matches: dark,
    addEventListener: (_type: string, listener: () => void) => listeners.push(listener),
    change(next: boolean) {
      scheme.matches = next;
      listeners.forEach((listener) => listener());
    },
  };
  // The module asks matchMedia while it loads, so this has to happen before freshPage.
  vi.spyOn(window, 'matchMedia').mockReturnValue(scheme as unknown as MediaQueryList);
  return scheme;
}

let pages = 0;
const removers: (() => void)[] = [];

/** The module as a freshly loaded page has it, with the themes it reports. */
async function freshPage() {
  // A new query makes a new module address, so the module runs again and starts from dark.
  const page: typeof import('./appearance') = await import(/* @vite-ignore */ `./appearance.ts?page=${++pages}`);
  const heard: string[] = [];
  const hear = ({ preference, theme, changed }: { preference: string; theme: string; changed: boolean }) =>
    heard.push(`${preference} ${theme}${changed ? ' changed' : ''}`);
  removers.push(EventBus.subscribe('Appearance:Changed', hear));
  return { ...page, heard };
}

beforeEach(() => localStorage.clear());
afterEach(() => {
  // The bus outlives a test, so listeners left on it would hear the next one. splice(0) also
  // empties the list.
  removers.splice(0).forEach((remove) => remove());
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('an application switches the styles and the colours for drawing', async () => {
  const { applyAppearance, themeColour, heard } = await freshPage();
  // Nothing has been applied yet, so no colours have been read and white is the fallback.
  expect(themeColour('orange')).toBe('rgba(255, 255, 255, 1)');
  applyAppearance({ preference: 'system', theme: 'light' });
  // Applying the same state again is still announced, but without "changed".
  applyAppearance({ preference: 'system', theme: 'light' });
  expect(document.documentElement.dataset.theme).toBe('light');
  expect(themeColour('row', 0.74)).toBe('rgba(37, 43, 51, 0.74)');
  // The check throws before anything is set or emitted, so heard stays at two entries.
  expect(() => applyAppearance({ preference: 'blue' as 'dark', theme: 'dark' })).toThrow('Invalid appearance preference');
  expect(heard).toEqual(['system light changed', 'system light']);
});

test('without the host the stored choice holds, and "system" follows the system', async () => {
  const system = stubSystem(false);
  localStorage.setItem('lumeto:appearance', 'system');
  const { initAppearance, chooseAppearance, heard } = await freshPage();
  // Both calls share one start; a second start would add another "system light" to heard.
  await Promise.all([initAppearance(), initAppearance()]);
  system.change(true);
  await chooseAppearance('dark');
  // The preference is now dark, so the system's change is ignored and adds no entry.
  system.change(false);
  expect(heard).toEqual(['system light changed', 'system dark changed', 'dark dark']);
  expect(localStorage.getItem('lumeto:appearance')).toBe('dark');
  await expect(chooseAppearance('sepia' as 'dark')).rejects.toThrow('Appearance must be light, dark or system');
});

test('the host decides where there is one; when it fails to answer the page shows all the same', async () => {
  const set = vi.fn(async (preference: string) => ({ preference, theme: 'light' }));
  // get rejects, so the start falls back to the initial dark state; set then answers with light.
  vi.stubGlobal('appearance', { onChanged: vi.fn(), get: () => Promise.reject(new Error('rejected')), set });
  const { initAppearance, chooseAppearance, heard } = await freshPage();
  await initAppearance();
  await chooseAppearance('system');
  expect(heard).toEqual(['dark dark', 'system light changed']);
  expect(localStorage).toHaveLength(0);
});

// After the title come the choice on the server, the reply to a save, the choice left in the
// config and the number of saves.
test.each([
  ['another choice on the server is taken over', 'light', undefined, 'light', 0],
  ['the same choice changes nothing', 'dark', undefined, 'dark', 0],
  ['a missing one is filled in', undefined, { success: true }, 'dark', 1],
  ['a refused save leaves it missing', undefined, { success: false }, undefined, 1],
])('%s', async (_what, stored, reply, kept, saves) => {
  const { syncAppearanceWithServer, currentAppearance } = await freshPage();
  const config = { deskAppearance: stored } as UserConfig;
  const save = vi.fn(async () => reply ?? {});
  await syncAppearanceWithServer(config, save);
  expect(config.deskAppearance).toBe(kept);
  expect(currentAppearance().preference).toBe(stored ?? 'dark');
  expect(save).toHaveBeenCalledTimes(saves);
});
