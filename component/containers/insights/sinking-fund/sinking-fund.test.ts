import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { HalfTyped } from '#containers/shared-ui/unfinished/halfTyped';
import { startAnew } from '#containers/shared-ui/unfinished/testing/startAnew';
import { loadContainers } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import { FinancialState } from '#core/state/financialState';
import { loadResource } from '#core/state/resources';
import { LumetoService } from '#core/service/lumetoService';
import { forgetRead } from '#core/state/storeVersions';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import { fromPence, toPence } from '#domain/money';
import { mergeFunds, parseFunds } from '#server/planning/fundSets';
import '../../../../ui/styles/main.css';
import { Insights } from '../insights';
import { FundChanges } from './fundChanges';
import { SinkingFund } from './sinking-fund';

type Held = ReturnType<typeof parseFunds>;
type Answer = { success: boolean; message?: string };

const MAIN_ACCOUNT = 500_000;
const start = { Car: [450, 500], 'Car fund': [20, 900] } as const;

/** The server's funds, and how it answers. */
let held: Held = {};
let answer: (path: string) => Answer | Promise<Answer> = () => ({ success: true });
let version = 1;
const sent: string[] = [];
const heard: string[] = [];

const byId = <E extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as E;
const card = (name: string) => [...document.querySelectorAll<HTMLElement>('.goal')].find(({ dataset }) => dataset.fund === name)!;
const within = (name: string, selector: string) => card(name).querySelector<HTMLElement>(selector)!;
const amounts = (name: string) => card(name)?.querySelector('.goalProgressAmounts')?.textContent;
const free = () => FinancialState.SERVER_DISPOSABLE;
const sum = (funds: Held) => Object.values(funds).reduce((total, { deposit }) => total + deposit, 0);

function fundSet() {
  const byName = <Value>(value: (fund: Held[string]) => Value) =>
    Object.fromEntries(Object.entries(held).map(([name, fund]) => [name, value(fund)]));
  return {
    NAMES: Object.keys(held),
    GOALS: byName(({ target }) => fromPence(target)),
    DEPOSITS: byName(({ deposit }) => fromPence(deposit)),
    COLOUR: byName(({ colour }) => colour),
    STATS: { Car: { count: 2, oldest: '01/02/2025' } },
  };
}

async function readAll(): Promise<void> {
  localStorage.clear();
  await loadResource(new LumetoService(), 'sinkingFunds', {});
  FinancialState.SERVER_DISPOSABLE = fromPence(MAIN_ACCOUNT - sum(held));
  EventBus.emit('Financial:SpendingList');
}

beforeAll(async () => {
  HalfTyped.goOn();
  document.documentElement.dataset.theme = 'dark';
  await page.viewport(1440, 900);
  answerRequests(async (path, { body }) => {
    if (path === '/api/sinking-funds') return { body: { success: true, sinkingFunds: fundSet() } };
    if (path === '/api/financial/summary') return { body: { success: true, disposable: fromPence(MAIN_ACCOUNT - sum(held)) } };
    sent.push(path);
    const reply = await answer(path);
    const { funds, before, originalName, name, target, colour } = JSON.parse(String(body));
    if (reply.success && funds) held = mergeFunds(parseFunds(before), parseFunds(funds), held);
    if (reply.success && originalName) {
      const { [originalName as string]: fund, ...others } = held;
      held = { ...others, [name]: { ...fund, target: toPence(target), colour } };
    }
    const resourceVersions = { sinkingFunds: (version += 1) };
    return { body: { ...reply, resourceVersions, ...(originalName && { sinkingFunds: fundSet() }) } };
  });
  EventBus.subscribe('Notification:Show', ({ title = '', message = '' }) => heard.push(`${title}: ${message}`));
  EventBus.subscribe('RecentChanges:Record', ({ title, amount }) => heard.push(`${title} ${amount}`));
  EventBus.subscribe('Realtime:HydrateRequested', ({ source }) => {
    if (source === 'unsaved_list' || source === 'retry') void readAll().catch(() => {});
  });
  UserState.INTERFACE.SINKING_FUND = true;
  expect(await loadContainers([{ container: Insights, children: [{ container: SinkingFund }] }])).toBe(true);
});

beforeEach(async () => {
  answer = () => ({ success: true });
  held = Object.fromEntries(
    Object.entries(start).map(([name, [deposit, target]]) => [name, { deposit: deposit * 100, target: target * 100, colour: '#a1b2c3' }]),
  );
  FinancialState.TRANSACTION.LIST = [];
  await readAll();
  await expect.poll(() => document.querySelectorAll('.goal').length).toBe(2);
  sent.length = 0;
  heard.length = 0;
});

