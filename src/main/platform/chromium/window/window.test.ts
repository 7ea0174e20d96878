import { expect, test, vi } from 'vitest';
import { Emitter } from '../../emitter.ts';
import { plainWindow } from '../../nativeWindow.ts';
import type { Page } from '../pages/page.ts';
import { Screen } from './screen.ts';
import { Window } from './window.ts';

const SCREEN = { left: 0, top: 0, width: 1600, height: 1000 };
const NORMAL = { left: 100, top: 80, width: 1100, height: 700 };

test('a maximised window that is shown in fullscreen for a while has not been unmaximised', async () => {
  let bounds = { ...NORMAL, windowState: 'normal' };
  const page = Object.assign(new Emitter<Record<string, unknown>>(), { ask: async () => ({ bounds }), order() {}, post() {} });
  const options = { width: 380, height: 500, backgroundColour: '#000000' };
  const window = new Window(page as unknown as Page, { x: 0, y: 0, width: 380, height: 500 }, options, plainWindow(false), new Screen());
  const heard: string[] = [];
  for (const name of ['maximise', 'unmaximise', 'enter-fullscreen', 'leave-fullscreen'] as const) window.on(name, () => heard.push(name));
  const become = async (windowState: string, wanted: string[]) => {
    bounds = { ...(windowState === 'normal' ? NORMAL : SCREEN), windowState };
    page.emit('resized', null);
    await vi.waitFor(() => expect(heard.splice(0)).toEqual(wanted));
  };
  await become('maximized', ['maximise']);
  await become('fullscreen', ['enter-fullscreen']);
  await become('maximized', ['leave-fullscreen']);
  await become('fullscreen', ['enter-fullscreen']);
  await become('normal', ['leave-fullscreen', 'unmaximise']);
});
