import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Modal } from '#containers/shared-ui/modal';
import { loadContainer } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import '../../../ui/styles/main.css';
import { Docs } from './docs';
import { documentationStore } from './documentationStore';

document.documentElement.dataset.theme = 'dark';
vi.spyOn(documentationStore, 'refresh').mockResolvedValue();
const guide = (id: string, title: string) => ({ id, title, header: title, parent: null, lineage: [], platforms: [], content: [] });
documentationStore.nodes.set('documentationIntro', guide('documentationIntro', 'Introduction')).set('loans', guide('loans', 'Loans'));
document.body.insertAdjacentHTML('afterbegin', '<docs-container></docs-container>');
await loadContainer({ container: Docs });

const page = document.createElement('main');
document.body.prepend(page);
const pressed = vi.fn();
const element = (id: string) => document.getElementById(id)!;
const shown = () => element('docsSideContainer').dataset.state === 'open' && element('mainDocsHeader').textContent;

beforeEach(() => {
  page.innerHTML = '<div data-docs="loans" style="position: relative; z-index: 5; width: 200px"><button id="pay">Pay</button></div>';
  for (const type of ['pointerdown', 'mousedown', 'click']) element('pay').addEventListener(type, pressed);
});
afterEach(async () => {
  await userEvent.keyboard('{Escape}{Escape}');
  pressed.mockClear();
});

test('a click with modifier and D opens the guide of what it hits, which never hears of it', async () => {
  await userEvent.hover(element('pay'));
  await userEvent.keyboard('{Control>}d');
  expect([element('docsContainer').dataset.shown, element('docsHeader').textContent]).toEqual(['true', 'Loans']);
  await userEvent.click(element('pay'));
  await userEvent.keyboard('{/Control}');
  expect([shown(), pressed.mock.calls, element('docsContainer').dataset.shown]).toEqual(['Loans', [], 'false']);
  await userEvent.keyboard('{Escape}');
  await userEvent.click(element('pay'));
  expect([shown(), pressed.mock.calls.length]).toEqual([false, 3]);
});

test('a guide that was asked for from a dialog lies above it, has the keys, and closes first', async () => {
  page.insertAdjacentHTML('beforeend', '<div id="dialog" class="dialog-backdrop" hidden><button id="close">Close</button></div>');
  element('dialog').hidden = false;
  const dialog = new Modal({ id: 'dialog', closeButtonId: 'close', fadeMs: 0, onDismiss: () => dialog.close() });
  dialog.open();
  await expect.poll(() => document.activeElement?.id).toBe('close');
  EventBus.emit('Docs:Open', { docsKey: 'gone' });
  expect([shown(), document.activeElement?.id]).toEqual(['Introduction', 'docsSideContent']);
  expect(Number(element('docsSideContainer').style.zIndex)).toBeGreaterThan(Number(element('dialog').style.zIndex));
  await userEvent.keyboard('{Tab}');
  expect(element('docsSideContainer').contains(document.activeElement)).toBe(true);
  await userEvent.keyboard('{Escape}');
  expect([shown(), dialog.isOpen, document.activeElement?.id]).toEqual([false, true, 'close']);
  await userEvent.keyboard('{Escape}');
  expect(dialog.isOpen).toBe(false);
});

test('where it lies over the ledger, Tab goes round in it', async () => {
  document.body.insertAdjacentHTML('beforeend', '<div class="main" style="margin-top: 900px"></div>');
  const reached = vi.fn();
  element('pay').addEventListener('focus', reached);
  EventBus.emit('Docs:Open', { docsKey: 'loans' });
  await userEvent.keyboard('{Tab}'.repeat(8));
  expect([element('docsSideContainer').contains(document.activeElement), reached.mock.calls]).toEqual([true, []]);
  document.querySelector('.main')!.remove();
});
