/*
 * Runs the page's stores and services in separate browser contexts against one real server, to see
 * whether lists that are saved whole survive simultaneous changes. Requests go from the page's
 * network object through an exposed function to Device.ask, which delays them and passes them on
 * as the test user. News comes back over the event stream that hearNews reads and hands to the
 * page. The tests then compare the stores of the devices with what the server holds.
 */
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { chromium, type Browser, type Page } from 'playwright-core';
import { build, type Rolldown } from 'vite';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { LumetoRequestOptions } from '#bridge/records';
import type { DeliveredStreamEvent } from '#bridge/surface';
import { openTestApp, type TestUser } from '#server/testing/testApp';
import { findBrowser } from '../scripts/setup/browser.mjs';

declare global {
  // The first two are functions of the test process that the page can call. The third goes the
  // other way: the page sets it on opening its stream, and the test process calls it.
  interface Window {
    askServer(options: LumetoRequestOptions): Promise<string>;
    openStream(): Promise<void>;
    hear(event: DeliveredStreamEvent): void;
  }
}

/**
 * A request takes at least 300 ms there and back, long enough for changes made meanwhile to
 * overlap with it.
 */
const eachWayMs = 150;
let browser: Browser;
let program: string;

beforeAll(async () => {
  const entry = join(import.meta.dirname, 'programs/device.ts');
  // Kept in memory as one self-contained script, which a script tag can run in a page that has no
  // files to load.
  const options = { write: false, lib: { entry, formats: ['iife' as const], name: 'program' } };
  const [{ output }] = (await build({ configFile: false, logLevel: 'error', build: options })) as Rolldown.RolldownOutput[];
  program = output[0].code;
  browser = await chromium.launch({ executablePath: findBrowser() });
});

afterAll(() => browser.close());

/** The page's own stores and services in a browser of its own, on a slow connection to the real server. */
class Device {
  private connection = new AbortController();
  /** Requests to this path are carried out, but their answers get lost. */
  deafTo = '';

  private constructor(
    readonly page: Page,
    private readonly user: TestUser,
    private readonly address: string,
  ) {}

  /**
   * The order counts: the route answers the visit with an empty page, the exposed functions must
   * exist before the network object calls them, and the network object before the program starts.
   */
  static async start(user: TestUser, address: string): Promise<Device> {
    const page = await (await browser.newContext()).newPage();
    const device = new Device(page, user, address);
    await page.route('**', (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }));
    await page.goto('https://app.lumeto.localhost/');
    await page.exposeFunction('askServer', (options: LumetoRequestOptions) => device.ask(options));
    await page.exposeFunction('openStream', () => device.wake());
    await page.evaluate(() => {
      window.network = {
        // A failure in ask rejects the promise in the page, so a lost answer looks like a broken
        // request and not like a reply with an error status.
        lumetoRequest: async (options: LumetoRequestOptions) => ({ statusCode: 200, headers: {}, body: await window.askServer(options) }),
        openLumetoEventStream(_url: string, hear: Window['hear']) {
          // Set before the stream opens, so that the first event already finds its listener.
          window.hear = hear;
          void window.openStream();
          return { close() {} };
        },
      } as unknown as typeof window.network;
    });
    await page.addScriptTag({ content: program });
    await page.evaluate(() => window.device.start());
    return device;
  }

  private async ask({ url, method, body }: LumetoRequestOptions): Promise<string> {
    const { pathname, search } = new URL(url);
    await pause(eachWayMs);
    const reply = await (method === 'GET' ? this.user.get(pathname + search) : this.user.post(pathname, JSON.parse(body!)));
    await pause(eachWayMs);
    // Thrown only after the server has carried out the request, so the page can't tell whether its
    // change was saved.
    if (pathname === this.deafTo) throw new Error('Network request timed out.');
    return JSON.stringify(reply);
  }

  /** Hears no news until it wakes. */
  sleep(): void {
    this.connection.abort();
  }

  wake(): void {
    // An aborted controller stays aborted, so each connection needs a new one. The stream runs on
    // in the background, and its abort by sleep is the one error that counts as a normal end.
    this.connection = new AbortController();
    this.hearNews(this.connection.signal).catch((error: Error) => {
      if (error.name !== 'AbortError') throw error;
    });
  }

  private async hearNews(signal: AbortSignal): Promise<void> {
    const response = await fetch(`${this.address}/api/events`, { headers: this.user.headers, signal });
    let text = '';
    for await (const part of response.body!.pipeThrough(new TextDecoderStream())) {
      // Events end with a blank line, but parts may break off anywhere. From 'event: a\ndata:
      // 1\n\neve' one event is taken, and 'eve' waits for the next part.
      const events = (text + part).split('\n\n');
      text = events.pop()!;
      for (const event of events) {
        const [, name, data] = /^event: (.*)\ndata: (.*)$/.exec(event)!;
        // Awaited one at a time, so the page hears the events in the order in which they were
        // sent.
        await this.page.evaluate((heard) => window.hear(heard), { event: name, data, lastEventId: '' });
      }
    }
  }
}

