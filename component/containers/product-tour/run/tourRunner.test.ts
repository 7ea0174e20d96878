import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Loader } from '#containers/loader/loader';
import { EventBus } from '#core/eventBus';
import { nextFrame } from '#core/motion/motion';
import { sendChange } from '#core/state/fresh';
import { UserState } from '#core/state/userState';
import '../../../../ui/styles/main.css';
import '../product-tour.css';
import page from '../product-tour.html?raw';
import { getSteps } from '../tourCatalogue';
import { TourView } from '../view/tourView';
import { TourRunner } from './tourRunner';

let runner: TourRunner;
let log: string[];
/** What a step's routine or the server does; each test may spoil it. */
let runStep: (action: string) => Promise<void>;
let load: () => Promise<void>;
let save: () => Promise<{ success: boolean }>;
const told: string[] = [];

const element = <E extends HTMLElement>(name: string) => document.getElementById(`productTour${name}`) as E;
const state = () => element('Container').dataset.tourState;
const title = () => element('Title').textContent;
const press = (key: string, target: Element = document.body, { repeat = false } = {}) =>
  target.dispatchEvent(new KeyboardEvent('keydown', { key, repeat, bubbles: true, cancelable: true }));
const settled = () => vi.waitFor(() => expect(element('Next').ariaDisabled).toBe('false'));

async function start(scope?: string, source = 'help'): Promise<void> {
  await runner.startTour({ scope, source });
  expect(state()).toBe('visible');
}

beforeEach(() => {
  document.body.innerHTML = `<input id="below"><div id="area" style="position: fixed; left: 40px; top: 300px; width: 60px; height: 20px"></div>${page}`;
  document.documentElement.dataset.theme = 'dark';
  for (const name of ['toggle', 'revealWorkspace'] as const) vi.spyOn(Loader, name).mockResolvedValue();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  log = [];
  told.length = 0;
  runStep = () => Promise.resolve();
  load = () => Promise.resolve();
  save = () => Promise.resolve({ success: true });
  UserState.HAS_SEEN_INTRO = false;
  document.getElementById('below')!.focus();
  runner = new TourRunner({
    view: new TourView(),
    sandbox: {
      load: () => load(),
      enter: () => log.push('enter'),
      leave: () => log.push('leave'),
      syncTourPresentationState: () => {},
    },
    routines: { runStepAction: (action) => runStep(action), closeTransientPanels: () => {} },
    service: { markIntroSeen: () => (log.push('save'), save()) },
  });
});

afterEach(() => {
  runner.destroy();
  vi.restoreAllMocks();
});

EventBus.subscribe('Notification:Show', ({ title: heading, message }) => told.push(`${heading}: ${message}`));

test('a short tour leads through its steps and back to where the user was', async () => {
  await start('budgets');
  const steps = getSteps('budgets');
  expect([title(), element('Progress').textContent, log]).toEqual([steps[0].title, '1 / 4', ['enter']]);
  expect(EventBus.get('ProductTour:Active')).toBe(true);
  expect(document.activeElement).toBe(element('Next'));
  expect([element<HTMLButtonElement>('Back').disabled, element('SkipSection').title]).toEqual([true, 'Skip to Finish']);

  element('Next').click();
  // The second click comes while the step is on its way.
  element('Next').click();
  await settled();
  expect(title()).toBe(steps[1].title);
  press('ArrowLeft');
  await settled();
  press('ArrowLeft');
  expect(title()).toBe(steps[0].title);
  element('SkipSection').click();
  await settled();
  expect([title(), element('Next').textContent!.trim(), element('StartOver').hidden, element('SkipSection').hidden]).toEqual([
    'End of Budget Tour',
    'Jump In',
    false,
    true,
  ]);
  for (const key of ['ArrowRight', 'Enter']) expect(press(key, element('Next'), { repeat: true })).toBe(false);
  expect(state()).toBe('visible');
  element('StartOver').click();
  await settled();
  expect(title()).toBe(steps[0].title);

  element('End').click();
  await vi.waitFor(() => expect(state()).toBe('hidden'));
  expect([log, EventBus.get('ProductTour:Active'), document.activeElement?.id]).toEqual([['enter', 'leave'], false, 'below']);
});

test('keys and clicks on the tour reach nothing below it', async () => {
  await start('budgets');
  const heard: string[] = [];
  for (const type of ['keydown', 'click', 'mousedown'])
    document.addEventListener(type, ({ type: name }) => heard.push(name), { once: true });
  press('Escape');
  press('n');
  element('Tooltip').click();
  element('Tooltip').dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  expect([heard, state()]).toEqual([[], 'visible']);

  element('End').focus();
  press('Tab', element('End'));
  expect(document.activeElement).toBe(element('Next'));
});

test('no key presses what lies behind a tour that loads', async () => {
  const below = document.getElementById('below')!;
  const isLeft = () => ['Enter', ' '].map((key) => press(key, below));
  let whileLoading = isLeft();
  load = async () => void (whileLoading = isLeft());
  expect(whileLoading).toEqual([true, true]);
  await start('budgets');
  expect(whileLoading).toEqual([false, false]);
});

