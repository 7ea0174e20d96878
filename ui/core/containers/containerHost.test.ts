/*
 * Drives loadContainers with small containers and compares two logs: events, which the containers
 * write from their constructors and hooks, and statuses, which the event bus delivers. Both logs
 * are shared by the tests and emptied before each one. The elements stay in the document, so a
 * later run can meet a container that is loaded already. Slugs, error codes and the start of a
 * polling task are checked separately at the end.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { EventBus } from '../eventBus';
import { Container, PollingTask } from './container';
import { buildContainerErrorCode, containerSlug, loadContainers, type LoaderStatus } from './containerHost';

const folder = '/ui/core/testing/containers';
const events: string[] = [];
const statuses: LoaderStatus[] = [];
EventBus.subscribe('Loader:Status', (status) => statuses.push(status));

class TestPanel extends Container {
  static override readonly containerId = 'TestPanel';

  constructor(host: HTMLElement) {
    super(host);
    const copy = host.querySelector('.testPanelCopy');
    // The font size shows that the stylesheet already applies when the constructor runs, and the
    // visibility that the host is still hidden then.
    events.push(`panel built, styled ${copy && getComputedStyle(copy).fontSize}, ${getComputedStyle(host).visibility}`);
  }

  override async onInit() {
    // The wait exposes a host that doesn't await onInit: 'panel ready' would then come before
    // 'panel started'.
    await new Promise((done) => setTimeout(done, 20));
    events.push('panel started');
  }

  override afterInit() {
    events.push('panel ready');
  }
}

class TestDetail extends Container {
  static override readonly containerId = 'TestDetail';

  constructor(host: HTMLElement) {
    super(host);
    events.push('detail built');
  }
}

class TestList extends Container {
  static override readonly containerId = 'TestList';
}

class TestBroken extends Container {
  static override readonly containerId = 'TestBroken';

  override onInit() {
    throw new Error('no accounts');
  }
}

/** Owns a page only. */
class TestUnstyled {
  static readonly containerId = 'TestUnstyled';
}

beforeEach(() => {
  // Emptied in place, because the classes and the subscription above write to these very arrays.
  events.length = 0;
  statuses.length = 0;
  // Restoring comes first; the other way round it would remove the new console spy as well. It
  // also takes back the fetch mock of the previous case.
  vi.restoreAllMocks();
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

test('a group loads in place, parents before the children that the host adds, and only once', async () => {
  // The inline value is there to be put back: loading hides the element, and afterwards it must
  // read 'inherit' again.
  document.body.insertAdjacentHTML('afterbegin', '<test-panel-container style="visibility: inherit"></test-panel-container>');
  const entries = [{ container: TestPanel, children: [{ container: TestList }, { container: TestDetail }] }];

  expect(await loadContainers(entries, folder)).toBe(true);

  expect(events).toEqual(['panel built, styled 19px, hidden', 'panel started', 'panel ready', 'detail built']);
  const host = document.querySelector<HTMLElement>('test-panel-container')!;
  expect(host.style.visibility).toBe('inherit');
  expect(host.querySelectorAll('test-list-container')).toHaveLength(1);
  expect(host.lastElementChild?.textContent?.trim()).toBe('Detail');

  // A second run reports the same statuses but builds nothing, so the events stay at four. The
  // children have no status of their own in either run.
  expect(await loadContainers(entries, folder)).toBe(true);
  expect(events).toHaveLength(4);
  expect(statuses).toEqual([
    'Start',
    { name: 'TestPanel', progress: 0 },
    { name: 'Done', progress: 100 },
    'Start',
    { name: 'TestPanel', progress: 0 },
    { name: 'Done', progress: 100 },
  ]);
});

test('the first failure ends the run, leaves its element hidden and says which container failed', async () => {
  const entries = [{ container: TestPanel }, { container: TestBroken }, { container: TestList }];
  const loaded = await loadContainers(entries, folder);

  expect(loaded).toBe(false);
  // One of three entries was through when TestBroken threw, hence a progress of 100 / 3.
  expect(statuses.at(-1)).toMatchObject({
    name: 'Error',
    state: 'Error',
    container: 'TestBroken',
    progress: 100 / 3,
    code: 'LMT-TEST-BROKEN-INIT',
    detail: 'Failed to initialise TestBroken: no accounts',
  });
  expect(document.querySelector<HTMLElement>('test-broken-container')!.style.visibility).toBe('hidden');
});

// The style is loaded by a link element, which the fetch mock doesn't reach, so that case needs a
// base where loading fails. For the child, the code carries the parent's name and the detail the
// child's own.
test.each([
  ['a missing page', { container: TestList, name: 'TestAbsent' }, folder, 'LMT-TEST-ABSENT-HTML', 'HTML for TestAbsent: 404'],
  ['a missing style', { container: TestUnstyled }, 'http://127.0.0.1:1', 'LMT-TEST-UNSTYLED-CSS', 'CSS for TestUnstyled'],
  [
    'a child without a page',
    { container: TestList, name: 'TestParent', children: [{ container: TestList, name: 'TestAbsentChild' }] },
    folder,
    'LMT-TEST-PARENT-HTML',
    'HTML for TestAbsentChild: 404',
  ],
])('%s is reported under the name of the top container', async (_what, entry, base, code, detail) => {
  vi.spyOn(window, 'fetch').mockImplementation(async (address) =>
    String(address).includes('absent') ? new Response('', { status: 404 }) : new Response('<p>Page</p>'),
  );
  expect(await loadContainers([entry], base)).toBe(false);
  expect(statuses.at(-1)).toMatchObject({ code, detail: `Failed to load ${detail}` });
});

test('names become slugs and codes', () => {
  // Slug and code split differently: a run of capitals is parted from the next word in
  // 'html-view', but not in 'HTMLVIEW'. A name without letters or digits gets a fallback.
  const names = ['NotificationHistory', 'OnBoarding', 'HTMLView', 'Docs2Go', ' __ ', '', 'a  b'];
  expect(names.map(containerSlug)).toEqual([
    'notification-history',
    'on-boarding',
    'html-view',
    'docs2-go',
    'container',
    'container',
    'a-b',
  ]);
  expect(names.map((name) => buildContainerErrorCode(name, 'offline'))).toEqual([
    'LMT-NOTIFICATION-HISTORY-LOAD',
    'LMT-ON-BOARDING-LOAD',
    'LMT-HTMLVIEW-LOAD',
    'LMT-DOCS2GO-LOAD',
    'LMT-UNKNOWN-LOAD',
    'LMT-UNKNOWN-LOAD',
    'LMT-A-B-LOAD',
  ]);
});

test('a polling task starts its timers after the first poll only', async () => {
  const steps: string[] = [];
  class Task extends PollingTask {
    override async onPoll() {
      // Finishes the poll a moment later, so that 'scheduled' would come first if onInit didn't
      // await it.
      await Promise.resolve();
      steps.push('polled');
    }
    override scheduleNext() {
      steps.push('scheduled');
    }
  }
  await new Task('Task').onInit();
  expect(steps).toEqual(['polled', 'scheduled']);
  // The base onPoll throws synchronously, but onInit is async and turns that into a rejection.
  await expect(new PollingTask('Idle').onInit()).rejects.toThrow('Idle: onPoll() not implemented');
});
