import { afterAll, expect, test, vi } from 'vitest';
import { EventBus } from '#core/eventBus';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import { offerOnDemand } from './onDemand';

afterAll(removeHost);

test('release notes asked for before their code is there still open', async () => {
  answerRequests(() => ({ body: { success: false } }));
  offerOnDemand();
  expect(document.querySelector('changelog-container')).toBeNull();
  EventBus.emit('Changelog:Open');
  await vi.waitFor(() => expect(document.activeElement?.id).toBe('closeChangelog'), { timeout: 10_000 });
});