afterAll(removeHost);

async function enter(name: string, field: 'goalInputAmount' | 'takeInputAmount', amount: string): Promise<void> {
  await userEvent.click(within(name, '.toggleGoalDropdown'));
  await userEvent.fill(within(name, `.${field}`), amount);
  await userEvent.dblClick(within(name, field === 'goalInputAmount' ? '.fundGoal' : '.takeGoal'));
}

test('money goes into the fund that was meant, once, and no further than its target', async () => {
  await enter('Car', 'goalInputAmount', '100');
  await expect.poll(() => heard).toEqual(['Funded sinking fund: Car 50']);
  await expect.poll(() => amounts('Car')).toBe('£500.00 of £500.00');
  expect([free(), sent, within('Car', '.goalDropdown').checkVisibility()]).toEqual([4480, ['/insert/sinkingFund'], false]);
  await enter('Car', 'goalInputAmount', '1');
  expect(heard.slice(1)).toEqual([expect.stringContaining('Target Reached')]);
  await userEvent.keyboard('{Escape}');

  await enter('Car fund', 'takeInputAmount', '20,01');
  expect(heard.at(-1)).toBe('Insufficient Fund Balance: You can only take up to £20.00 from this sinking fund.');
  await userEvent.fill(within('Car fund', '.takeInputAmount'), '20');
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => heard.at(-1)).toBe('Took from sinking fund: Car fund 20');
  expect([free(), sent.length, within('Car fund', '.goalDropdown').checkVisibility()]).toEqual([4500, 2, false]);
});

test('a fund is made and deleted, and one that the ledger names stays', async () => {
  await userEvent.click(byId('newSinkFund'));
  await userEvent.fill(byId('newGoalName'), ' car  FUND ');
  await userEvent.fill(byId('newGoalTarget'), '850,20');
  await userEvent.click(byId('addNewGoal'));
  expect([sent, byId('sinkingFundControls').hidden]).toEqual([[], false]);
  await userEvent.fill(byId('newGoalName'), 'constructor');
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => amounts('constructor')).toBe('£0.00 of £850.20');
  expect(byId('sinkingFundControls').hidden).toBe(true);

  await userEvent.click(within('Car fund', '.toggleGoalDropdown'));
  await userEvent.click(within('Car fund', '.deleteGoal'));
  await expect.poll(() => heard).toEqual(['Added sinking fund: constructor 850.2', 'Deleted sinking fund: Car fund 20']);
  expect([free(), Object.keys(held)]).toEqual([4550, ['Car', 'constructor']]);
  const deletion = within('Car', '.deleteGoal') as HTMLButtonElement;
  expect([deletion.disabled, deletion.textContent?.trim()]).toEqual([true, 'Delete (in use)']);
});

test('a new fund stands last, also one that is named by a number', async () => {
  await userEvent.click(byId('newSinkFund'));
  await userEvent.fill(byId('newGoalName'), '2027');
  await userEvent.fill(byId('newGoalTarget'), '100');
  await userEvent.click(byId('addNewGoal'));
  await expect
    .poll(() => [...document.querySelectorAll<HTMLElement>('.goal')].map(({ dataset }) => dataset.fund))
    .toEqual(['Car', 'Car fund', '2027']);
});

test('what was typed for a fund that is refused waits in its form, until the fund is there', async () => {
  const fields = ['newGoalName', 'newGoalTarget'].map((id) => byId<HTMLInputElement>(id));
  byId('newSinkFund').click();
  for (const [index, text] of ['Boat', '850'].entries()) {
    fields[index].value = text;
    fields[index].dispatchEvent(new InputEvent('input', { bubbles: true }));
  }
  answer = () => ({ success: false });
  byId('addNewGoal').click();
  expect(fields.map(({ value }) => value)).toEqual(['', '']);
  await expect.poll(() => fields.map(({ value }) => value)).toEqual(['Boat', '850']);

  // Where the server had made it all the same, nobody is asked for it again.
  held.Boat = { deposit: 0, target: 85_000, colour: '#a1b2c3' };
  await readAll();
  byId('newSinkFund').click();
  expect(fields.map(({ value }) => value)).toEqual(['', '']);
  byId('newSinkFund').click();
});

