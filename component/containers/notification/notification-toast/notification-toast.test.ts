import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Modal } from '#containers/shared-ui/modal';
import { EventBus } from '#core/eventBus';
import { type ToastRequest, normalisePayload } from '../notificationRecords';
import { NotificationToast } from './notification-toast';
import page from './notification-toast.html?raw';

let container: NotificationToast;
let removers: (() => void)[];
let heard: [string, unknown][];

const element = (part = '') => document.getElementById(`notificationToast${part}`)!;
const isShown = () => element().classList.contains('is-visible');
const show = (request: Partial<ToastRequest> = {}) =>
  EventBus.emit('Notification:Toast', { ...normalisePayload({ title: 'Saved' }), id: 'n1', ...request });

beforeEach(() => {
  vi.useFakeTimers();
  document.body.innerHTML = page;
  heard = [];
  removers = (['Notification:DismissEntry', 'LinkedBank:RenewAccess'] as const).map((topic) =>
    EventBus.subscribe(topic, (payload) => heard.push([topic, payload])),
  );
  container = new NotificationToast(document.body);
  container.onInit();
});

afterEach(() => {
  container.onDestroy();
  removers.forEach((remove) => remove());
  vi.useRealTimers();
});

test('time does not count while the user looks at it', () => {
  show();
  vi.advanceTimersByTime(3000);
  element().dispatchEvent(new PointerEvent('pointerenter'));
  vi.advanceTimersByTime(20_000);
  element().dispatchEvent(new PointerEvent('pointerleave'));
  vi.advanceTimersByTime(2100);
  expect(isShown()).toBe(true);
  vi.advanceTimersByTime(100);
  expect([isShown(), element().inert]).toEqual([false, true]);
});

test('it waits for a user who has the focus in it and turns to another window', () => {
  show();
  element('Dismiss').focus();
  element('Dismiss').dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
  vi.advanceTimersByTime(20_000);
  expect(isShown()).toBe(true);
  element('Dismiss').blur();
  vi.advanceTimersByTime(5200);
  expect(isShown()).toBe(false);
});

test('no dialog hides what a notice leads to, unless something may be typed there', () => {
  const open = (id: string, content = '') => {
    document.body.insertAdjacentHTML('beforeend', `<div id="${id}">${content}</div>`);
    const dialog = new Modal({ id, fadeMs: 0, onDismiss: () => dialog.close() });
    dialog.open();
    return dialog;
  };
  const [form, report] = [open('form', '<input />'), open('report')];
  show({ actionEvent: 'LinkedBank:RenewAccess' });
  element('Action').click();
  expect([form.isOpen, report.isOpen, heard.at(-1)?.[0]]).toEqual([true, false, 'LinkedBank:RenewAccess']);
  form.close();
});

test('a newer toast has all of its own time, and one without a time stays', () => {
  show();
  vi.advanceTimersByTime(5000);
  show({ tone: 'error', eyebrow: 'Error', title: 'Second' });
  vi.advanceTimersByTime(5000);
  expect([isShown(), element('Title').textContent, element().role, element('Eyebrow').hidden]).toEqual([true, 'Second', 'alert', true]);
  show({ duration: 0 });
  vi.advanceTimersByTime(600_000);
  element('Dismiss').click();
  expect([isShown(), heard]).toEqual([false, [['Notification:DismissEntry', 'n1']]]);
});

test('the loading screen holds toasts back, and only the last one follows', () => {
  EventBus.set('Loader:Active', true);
  show({ title: 'First' });
  show({ title: 'Last' });
  expect(isShown()).toBe(false);
  EventBus.set('Loader:Active', false);
  expect([isShown(), element('Title').textContent]).toEqual([true, 'Last']);
});

test('nobody misses what is said while the lost network covers the page', () => {
  const cover = (status: 'offline' | 'online') => {
    document.body.dataset.network_status = status;
    EventBus.emit(status === 'offline' ? 'Network:Offline' : 'Network:Restored');
  };
  show({ title: 'Before' });
  vi.advanceTimersByTime(5000);
  cover('offline');
  vi.advanceTimersByTime(60_000);
  expect(isShown()).toBe(true);
  show({ title: 'Entry Failed' });
  cover('online');
  vi.advanceTimersByTime(5000);
  expect([isShown(), element('Title').textContent]).toEqual([true, 'Entry Failed']);
  vi.advanceTimersByTime(200);
  expect(isShown()).toBe(false);
});

test('the action leads to what the notification is about, and leaves the focus with whoever is typing', () => {
  show({ actionEvent: 'LinkedBank:RenewAccess', actionLabel: 'Reconnect', sourceKey: 'bank-renewal:c1' });
  expect(element('Action').dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }))).toBe(false);
  element('Action').click();
  expect(heard).toEqual([
    ['Notification:DismissEntry', 'n1'],
    ['LinkedBank:RenewAccess', { connectionId: 'c1', accountId: 'c1', place: 'c1' }],
  ]);
});