const FIRST = { GOALS: { Car: 900 }, DEPOSITS: { Car: 10 }, COLOUR: { Car: '#a1b2c3' } };
const BUDGET = { amount: 50, categories: ['Food'], onPreview: true };

/**
 * Fills the lists before a device can start, so that the devices begin with the same entries and
 * with 10 put aside for the car.
 */
async function openHousehold(): Promise<{ user: TestUser; startDevice: () => Promise<Device> }> {
  const app = openTestApp();
  const user = app.addUser();
  await user.post('/insert/card', { cards: { CREDIT: [], DEBIT: ['Current'] } });
  await user.post('/insert/sinkingFund', { funds: FIRST });
  await user.post('/insert/budget', { budgets: { 2025: { First: BUDGET } } });
  await user.post('/insert/config', { feature_flag: { region: 'Ireland', catIncome: ['Salary'], deskAppearance: 'dark' } });
  const address = await app.server.listen({ port: 0, host: '127.0.0.1' });
  return { user, startDevice: () => Device.start(user, address) };
}

/** As four panels would: each adds an entry to its list, shows it at once and saves the whole. */
function addEverywhere({ page }: Device, name: string): Promise<boolean[]> {
  return page.evaluate(
    async ([added, budget]) => {
      const { service, UserState, FinancialState } = window.device;
      const { CARDS, CATEGORIES, BUDGET: plan } = UserState;
      const { GOALS, DEPOSITS, COLOUR } = FinancialState.SINKING_FUND;
      // The lists change in place before anything is sent, so a second call made during the first
      // one's saving sends the entries of both.
      CARDS.DEBIT.push(added);
      CATEGORIES.INCOME.push(added);
      Object.assign(plan[2025], { [added]: budget });
      GOALS[added] = 100;
      COLOUR[added] = '#ffffff';
      DEPOSITS[added] = 1;
      DEPOSITS.Car += 5;
      const replies = await Promise.all([
        service.insert({ cards: { CREDIT: CARDS.CREDIT, DEBIT: CARDS.DEBIT } }, 'card'),
        service.insert({ feature_flag: { catIncome: CATEGORIES.INCOME } }, 'config'),
        service.insert({ budgets: plan }, 'budget'),
        service.insert({ funds: FinancialState.SINKING_FUND }, 'sinkingFund'),
      ]);
      return replies.map((reply) => reply.success);
    },
    [name, BUDGET] as const,
  );
}

/**
 * Sorted, because the order of entries depends on whose change came first. onServer answers in the
 * same shape, so one expectation fits both.
 */
const inStores = ({ page }: Device) =>
  page.evaluate(() => {
    const { UserState, FinancialState } = window.device;
    const { CARDS, CATEGORIES, BUDGET: plan } = UserState;
    const lists = [CARDS.DEBIT, CATEGORIES.INCOME, Object.keys(plan[2025]), Object.keys(FinancialState.SINKING_FUND.GOALS)];
    return { lists: lists.map((list) => [...list].sort()), car: FinancialState.SINKING_FUND.DEPOSITS.Car };
  });