test('a half-typed fund outlasts a search beside its form, and whatever else is pressed', async () => {
  byId('newSinkFund').click();
  await expect.poll(() => document.activeElement?.id).toBe('newGoalName');
  await userEvent.keyboard('Piano');
  const toolBar = document.body.appendChild(document.createElement('tool-bar-container'));
  toolBar.style.visibility = 'visible';
  const search = toolBar.appendChild(document.createElement('input'));
  search.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, composed: true }));
  search.focus();
  await userEvent.keyboard('{Escape}');
  toolBar.remove();
  expect(byId('sinkingFundControls').hidden).toBe(false);
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, composed: true }));
  expect(byId('sinkingFundControls').hidden).toBe(true);
  byId('newSinkFund').click();
  expect(byId<HTMLInputElement>('newGoalName').value).toBe('Piano');
  byId('newSinkFund').click();
});

test('funds that could not be read are asked for again when somebody says so', async () => {
  forgetRead('sinkingFunds');
  Object.assign(FinancialState.SINKING_FUND, { GOALS: {}, DEPOSITS: {} });
  EventBus.emit('Financial:SpendingList');
  expect(byId('sinkingFundTotalAmount').checkVisibility({ visibilityProperty: true })).toBe(false);
  await userEvent.click(byId('sinkingFundRetry'));
  await expect.poll(() => amounts('Car')).toBe('£450.00 of £500.00');
  expect(byId('sinkingFundRetry').checkVisibility()).toBe(false);
});

test('a refusal gives the money back and says why, and what is typed outlasts news', async () => {
  answer = () => ({ success: false, message: 'Not today.' });
  const stopListening = EventBus.subscribe('Notification:Show', () =>
    heard.push(`${FinancialState.SINKING_FUND.DEPOSITS['Car fund']} left`),
  );
  await enter('Car fund', 'goalInputAmount', '30');
  // At once, not only when the funds are read again.
  await expect.poll(() => heard).toEqual(['Money Not Moved: Not today.', '20 left']);
  stopListening();
  await expect.poll(() => [free(), FinancialState.SINKING_FUND.DEPOSITS['Car fund']]).toEqual([4530, 20]);
  await userEvent.click(within('Car', '.toggleGoalDropdown'));
  await userEvent.fill(within('Car', '.goalInputAmount'), '12');
  held.Car.deposit = 100;
  await readAll();
  await expect.poll(() => amounts('Car')).toBe('£1.00 of £500.00');
  expect(document.activeElement).toBe(within('Car', '.goalInputAmount'));
  await userEvent.keyboard('{Escape}');
});

test('a fund gets another name wherever it is named, or stays as it is with the reason', async () => {
  FinancialState.TRANSACTION.LIST = [
    { ledger: 'Spending', name: 'Tyres', category: 'Car', amount: 5, date: '01/02/2025', sinkingFund: 'Car' },
  ];
  await userEvent.click(within('Car', '.toggleGoalDropdown'));
  await userEvent.click(within('Car', '.editSinkingFund'));
  const save = within('Car', '.saveSinkingFundEdit') as HTMLButtonElement;
  const name = within('Car', '[data-sinking_edit_field=name]');
  const status = () => within('Car', '.sinkingFundEditStatus').textContent;
  expect(save.disabled).toBe(true);
  await userEvent.fill(name, 'CAR  fund');
  await userEvent.click(save);
  expect([status(), sent]).toEqual(['A sinking fund with this name already exists.', []]);

  await userEvent.fill(name, 'Boat');
  const search = document.body.appendChild(document.createElement('input'));
  search.focus();
  await userEvent.keyboard('{Escape}');
  search.remove();
  expect(card('Car').classList.contains('isEditing'), 'Escape was meant for the search').toBe(true);
  answer = () => ({ success: false, message: 'Not today.' });
  await userEvent.click(save);
  await expect.poll(status).toBe('Not today.');
  let finish = () => {};
  answer = () => new Promise((resolve) => (finish = () => resolve({ success: true })));
  await userEvent.dblClick(save);
  await userEvent.keyboard('{Escape}');
  expect(card('Car').classList.contains('isEditing')).toBe(true);
  finish();
  await expect.poll(() => amounts('Boat')).toBe('£450.00 of £500.00');
  expect(document.activeElement).toBe(within('Boat', '.toggleGoalDropdown'));
  expect([sent.length, card('Car'), FinancialState.TRANSACTION.LIST[0].sinkingFund]).toEqual([2, undefined, 'Boat']);
});

test('a new name that the server took, its answer lost, ends the editing', async () => {
  await userEvent.click(within('Car', '.toggleGoalDropdown'));
  await userEvent.click(within('Car', '.editSinkingFund'));
  await userEvent.fill(within('Car', '[data-sinking_edit_field=name]'), 'Boat');
  answer = () => {
    const { Car, ...others } = held;
    held = { ...others, Boat: Car };
    throw new Error('The answer is lost.');
  };
  await userEvent.click(within('Car', '.saveSinkingFundEdit'));
  await expect.poll(() => amounts('Boat')).toBe('£450.00 of £500.00');
  expect([document.querySelector('.isEditing'), heard]).toEqual([null, []]);
});

