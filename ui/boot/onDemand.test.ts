/*
 * Drives the on-demand offers through the event bus alone: requests go out while neither container
 * has been loaded, and the document then shows which of them survived the wait.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { EventBus } from '#core/eventBus';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import { offerOnDemand } from './onDemand';

afterAll(removeHost);

test('what is asked for before its code is there still opens, unless it was closed again', async () => {
  answerRequests(() => ({ body: { success: false } }));
  offerOnDemand();
  EventBus.emit('About:Open');
  // Empties the list of missed About requests. Its container still loads, but stays hidden because
  // nothing is handed over to it.
  EventBus.emit('About:Close');
  EventBus.emit('Changelog:Open');
  expect(document.querySelector('changelog-container')).toBeNull();
  await vi.waitFor(() => expect(document.activeElement?.id).toBe('closeChangelog'));
  await vi.waitFor(() => expect(document.getElementById('aboutPlatform')?.textContent).toBe('Desktop'));
  // What was missed is handed over in the same task.
  await new Promise((resolve) => setTimeout(resolve));
  expect(document.getElementById('aboutContainer')?.ariaHidden).toBe('true');
});
