import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { ContextMenuOpenPayload } from '#bridge/records';
import { documentationStore } from '#containers/docs/documentationStore';
import { loadContainer } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import '../../../ui/styles/main.css';
import { ContextMenu } from './context-menu';

const action = vi.fn(async () => true);
const spellingAction = vi.fn(async () => true);
let notify: (payload: ContextMenuOpenPayload) => void;

document.documentElement.dataset.theme = 'dark';
window.contextMenu = { action, spellingAction, onOpen: (handler) => ((notify = handler), () => {}) };
await loadContainer({ container: ContextMenu });
const menu = document.getElementById('customContextMenu')!;
const page = document.createElement('main');
document.body.prepend(page);

beforeEach(() => {
  page.innerHTML = '<input id="name" value="Ada Lovelace"><input id="fixed" value="1815" readonly><p>Some text</p>';
});

afterEach(async () => {
  await userEvent.keyboard('{Escape}');
  documentationStore.nodes.clear();
  vi.clearAllMocks();
});

const element = (selector: string) => page.querySelector<HTMLInputElement>(selector)!;

/** As the host does when its user asks for a menu in the middle of an element. */
function openOn(target: HTMLElement, known: Partial<ContextMenuOpenPayload> = {}): void {
  const { x, y, width, height } = target.getBoundingClientRect();
  notify({ x: x + width / 2, y: y + height / 2, isEditable: false, spelling: null, ...known });
}

const offered = () => {
  const items = Array.from(menu.querySelectorAll<HTMLElement>('button:enabled')).filter((item) => item.checkVisibility());
  return items.map((item) => item.firstElementChild!.textContent).join(', ');
};

test('offers what can be done with the element and the selection', () => {
  openOn(element('p'));
  expect(offered()).toBe('Select All, Reload App, About Lumeto');
  openOn(element('#fixed'));
  expect(offered()).toBe('Select All, Reload App, About Lumeto');
  openOn(element('#name'));
  expect(offered()).toBe('Undo, Redo, Paste, Select All, Reload App, About Lumeto');
  element('#name').select();
  openOn(element('#name'));
  expect(offered()).toBe('Undo, Redo, Cut, Copy, Paste, Select All, Reload App, About Lumeto');
  element('#name').type = 'password';
  openOn(element('#name'));
  expect(offered(), 'a password stays in its field').toBe('Undo, Redo, Paste, Select All, Reload App, About Lumeto');
});

test('a click leaves focus, selection and every listener outside of the menu alone', async () => {
  const heard = vi.fn();
  for (const type of ['click', 'focusout', 'keydown', 'pointerdown']) document.addEventListener(type, heard, { capture: true });
  element('#name').focus();
  element('#name').setSelectionRange(0, 3);
  heard.mockClear();
  openOn(element('#name'));
  await userEvent.click(menu.querySelector('[data-context-menu-action="copy"]')!);
  expect(action.mock.calls).toEqual([['copy']]);
  expect([document.activeElement?.id, element('#name').selectionStart, element('#name').selectionEnd]).toEqual(['name', 0, 3]);
  expect([menu.ariaHidden, heard.mock.calls]).toEqual(['true', []]);
});

test('opens About, which no menu bar offers', async () => {
  const asked = vi.fn();
  const unsubscribe = EventBus.subscribe('About:Open', asked);
  openOn(element('p'));
  await userEvent.click(menu.querySelector('[data-context-menu-action="about"]')!);
  unsubscribe();
  expect([asked.mock.calls.length, action.mock.calls]).toEqual([1, []]);
});

test('is worked by keys, which the page beneath doesn’t hear', async () => {
  element('#name').focus();
  openOn(element('#name'));
  await userEvent.keyboard('x{ArrowUp}{ArrowUp}{ArrowDown}{ArrowDown}{ArrowDown}{Enter}');
  expect(action.mock.calls).toEqual([['redo']]);
  expect(element('#name').value).toBe('Ada Lovelace');
  openOn(element('#name'));
  await userEvent.keyboard('{Escape}');
  expect(menu.checkVisibility({ visibilityProperty: true })).toBe(false);
});

test('corrects a misspelled word, or keeps it as one of the user’s own', async () => {
  const spelling = { misspelledWord: 'budgit', suggestions: ['budget', 'budges'] };
  openOn(element('#name'), { isEditable: true, spelling });
  expect(offered()).toMatch(/^budget, budges, Add "budgit" to Dictionary, Undo/);
  await userEvent.click(menu.querySelector('[data-context-menu-spelling-index="1"]')!);
  openOn(element('#name'), { isEditable: true, spelling: { ...spelling, suggestions: [] } });
  expect(menu.querySelector('button:disabled')!.textContent).toContain('No Spelling Suggestions');
  await userEvent.click(document.getElementById('customContextMenuAddToDictionary')!);
  expect(spellingAction.mock.calls).toEqual([[{ action: 'replace', suggestion: 'budges' }], [{ action: 'addToDictionary' }]]);
});

test.each([
  ['<p data-docs="loans">x</p>', 'Open Loans Docs'],
  ['<div docs-bank-review><p data-docs="unheardOf">x</p></div>', 'Open Bank Review Docs'],
  ['<div data-docs="loans"><template shadowrootmode="open"><p>x</p></template></div>', 'Open Loans Docs'],
  ['<div data-docs="unheardOf"><p>x</p></div>', null],
])('the guide of %s is offered as "%s"', (markup, label) => {
  const guide = (id: string, header: string) => ({ id, header, title: header, parent: null, lineage: [], platforms: [] });
  documentationStore.nodes.set('loans', guide('loans', 'Loans Documentation')).set('bankReview', guide('bankReview', 'Bank Review'));
  page.setHTMLUnsafe(markup);
  const offeredGuide = () => {
    openOn(page.firstElementChild as HTMLElement);
    const items = offered().split(', ');
    return items.find((item) => item.startsWith('Open')) ?? null;
  };
  expect(offeredGuide()).toBe(label);
  document.body.classList.add('inProductTour');
  expect([offeredGuide(), offered()], 'under a tour').toEqual([null, 'Select All, Reload App']);
  document.body.classList.remove('inProductTour');
});

test('stays inside the window, and has no menu of its own', () => {
  notify({ x: innerWidth - 1, y: innerHeight - 1, isEditable: true, spelling: null });
  const { right, bottom } = menu.getBoundingClientRect();
  expect([right, bottom]).toEqual([innerWidth - 8, innerHeight - 8]);
  openOn(menu);
  expect(menu.ariaHidden).toBe('true');
});