test('a half-typed fund and an edit are there again after a tour and a new start, as long as their forms stand open', async () => {
  const fields = ['newGoalName', 'newGoalTarget'].map((id) => byId<HTMLInputElement>(id));
  const read = () => fields.map(({ value }) => value);
  byId('newSinkFund').click();
  await userEvent.fill(fields[0], 'Boat');
  await userEvent.fill(fields[1], '850,20');
  await startAnew();
  expect([byId('sinkingFundControls').hidden, read()]).toEqual([false, ['Boat', '850.20']]);
  byId('newSinkFund').click();
  await startAnew();
  expect(byId('sinkingFundControls').hidden).toBe(true);
  byId('newSinkFund').click();
  expect(read()).toEqual(['', '']);
  byId('newSinkFund').click();

  await userEvent.click(within('Car', '.toggleGoalDropdown'));
  await userEvent.click(within('Car', '.editSinkingFund'));
  await userEvent.fill(within('Car', '[data-sinking_edit_field=target]'), '640');
  const own = { ...FinancialState.SINKING_FUND };
  HalfTyped.interrupt();
  FinancialState.SINKING_FUND = { ...own, GOALS: { Travel: 90 }, DEPOSITS: { Travel: 5 } };
  EventBus.emit('Financial:SpendingList');
  await expect.poll(() => card('Car')).toBeUndefined();
  FinancialState.SINKING_FUND = own;
  EventBus.emit('Financial:SpendingList');
  HalfTyped.goOn();
  expect((within('Car', '[data-sinking_edit_field=target]') as HTMLInputElement).value).toBe('640');
  expect(heard).toEqual([]);
  await userEvent.keyboard('{Escape}');
});

test('whatever is refused, lost or overtaken, all money is always in one place', async () => {
  const totals = new Set<number>();
  const total = () => toPence(free()!) + toPence(FinancialState.SINKING_FUND.TOTAL_DEPOSITS);
  const changes = new FundChanges(() => totals.add(total()));
  let step = 0;
  answer = async () => {
    step += 1;
    if (step % 7 === 3) throw new Error('offline');
    return { success: step % 5 !== 2 };
  };
  const moves = Array.from({ length: 60 }, (_, index) => {
    const name = index % 3 === 0 ? 'Car' : 'Car fund';
    return changes.save({
      change: (funds) => ({ ...funds, DEPOSITS: { ...funds.DEPOSITS, [name]: fromPence(toPence(funds.DEPOSITS[name]) + 101 + index) } }),
      record: { title: 'Funded', amount: 1 },
      refused: 'Not moved',
    });
  });
  const isDone = await Promise.all(moves);
  const accepted = isDone.reduce((sumOfAll, done, index) => sumOfAll + (done ? 101 + index : 0), 0);
  expect(new Set(isDone)).toEqual(new Set([true, false]));
  expect(sum(held)).toBe(47_000 + accepted);
  await expect.poll(() => toPence(FinancialState.SINKING_FUND.TOTAL_DEPOSITS)).toBe(sum(held));
  expect([...totals, total()]).toEqual([MAIN_ACCOUNT, MAIN_ACCOUNT]);
});

test('a target that is being typed outlasts one from another device', async () => {
  await userEvent.click(within('Car', '.toggleGoalDropdown'));
  await userEvent.click(within('Car', '.editSinkingFund'));
  await userEvent.fill(within('Car', '[data-sinking_edit_field=target]'), '650');
  held.Car.target = 80_000;
  await readAll();
  expect((within('Car', '[data-sinking_edit_field=target]') as HTMLInputElement).value).toBe('650');
  await userEvent.click(within('Car', '.saveSinkingFundEdit'));
  await expect.poll(() => amounts('Car')).toBe('£450.00 of £650.00');
});

test('a target changed on another device stays when the fund gets another name here', async () => {
  await userEvent.click(within('Car', '.toggleGoalDropdown'));
  await userEvent.click(within('Car', '.editSinkingFund'));
  await userEvent.fill(within('Car', '[data-sinking_edit_field=name]'), 'Van');
  held.Car.target = 80_000;
  await readAll();
  expect((within('Car', '[data-sinking_edit_field=target]') as HTMLInputElement).value).toBe('800');
  await startAnew(() => {
    held.Car.target = 70_000;
    FinancialState.SINKING_FUND.GOALS.Car = 700;
  });
  await userEvent.click(within('Car', '.saveSinkingFundEdit'));
  await expect.poll(() => amounts('Van')).toBe('£450.00 of £700.00');
});
