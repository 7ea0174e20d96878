import { expect, test, vi } from 'vitest';
import { EventBus } from '#core/eventBus';
import { AuthAlert } from './authAlert';

test('a message that came under the cover of a lost connection can be read once that has gone', () => {
  vi.useFakeTimers();
  document.body.innerHTML = '<p id="signupErrorAlert"></p>';
  const isOpen = () => document.getElementById('signupErrorAlert')!.dataset.state === 'open';
  const alert = new AuthAlert();
  document.body.dataset.network_status = 'offline';
  alert.showAuthIssue('Unable to create your account right now.');
  vi.advanceTimersByTime(60_000);
  document.body.dataset.network_status = 'online';
  EventBus.emit('Network:Restored');
  vi.advanceTimersByTime(4900);
  expect(isOpen()).toBe(true);
  vi.advanceTimersByTime(200);
  expect(isOpen()).toBe(false);
  delete document.body.dataset.network_status;
  vi.useRealTimers();
});
