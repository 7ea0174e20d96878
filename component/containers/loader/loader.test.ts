import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { buildLoaderErrorStatus, loadContainers } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import '../../../ui/styles/main.css';
import { Loader } from './loader';
import { LoadingLogoAnimation } from './loadingLogoAnimation';
import type { LoaderRevealTiming } from './revealTiming';

const cover = () => document.getElementById('fadeOutWhite');
const isCovered = () => cover() !== null && getComputedStyle(cover()!).visibility === 'visible';
const reveals: Partial<LoaderRevealTiming>[] = [];

EventBus.subscribe('Loader:RevealStart', (timing) => reveals.push(timing));
Loader.initStatusSubscription();

beforeEach(async () => {
  document.documentElement.dataset.theme = 'dark';
  reveals.length = 0;
  await loadContainers(Loader.registry);
});

afterEach(() => {
  document.querySelector(Loader.selector)?.remove();
  vi.restoreAllMocks();
});

test('draws the logo once, then uncovers the workspace and is gone', async () => {
  expect(isCovered()).toBe(false);
  await Loader.toggle(true);
  expect(isCovered()).toBe(true);
  expect(EventBus.get('Loader:Active')).toBe(true);

  await vi.waitFor(() => expect(LoadingLogoAnimation.animated).toBe(true));
  const begun = LoadingLogoAnimation.startedAt!;
  const revealed = Loader.revealWorkspace();
  await vi.waitFor(() => expect(reveals).toHaveLength(1));
  expect(performance.now() - begun).toBeGreaterThan(2500 + LoadingLogoAnimation.pathHideDuration);
  expect(reveals[0]).toMatchObject({ delay: 0, duration: 280 });
  await revealed;
  await vi.waitFor(() => expect(EventBus.get('Loader:Active')).toBe(false));
  expect(document.querySelector(Loader.selector)).toBeNull();

  await Loader.toggle(true);
  await vi.waitFor(() => expect(LoadingLogoAnimation.startedAt).not.toBeNull());
  expect(LoadingLogoAnimation.animated).toBe(false);
});

test('stays when it is asked to show again during its removal', async () => {
  await Loader.toggle(true);
  void Loader.toggle(false);
  await vi.waitFor(() => expect(reveals).toHaveLength(1));
  await Loader.toggle(true);
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(isCovered()).toBe(true);
  expect(EventBus.get('Loader:Active')).toBe(true);
});

test('shows the maintenance screen until it is asked to show again', async () => {
  EventBus.emit('Loader:Status', buildLoaderErrorStatus('FinancialOverview', 40, new Error('Failed to load CSS for it')));
  await vi.waitFor(() => expect(isCovered()).toBe(true));
  expect(document.getElementById('loadingErrorCode')?.textContent).toBe('Error code: LMT-FINANCIAL-OVERVIEW-CSS');

  await Loader.toggle(false);
  expect(isCovered()).toBe(true);
  await Loader.toggle(true);
  expect(getComputedStyle(document.getElementById('loadingErrorPopup')!).display).toBe('none');
});

test('follows what the containers report, without showing itself for it', async () => {
  const width = () => document.getElementById('loadingProgress')?.style.width;
  EventBus.emit('Loader:Status', { name: 'Auth', progress: 25 });
  expect(width()).toBe('25%');
  expect(isCovered()).toBe(false);
});