test('the browser makes nothing of a tour’s keys but to copy', async () => {
  await start('budgets');
  const isLeftToBrowser = (key: string, held: KeyboardEventInit = {}) =>
    element('Next').dispatchEvent(new KeyboardEvent('keydown', { key, ...held, bubbles: true, cancelable: true }));
  const ctrlKey = true;
  const kept = [isLeftToBrowser('f', { ctrlKey }), isLeftToBrowser('F5'), isLeftToBrowser('ц', { ctrlKey, code: 'KeyW' })];
  expect(kept).toEqual([false, false, false]);
  expect([isLeftToBrowser('c', { ctrlKey }), isLeftToBrowser('с', { ctrlKey, code: 'KeyC' }), isLeftToBrowser('Enter')]).toEqual([
    true,
    true,
    true,
  ]);
  expect(isLeftToBrowser('C', { ctrlKey, shiftKey: true }), 'the developer tools').toBe(false);
});

test('a step that fails leaves the one before in place, and Next tries it again', async () => {
  await start('budgets');
  const [first, second] = getSteps('budgets');
  runStep = async (action) => {
    if (action === second.action) throw new Error('no answer');
  };
  element('Next').click();
  await settled();
  expect([title(), element('Problem').textContent]).toEqual([
    first.title,
    'The next part could not be opened. Try again, or exit the tour.',
  ]);
  runStep = () => Promise.resolve();
  element('Next').click();
  await settled();
  expect([title(), element('Problem').textContent]).toEqual([second.title, '']);
});

test('ends in the middle of a step, and only when that step has let go of the workspace', async () => {
  await start('budgets');
  let finish = () => {};
  runStep = () => new Promise((resolve) => (finish = resolve));
  const cover = vi.spyOn(TourView.prototype, 'cover');
  element('Next').click();
  element('End').click();
  await cover.mock.results[0].value;
  // Before it is given back, the panels of the tour have some frames to close.
  for (let frame = 0; frame < 10; frame++) await nextFrame();
  expect([state(), log]).toEqual(['restoring', ['enter']]);
  finish();
  await vi.waitFor(() => expect(state()).toBe('hidden'));
  expect([log, title()]).toEqual([['enter', 'leave'], getSteps('budgets')[0].title]);
});

test('the welcome’s tour is over only once the server has noted it', async () => {
  await start(undefined, '');
  save = () => Promise.reject(new Error('offline'));
  element('End').click();
  await vi.waitFor(() => expect(element('Description').textContent).toMatch(/^The tour data was removed/));
  expect([state(), log, EventBus.get('ProductTour:Active')]).toEqual(['visible', ['enter', 'save', 'leave'], false]);
  expect([element<HTMLButtonElement>('Back').disabled, element('StartOver').hidden]).toEqual([true, true]);
  press('ArrowLeft');
  element('Next').click();
  await vi.waitFor(() => expect(element('Problem').textContent).not.toBe(''));
  expect(log).toEqual(['enter', 'save', 'leave', 'save']);
  expect([state(), UserState.HAS_SEEN_INTRO]).toEqual(['visible', false]);

  save = () => Promise.resolve({ success: true });
  element('Next').click();
  await vi.waitFor(() => expect(state()).toBe('hidden'));
  expect([UserState.HAS_SEEN_INTRO, log.filter((each) => each === 'leave')]).toEqual([true, ['leave']]);
});

test('nobody is kept from their workspace by a server that notes nothing', async () => {
  await start(undefined, '');
  save = () => Promise.reject(new Error('offline'));
  element('Next').click();
  element('End').click();
  await vi.waitFor(() => expect(state()).toBe('visible'));
  expect(element('Description').textContent).toMatch(/^The tour data was removed/);
  element('End').click();
  await vi.waitFor(() => expect(state()).toBe('hidden'));
  save = () => Promise.resolve({ success: true });
  await start('budgets');
});

test('without its data the tour never touches the workspace', async () => {
  load = () => Promise.reject(new Error('offline'));
  await runner.startTour();
  expect([state(), log, told]).toEqual([
    'hidden',
    [],
    ['Product tour unavailable: The tour could not load. Check your connection and try again.'],
  ]);
  expect(EventBus.get('ProductTour:Active')).not.toBe(true);
  load = () => Promise.resolve();
  await start('budgets');
});

test('waits for a change under way', async () => {
  let answer = () => {};
  const change = sendChange(['cards'], () => new Promise<void>((resolve) => (answer = resolve)));
  const starting = start('budgets');
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(log).toEqual([]);
  answer();
  await change;
  await starting;
  expect(log).toEqual(['enter']);
});

test('whoever doesn’t want to wait any longer has their workspace at once', async () => {
  let answer = () => {};
  load = () => new Promise((resolve) => (answer = resolve));
  const starting = runner.startTour();
  await vi.waitFor(() => expect(Loader.toggle).toHaveBeenCalled());
  await runner.endTour();
  answer();
  await starting;
  expect([state(), log, told, document.activeElement?.id]).toEqual(['hidden', [], [], 'below']);
  load = () => Promise.resolve();
  await start('budgets');
});

test('a tour that is taken away while it loads leaves nothing behind', async () => {
  let answer = () => {};
  load = () => new Promise((resolve) => (answer = resolve));
  const starting = runner.startTour();
  await vi.waitFor(() => expect(Loader.toggle).toHaveBeenCalled());
  runner.destroy();
  answer();
  await starting;
  expect([state(), log.includes('enter'), told]).toEqual(['hidden', false, []]);
});
