import { expect, test, vi } from 'vitest';
import { ProtocolUrls } from './protocolUrls.ts';

const open = (launchArguments: string[] = []) => {
  const application = { focusExistingWindow: vi.fn(() => true), openReview: vi.fn() };
  return { application, urls: new ProtocolUrls(application, launchArguments) };
};

test('brings the window forward once it is there, for a callback that started the application', () => {
  const { application, urls } = open(['node', 'lumeto://callback/']);
  urls.finishPendingCallback();
  urls.finishPendingCallback();
  expect(application.focusExistingWindow).toHaveBeenCalledTimes(1);
});

test('keeps a callback that finds no window yet', () => {
  const { application, urls } = open();
  application.focusExistingWindow.mockReturnValueOnce(false);
  expect(urls.handleUrl('lumeto://callback')).toBe(true);
  urls.finishPendingCallback();
  expect(application.focusExistingWindow).toHaveBeenCalledTimes(2);
});

test('hands out a review once', () => {
  const { application, urls } = open(['lumeto://settings/review']);
  expect([urls.takePendingReview(), urls.takePendingReview()]).toEqual([true, false]);
  urls.handleSecondLaunch(['lumeto://settings/review/']);
  expect(application.openReview).toHaveBeenCalledTimes(1);
  expect(urls.takePendingReview()).toBe(true);
});

test('handles only the callback of a launch that brings both, and focuses for one that brings neither', () => {
  const { application, urls } = open();
  urls.handleSecondLaunch(['lumeto://settings/review', 'lumeto://callback']);
  expect(urls.takePendingReview()).toBe(false);
  urls.handleSecondLaunch(['--flag']);
  expect(application.focusExistingWindow).toHaveBeenCalledTimes(2);
});

test.each(['lumeto://callback?code=1', 'LUMETO://CALLBACK', 'lumeto://callback//', 'lumeto://callback\n', 'x lumeto://settings/review'])(
  'ignores %j',
  (url) => {
    const { application, urls } = open([url]);
    expect(urls.handleUrl(url)).toBe(false);
    expect(urls.takePendingReview()).toBe(false);
    expect(application.focusExistingWindow).not.toHaveBeenCalled();
  },
);