async function onServer(user: TestUser) {
  const [{ cards }, { config }, { budgets }, { sinkingFunds }] = await Promise.all(
    ['/api/cards', '/api/config', '/api/budgets', '/api/sinking-funds'].map((path) => user.get(path)),
  );
  const lists = [cards.DEBIT, config.catIncome, Object.keys(budgets[2025]), Object.keys(sinkingFunds.GOALS)];
  return { lists: lists.map((list) => [...list].sort()), car: sinkingFunds.DEPOSITS.Car };
}

test('quick changes, two devices at once and an old one that comes back: all of it is there afterwards, everywhere', async () => {
  const { user, startDevice } = await openHousehold();
  const devices = await Promise.all([startDevice(), startDevice(), startDevice()]);
  const [one, two, old] = devices;
  // It has loaded the lists by now and hears of no change from here on, so what it saves later
  // lacks the entries of the other two.
  old.sleep();
  // Nothing is awaited between the calls: six additions with four saves each are under way
  // together.
  const quick = ['A', 'B', 'C'].flatMap((name) => [addEverywhere(one, name), addEverywhere(two, `${name}2`)]);
  expect((await Promise.all(quick)).flat()).not.toContain(false);
  expect(await addEverywhere(old, 'Old')).not.toContain(false);
  old.wake();

  const added = ['A', 'A2', 'B', 'B2', 'C', 'C2', 'Old'];
  // Each of the seven additions puts 5 more aside for the car, which makes 45. A lost one would
  // give less, one counted twice more.
  const all = { lists: ['Current', 'Salary', 'First', 'Car'].map((first) => [first, ...added].sort()), car: 10 + 7 * 5 };
  expect(await onServer(user)).toEqual(all);
  // The server was right at once, but the devices get there only through their news, the old one
  // after waking.
  for (const device of devices) await vi.waitFor(async () => expect(await inStores(device)).toEqual(all));
});

test('money whose saving got no answer counts once, and a renamed fund is saved under its new name', async () => {
  const { user, startDevice } = await openHousehold();
  const device = await startDevice();
  /** As a panel: a change that wasn't saved is taken back. */
  const putAside = (fund: string, ...amounts: number[]) =>
    device.page.evaluate(
      async ([name, all]) => {
        const { service, FinancialState } = window.device;
        const answers = [];
        for (const more of all) {
          // The deposits are changed in place, so going back needs a copy and not a second
          // reference.
          const before = structuredClone(FinancialState.SINKING_FUND);
          FinancialState.SINKING_FUND.DEPOSITS[name] += more;
          const reply = await service.insert({ funds: FinancialState.SINKING_FUND }, 'sinkingFund').catch(() => null);
          if (!reply?.success) FinancialState.SINKING_FUND = before;
          // A refusal shows its code, a success true, and a request that failed 'no answer'.
          answers.push(reply?.code ?? reply?.success ?? 'no answer');
        }
        return answers;
      },
      [fund, amounts] as const,
    );
  const shown = () => device.page.evaluate(() => window.device.FinancialState.SINKING_FUND.DEPOSITS);

  device.deafTo = '/insert/sinkingFund';
  // The second at once: a moment later the funds have been read anew.
  expect(await putAside('Car', 50, 50)).toEqual(['no answer', 'NOT_LOADED']);
  device.deafTo = '';
  // The panel took both changes back to 10, yet the server had saved the first, so reading anew
  // shows 10 + 50. The second was refused and adds nothing.
  await vi.waitFor(async () => expect(await shown()).toEqual({ Car: 60 }));

  const renamed = { originalName: 'Car', name: 'Van', target: 500, colour: '#000000' };
  await device.page.evaluate((edit) => window.device.service.insert(edit, 'sinkingFund/edit'), renamed);
  // Checked without waiting: the store has to know the new name as soon as the edit is answered,
  // since the next deposit is made under it.
  expect(await shown()).toEqual({ Van: 60 });
  expect(await putAside('Van', 5)).toEqual([true]);
  // The 60 moved along with the name and 5 came on top; the save must not bring the old name back.
  expect((await user.get('/api/sinking-funds')).sinkingFunds.DEPOSITS).toEqual({ Van: 65 });
});
