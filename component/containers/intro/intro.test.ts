import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EventBus } from '#core/eventBus';
import { nextFrame } from '#core/motion/motion';
import { answerRequests, removeHost, type ServerAnswer } from '#core/testing/fakeHost';
import { UserState } from '#core/state/userState';
import { Intro } from './intro';
import page from './intro.html?raw';

const requests: string[] = [];
let answer: ServerAnswer;
let intro: Intro;

const element = <E extends HTMLElement>(id: string) => document.getElementById(id) as E;
const state = () => element('introContainer').dataset.introState;
const skip = () => element<HTMLButtonElement>('introSkipButton');

function start(): void {
  document.body.innerHTML = `<button id="below"></button><div id="transactionContent" tabindex="0"></div>${page}`;
  intro = new Intro(document.body);
  intro.onInit();
}

beforeEach(() => {
  requests.length = 0;
  answer = { body: { success: true } };
  answerRequests((path) => {
    requests.push(path);
    return answer;
  });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  UserState.HAS_SEEN_INTRO = false;
  EventBus.set('Loader:Active', false);
});

afterEach(() => {
  intro.onDestroy();
  removeHost();
  vi.restoreAllMocks();
});

test('welcomes a newcomer until they jump in, once', async () => {
  start();
  await vi.waitFor(() => expect(document.activeElement).toBe(skip()));
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true }));
  element('introContainer').click();
  expect(state()).toBe('visible');

  skip().click();
  skip().click();
  await vi.waitFor(() => expect(state()).toBe('hidden'));
  expect(requests).toEqual(['/intro/seen']);
  expect(UserState.HAS_SEEN_INTRO).toBe(true);
  expect([element('introContainer').inert, getComputedStyle(element('introContainer')).display]).toEqual([true, 'none']);
  expect(document.activeElement).toBe(element('transactionContent'));
  await vi.waitFor(() => expect(document.querySelector('[data-confetti-canvas]')).not.toBeNull());

  start();
  expect(state()).toBe('hidden');
});

test('stays when the server could not note it, ready for another try', async () => {
  start();
  answer = { body: { success: false, message: 'Not now' } };
  skip().click();
  expect(skip().disabled).toBe(true);
  await vi.waitFor(() => expect(skip().disabled).toBe(false));
  expect([state(), UserState.HAS_SEEN_INTRO]).toEqual(['visible', false]);
  expect(console.warn).toHaveBeenCalledWith('Unable to save intro completion.', new Error('Not now'));
  answer = { body: { success: true } };
  skip().click();
  await vi.waitFor(() => expect(state()).toBe('hidden'));
});

test('takes no keys before it can be seen', async () => {
  EventBus.set('Loader:Active', true);
  start();
  element('below').focus();
  // A dialog takes the focus with the next frame.
  for (const _frame of [1, 2]) await nextFrame();
  expect(document.activeElement).toBe(element('below'));
  EventBus.set('Loader:Active', false);
  await vi.waitFor(() => expect(document.activeElement).toBe(skip()));
});

test('offers the tour once there is one', async () => {
  start();
  const tour = element<HTMLButtonElement>('introStartTourButton');
  expect(tour.checkVisibility()).toBe(false);
  customElements.define('product-tour-container', class extends HTMLElement {});
  await vi.waitFor(() => expect(tour.checkVisibility()).toBe(true));

  const started = vi.fn();
  const unsubscribe = EventBus.subscribe('ProductTour:Start', started);
  tour.click();
  await vi.waitFor(() => expect(started).toHaveBeenCalledOnce());
  unsubscribe();
  expect([state(), UserState.HAS_SEEN_INTRO, requests]).toEqual(['hidden', false, []]);
});
