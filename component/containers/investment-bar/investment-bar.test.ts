import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { loadContainers } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import '../../../ui/styles/main.css';
import type { Holding } from './holdingRow';
import { InvestmentBar } from './investment-bar';

const win = {
  min: vi.fn(async () => true),
  max: vi.fn(async () => true),
  close: vi.fn(async () => true),
  startDrag: vi.fn(async () => true),
  moveDrag: vi.fn(),
  endDrag: vi.fn(),
  onMaximisedChange: (handler: (isMaximised: boolean) => void) => {
    tellMaximised = handler;
    return () => {};
  },
};
let tellMaximised = (_isMaximised: boolean) => {};
const list = () => document.getElementById('investmentHoldings')!;
const rows = () =>
  [...list().children].map((row) =>
    [...row.querySelectorAll('.investmentTicker, [data-investment-field]')].map((field) => field.textContent),
  );

const vanguard: Holding = {
  instrument: { id: '1', ticker: 'VWRL', exchange: 'LSE', currency: 'GBP' },
  market: 'UK',
  currentPrice: 2450,
  quantity: 10,
  walletImpact: { unrealizedProfitLoss: -12.5 },
};
const apple: Holding = {
  instrument: { ticker: 'AAPL', exchange: 'NASDAQ', currency: 'USD', type: 'equity' },
  market: 'US',
  currentPrice: 231.4,
  quantity: 2,
  ppl: 1612.55,
  walletImpact: { currency: 'GBP', currentValue: '735.00' },
};

function hold(...holdings: Holding[]): void {
  FinancialState.INVESTMENT.PORTFOLIO = holdings as typeof FinancialState.INVESTMENT.PORTFOLIO;
  EventBus.emit('Portfolio:Change');
}

beforeAll(async () => {
  await page.viewport(900, 600);
  document.documentElement.dataset.theme = 'dark';
  document.body.classList.add('inWorkspace');
  window.win = win as unknown as typeof window.win;
  UserState.INTERFACE.INVESTMENT_HEAD = true;
  FinancialState.INVESTMENT.SUMMARY = { currencyCode: 'GBP', investments: { currentValue: 980 } as never };
  document.body.insertAdjacentHTML('afterbegin', '<investment-bar-container></investment-bar-container>');
  expect(await loadContainers([{ container: InvestmentBar }])).toBe(true);
});
beforeEach(() => void vi.clearAllMocks());
afterAll(() => void delete window.win);

test('tells price, gain, worth, quantity and share of every holding', () => {
  hold(vanguard, apple);
  expect(rows()).toEqual([
    ['VWRL', '£24.50', '-£12.50', '£245.00', '10.000000', '25.00%'],
    ['AAPL', '$231.40', '+£1,612.55', '£735.00', '2.000000', '75.00%'],
  ]);
  hold(
    { ...vanguard, currentPrice: 950 },
    { ...apple, walletImpact: { currency: 'USD', costBasisUnavailable: true } },
    { ...apple, walletImpact: null },
  );
  expect(rows()).toEqual([
    ['VWRL', '£950.00', '-£12.50', '£9,500.00', '10.000000', '969.39%'],
    ['AAPL', '$231.40', 'Unavailable', 'Unavailable', '2.000000', '—'],
    ['AAPL', '$231.40', '+£1,612.55', 'Unavailable', '2.000000', '—'],
  ]);
  hold({ ...vanguard, currentPrice: null }, { ppl: -0.004 });
  expect(rows()).toEqual([
    ['VWRL', 'Unavailable', '-£12.50', 'Unavailable', '10.000000', '—'],
    ['', 'Unavailable', '+£0.00', 'Unavailable', '—', '—'],
  ]);
  hold(vanguard, apple, apple);
  const keys = [...list().children].map((row) => row.getAttribute('data-investment-key'));
  expect(keys).toEqual(['instrument:1:0', 'fallback:AAPL:NASDAQ:USD:equity:0', 'fallback:AAPL:NASDAQ:USD:equity:1']);
});

test('a new price changes its own text alone, and rows keep their elements when they move', () => {
  hold(vanguard, apple);
  const [first, second] = list().children;
  const changes = new MutationObserver(() => {});
  changes.observe(list(), { subtree: true, childList: true, characterData: true, attributes: true });
  hold(vanguard, { ...apple, currentPrice: 232 });
  expect(changes.takeRecords().map(({ target }) => target.textContent)).toEqual(['$232.00']);
  hold(apple, vanguard);
  expect([...list().children]).toEqual([second, first]);
  expect(rows().map(([ticker]) => ticker)).toEqual(['AAPL', 'VWRL']);
});

test('the wheel turns the ticker sideways, and a sideways turn is the browser’s own', () => {
  hold(...Array.from({ length: 9 }, () => vanguard));
  const strip = document.getElementById('investments')!;
  const isTaken = (turn: WheelEventInit) => !strip.dispatchEvent(new WheelEvent('wheel', { cancelable: true, ...turn }));
  expect([isTaken({ deltaY: 60 }), isTaken({ deltaX: 60 }), strip.scrollLeft]).toEqual([true, false, 60]);
});

