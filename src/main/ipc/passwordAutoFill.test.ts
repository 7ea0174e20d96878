import { beforeEach, expect, test } from 'vitest';
import type { PasswordPicker } from '../platform/types.ts';
import { configureTrustedRenderer, setTrustedRendererWindow } from '../security/trustedRenderer.ts';
import { FakePlatform, FakeWindow } from '../testing/fakePlatform.ts';
import { registerPasswordAutoFill } from './passwordAutoFill.ts';

let platform: FakePlatform;
let window: FakeWindow;
let answer: (picked: Awaited<ReturnType<PasswordPicker['request']>>) => void;
let cancellations: number;

beforeEach(() => {
  platform = new FakePlatform();
  window = new FakeWindow();
  cancellations = 0;
  configureTrustedRenderer({ isPackaged: true });
  setTrustedRendererWindow(window);
  platform.passwordPicker = {
    isAvailable: () => true,
    request: () => new Promise((resolve) => (answer = resolve)),
    cancel: () => void (cancellations += 1),
  };
  registerPasswordAutoFill(platform);
});

const request = () => platform.bridge.invoke(window, 'password-autofill:request');
const login = { status: 'success', username: 'ada@example.com', password: 'secret' };

test.each([
  [login, login],
  [{ ...login, username: 'Ada' }, { status: 'failed' }],
  [{ ...login, password: 'x'.repeat(4097) }, { status: 'failed' }],
  [{ status: 'denied' }, { status: 'failed' }],
  [{ status: 'cancelled' }, { status: 'cancelled' }],
])('turns the answer %j into %j', async (picked, result) => {
  const reply = request();
  answer(picked);
  expect(await reply).toEqual(result);
});

test('shows one picker at a time', async () => {
  const first = request();
  expect(await request()).toEqual({ status: 'busy' });
  answer(login);
  await first;
  const next = request();
  answer(login);
  expect(await next).toEqual(login);
});

test('drops a password that comes after the page has moved on', async () => {
  const reply = request();
  window.page.emit('navigating', { page: window.page, frame: window.page.mainFrame, isMainFrame: true, url: 'lumeto://app/' });
  expect(cancellations).toBe(1);
  answer(login);
  expect(await reply).toEqual({ status: 'cancelled' });
  platform.emit('before-quit');
  expect(cancellations).toBe(1);
});

test('is unavailable without a picker or behind another window', async () => {
  window.focused = false;
  expect(await request()).toEqual({ status: 'unavailable' });
  platform.passwordPicker = null;
  expect(await platform.bridge.invoke(window, 'password-autofill:state')).toEqual({ available: false });
});
