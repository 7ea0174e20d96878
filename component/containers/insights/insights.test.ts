import { beforeAll, beforeEach, expect, test } from 'vitest';
import { loadContainers } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import { UserState } from '#core/state/userState';
import '../../../ui/styles/main.css';
import { Insights } from './insights';

const byId = (id: string) => document.getElementById(id)!;
const [budgets, funds, loans] = ['showBudgetsContainer', 'showSinkingFunContainer', 'showLoansContainer'];
const shown = () => [...document.querySelectorAll('.fiscalContainers')].filter((panel) => panel.checkVisibility()).map(({ id }) => id);
const settled = (panel: string) =>
  expect.poll(() => [shown(), document.querySelectorAll('.fiscalContainers[style*="opacity"]').length]).toEqual([[panel], 0]);

let heard: unknown[] = [];

beforeAll(async () => {
  document.documentElement.dataset.theme = 'dark';
  for (const tag of ['budget-container', 'sinking-fund-container']) customElements.define(tag, class extends HTMLElement {});
  for (const topic of ['ToolBar:Context', 'Budgets:Selected', 'SinkingFund:Selected', 'SinkingFund:Deselected'] as const)
    EventBus.subscribe(topic, (payload) => heard.push([topic, payload]));
  localStorage.setItem('insight.fiscal.tab', loans);
  Object.assign(UserState.INTERFACE, { BUDGETS: true, SINKING_FUND: true, LOANS: true });
  expect(await loadContainers([{ container: Insights }])).toBe(true);
});

beforeEach(async () => {
  EventBus.set('ProductTour:Active', false);
  byId(budgets).click();
  await settled('budgetPreviewHost');
  heard = [];
});

test('a tab waits for its panel, and the first one there is takes its place', () => {
  expect([budgets, funds, loans].map((id) => byId(id).checkVisibility())).toEqual([true, true, false]);
  expect(localStorage.getItem('insight.fiscal.tab')).toBe(budgets);
});

test('a switch is remembered and announced, the tab on show only clears the tool bar', async () => {
  byId(budgets).click();
  expect(heard).toEqual([['ToolBar:Context', { mode: 'default' }]]);
  byId(funds).click();
  expect(heard.slice(1)).toEqual([
    ['ToolBar:Context', { mode: 'default' }],
    ['SinkingFund:Selected', { fromPanelIds: ['budgetPreviewHost'], panelId: 'sinkingFundContainer', triggerId: funds }],
  ]);
  await settled('sinkingFundContainer');
  expect([localStorage.getItem('insight.fiscal.tab'), document.querySelector('.activeButtons')?.id]).toEqual([funds, funds]);
  heard = [];
  EventBus.emit('Shortcut:PreviewBudget', { skipDefaultToolbarContext: true });
  expect(heard.map((event) => (event as unknown[])[0])).toEqual(['Budgets:Selected', 'SinkingFund:Deselected']);
});

test('the product tour switches at once and leaves no trace', () => {
  EventBus.set('ProductTour:Active', true);
  byId(funds).click();
  expect(shown()).toEqual(['sinkingFundContainer']);
  expect(localStorage.getItem('insight.fiscal.tab')).toBe(budgets);
});

test('a panel that is switched off gives its place to another', async () => {
  const change = (isOn: boolean) => {
    UserState.INTERFACE.BUDGETS = isOn;
    EventBus.emit('Realtime:ResourcesChanged', { resources: ['config'], source: 'server' });
  };
  change(false);
  await settled('sinkingFundContainer');
  change(true);
  expect(shown()).toEqual(['sinkingFundContainer']);
});