test.each([
  [[], 'disconnected', 'Add Brokerage Account'],
  [[{}], 'importing', 'Importing Brokerage History (Est 5 Minutes...)'],
  [null, 'unavailable', 'Brokerage Accounts Unavailable'],
  [undefined, 'loading', 'Loading Brokerage Accounts'],
])('without holdings and with %j for brokerages it says %s', (connections, state, words) => {
  hold();
  EventBus.set('SnapTrade:Connections', connections as never);
  expect([list().childElementCount, list().firstElementChild?.getAttribute('data-brokerage-state'), list().textContent]).toEqual([
    1,
    state,
    words,
  ]);
});

test('the buttons command the window and follow its state, and nothing closes it over unsaved work', async () => {
  const stay = EventBus.subscribe('Workspace:LeaveWork', () => false);
  const press = async () => {
    for (const id of ['winMin', 'winMax', 'winClose']) document.getElementById(id)!.click();
    await new Promise((resolve) => setTimeout(resolve));
    return [win.min, win.max, win.close].map((command) => command.mock.calls.length);
  };
  expect(await press()).toEqual([1, 1, 0]);
  const stopLoss = EventBus.subscribe('Workspace:FindLoss', (loss) => (loss.isFound = true));
  let answer: (mayGo: boolean) => void = () => {};
  const ask = EventBus.subscribe('Workspace:LeaveWork', () => new Promise((resolve) => (answer = resolve)));
  document.body.click();
  await new Promise((resolve) => setTimeout(resolve));
  const isHeld = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  expect(isHeld(), 'the system closes it').toBe(true);
  await new Promise((resolve) => setTimeout(resolve));
  expect(isHeld(), 'once more, and so in earnest').toBe(false);
  answer(false);
  await new Promise((resolve) => setTimeout(resolve));
  expect(isHeld()).toBe(true);
  await new Promise((resolve) => setTimeout(resolve));
  answer(false);
  for (const stop of [stay, stopLoss, ask]) stop();
  await new Promise((resolve) => setTimeout(resolve));
  expect(isHeld(), 'nothing to lose').toBe(false);
  expect(await press()).toEqual([2, 2, 1]);
  tellMaximised(true);
  expect(document.getElementById('winMax')!.ariaLabel).toBe('Restore window');
});

const bar = () => document.getElementById('topBar')!;
const point = (type: string, x: number, y: number, target: Element = bar(), buttons = 1) =>
  target.dispatchEvent(
    new PointerEvent(type, { bubbles: true, cancelable: true, isPrimary: true, pointerId: 1, button: 0, buttons, clientX: x, clientY: y }),
  );
const frame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

test('the empty bar drags the window once the pointer has moved, until it is released', async () => {
  vi.spyOn(bar(), 'setPointerCapture').mockImplementation(() => {});
  point('pointerdown', 600, 10);
  point('pointermove', 603, 10);
  expect(win.startDrag).not.toHaveBeenCalled();
  point('pointermove', 605, 10);
  await frame();
  expect([win.startDrag.mock.calls.length, win.moveDrag.mock.calls.length]).toEqual([1, 1]);
  point('pointermove', 620, 12);
  point('pointermove', 630, 12);
  await frame();
  point('pointerup', 630, 12, bar(), 0);
  expect([win.moveDrag.mock.calls.length, win.endDrag.mock.calls.length]).toEqual([2, 1]);
  point('pointermove', 660, 12);
  await frame();
  expect([win.startDrag.mock.calls.length, win.moveDrag.mock.calls.length]).toEqual([1, 2]);
  expect(document.getElementById('investmentWindowDragCursorStyle')).toBeNull();
});

test('a window is let go when its drag ended before the host had answered', async () => {
  let agree = (_answer: boolean) => {};
  win.startDrag.mockImplementationOnce(() => new Promise((resolve) => (agree = resolve)));
  point('pointerdown', 600, 10);
  point('pointermove', 610, 10);
  window.dispatchEvent(new Event('blur'));
  const ended = win.endDrag.mock.calls.length;
  agree(true);
  await frame();
  expect([win.endDrag.mock.calls.length - ended, win.moveDrag.mock.calls.length]).toEqual([1, 0]);
});

test('a window dropped before the host had answered still comes to its new place', async () => {
  let agree = (_answer: boolean) => {};
  win.startDrag.mockImplementationOnce(() => new Promise((resolve) => (agree = resolve)));
  const told = [win.moveDrag, win.endDrag].map((word) => word.mock.calls.length);
  point('pointerdown', 600, 10);
  point('pointermove', 700, 10);
  point('pointerup', 700, 10, bar(), 0);
  expect([win.moveDrag, win.endDrag].map((word, index) => word.mock.calls.length - told[index])).toEqual([1, 1]);
  agree(true);
  await frame();
});

test('figures can be selected, and buttons pressed, without moving the window', async () => {
  hold(vanguard, apple);
  const ticker = list().querySelector('.investmentTicker')!;
  const { left, right, top, height } = ticker.getBoundingClientRect();
  const drag = async (x: number, target: Element) => {
    win.startDrag.mockClear();
    point('pointerdown', x, top + height / 2, target);
    point('pointermove', x + 20, top, target);
    await frame();
    point('pointerup', x + 20, top, target, 0);
    return win.startDrag.mock.calls.length;
  };
  expect(await drag((left + right) / 2, ticker)).toBe(0);
  expect(await drag(880, document.getElementById('winClose')!)).toBe(0);
  expect(await drag(right + 4, ticker.parentElement!)).toBe(1);
});
