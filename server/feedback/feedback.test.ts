import { expect, test, vi } from 'vitest';
import { openTestApp } from '#server/testing/testApp';
import { settings } from '#settings';

const REVIEW = { title: ' Calm ', body: 'Exact to the penny.', rating: 4, consentToPublish: true };

test('a user has one review, and is asked for it once they know the application, unless they said no', async () => {
  let now = new Date(2026, 4, 1, 20);
  const app = openTestApp({ now: () => now });
  const [ada, bob] = [app.addUser('ada'), app.addUser('bob')];
  app.context.store.prepare('UPDATE users SET has_onboarded = 1').run();
  const shouldPrompt = async (user = ada) => (await user.get('/api/reviews/mine')).shouldPrompt;
  const promptedOn: number[] = [];
  for (let date = 2; date <= 17; date++) {
    now = new Date(2026, 4, date, 19);
    if (await shouldPrompt()) promptedOn.push(date);
  }
  expect(promptedOn, 'once a week is enough, and each time it is another weekday').toEqual([9, 17]);
  await bob.post('/insert/config', { feature_flag: { notifications: { reviewPromptDismissed: true } } });
  expect(await shouldPrompt(bob)).toBe(false);

  for (const change of [{ rating: 6 }, { title: ' ' }, { body: 'x'.repeat(4001) }, { consentToPublish: false }])
    expect(await ada.post('/api/reviews/mine', { ...REVIEW, ...change })).toMatchObject({ success: false });
  await ada.post('/api/reviews/mine', REVIEW);
  expect(await ada.post('/api/reviews/mine', { ...REVIEW, rating: 5 })).toMatchObject({ success: true, review: { status: 'pending' } });
  expect(await ada.get('/api/reviews/mine')).toMatchObject({ review: { title: 'Calm', rating: 5 }, shouldPrompt: false });
  expect((await bob.get('/api/reviews/mine')).review).toBeNull();
  expect(app.mails.map(({ subject, text }) => [subject, text])).toEqual([
    ['Review: Calm', '4 of 5 stars\n\nExact to the penny.'],
    ['Review: Calm', '5 of 5 stars\n\nExact to the penny.'],
  ]);
});

test('a bug report needs a title and a message, and keeps within bounds', async () => {
  const app = openTestApp();
  const ada = app.addUser();
  const report = { title: 'Totals', body: 'They jump.', diagnostics: { capturedAt: 'now' } };
  for (const change of [{ title: '' }, { body: '  ' }, { title: 'x'.repeat(121) }, { diagnostics: { tail: 'x'.repeat(600_000) } }])
    expect(await ada.post('/insert/bug-report', { ...report, ...change })).toMatchObject({ success: false });
  for (const time of ['first', 'second, as the answer was lost'])
    expect(await ada.post('/insert/bug-report', report), time).toMatchObject({ success: true });
  expect(app.mails).toMatchObject([
    { to: settings.supportEmail, subject: 'Bug report: Totals', text: expect.stringContaining('They jump.') },
  ]);
});

test('a report that no mail server takes is no report, and one that stays on the computer is said to', async () => {
  const report = { title: 'Totals', body: 'They jump.', diagnostics: {} };
  const refusing = { send: () => Promise.reject(new Error('550')) };
  vi.spyOn(console, 'error').mockReturnValueOnce();
  expect(await openTestApp({ mail: refusing }).addUser().post('/insert/bug-report', report)).toMatchObject({ success: false });
  const keeping = { send: () => Promise.resolve(), folder: '/outbox' };
  expect(await openTestApp({ mail: keeping }).addUser().post('/insert/bug-report', report)).toMatchObject({
    success: true,
    message: expect.stringContaining('/outbox'),
  });
});
