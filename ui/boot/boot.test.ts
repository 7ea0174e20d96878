import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { Loader } from '#containers/loader/loader';
import { Container, PollingTask } from '#core/containers/container';
import { EventBus } from '#core/eventBus';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import { QemClient } from '#core/usage/qemClient';
import { normaliseLoginPayload } from '#domain/session';
import '../styles/main.css';
import { bootRenderer } from './boot';
import { ContainerRegistry } from './containerRegistry';
import { publicContainers } from './publicGroups';

const ada = normaliseLoginPayload({ success: true, hasOnboarded: true, userId: 7, username: 'ada', resourceVersions: ['no record'] });
const events: string[] = [];
let finishPublic: (() => void) | undefined;

// They borrow the pages of real containers.
class Slow extends Container {
  override onInit() {
    return new Promise<void>((resolve) => (finishPublic = resolve));
  }
}

class Working extends Container {
  override onInit() {
    events.push('workspace');
  }
}

class Broken extends Container {
  override onInit() {
    throw new Error('no such card');
  }
}

class Poll extends PollingTask {
  constructor() {
    super('Poll');
  }

  override onPoll() {
    events.push('poll');
  }
}

beforeAll(() => {
  document.documentElement.dataset.theme = 'dark';
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(QemClient, 'boot').mockImplementation(() => {
    throw new Error('Usage events are broken, which keeps nobody out');
  });
  answerRequests(() => ({ body: { success: true } }));
  publicContainers.splice(0, publicContainers.length, { container: Slow, name: 'NoConnection' });
  ContainerRegistry.containerGroups.safeGuard = [{ container: Working, name: 'ToolBar' }];
  ContainerRegistry.pollGroups.safeGuard = [{ poll: Poll }];
  EventBus.subscribe('Review:SessionReady', () => events.push('ready'));
});

afterAll(removeHost);

test('holds an early sign-in until everything public has loaded, then leads into the workspace', async () => {
  void bootRenderer();
  await vi.waitFor(() => expect(finishPublic).toBeDefined());
  EventBus.emit('Login:Success', { ...ada, success: false });
  EventBus.emit('Login:Success', ada);
  // The loading screen would say so in the same task.
  await new Promise((resolve) => setTimeout(resolve));
  expect(EventBus.get('Loader:Active')).toBeUndefined();

  finishPublic!();
  await vi.waitFor(() => expect(events).toContain('ready'));
  expect(events).toEqual(['workspace', 'poll', 'ready']);
  expect(JSON.parse(localStorage.getItem('dataResourceVersions')!)).toEqual({});
});

test('a container that fails stops the start and shows its code', async () => {
  events.length = 0;
  ContainerRegistry.containerGroups.safeGuard = [
    { container: Broken, name: 'Auth' },
    { container: Working, name: 'Notification' },
  ];
  await vi.waitFor(() => expect(document.querySelector(Loader.selector)).toBeNull());
  EventBus.emit('Login:Success', ada);
  await vi.waitFor(() => expect(document.getElementById('loadingErrorCode')?.textContent).toBe('Error code: LMT-AUTH-INIT'));
  await Loader.toggle(false);
  expect(events).toEqual([]);
  expect(getComputedStyle(document.getElementById('loadingErrorPopup')!).display).toBe('block');
});
