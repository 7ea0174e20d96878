import { expect, test, vi } from 'vitest';
import { forgetUser, leaveWorkspace } from '#containers/auth/signOut';
import { answers, element, isSaveShown, openSettings, save, sent, type } from '../testing/openSettings';

vi.mock('#containers/auth/signOut', () => ({ forgetUser: vi.fn(), leaveWorkspace: vi.fn(async () => {}) }));
vi.mock('../reloadWorkspace', () => ({ reloadWorkspace: vi.fn(async () => {}) }));

openSettings();

test('a new address has to be verified before anything can be saved', async () => {
  element('toggleLoans').click();
  type('settingsAccountEmail', 'new@example.org');
  expect([isSaveShown(), element('settingsAccountEmailHint').textContent]).toEqual([false, expect.stringContaining('Verify this address')]);

  answers.set('/account/email-verification', {
    success: true,
    email: 'new@example.org',
    emailVerified: false,
    requiresEmailVerification: true,
  });
  answers.set('/account/email-verification/verify', { success: false, message: 'That code is not correct.' });
  element('settingsAccountVerifyEmail').click();
  await vi.waitFor(() => expect(element('settingsEmailVerificationPopup').ariaHidden).toBe('false'));
  const paste = () => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text', 'Code: 1-2 345.');
    element('settingsEmailVerificationDigit0').dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }));
  };
  paste();
  await vi.waitFor(() => expect(element('settingsEmailVerificationStatus').textContent).toBe('That code is not correct.'));
  expect(sent.at(-1)!.body).toEqual({ email: 'new@example.org', code: '12345' });
  expect(element('settingsEmailVerificationDigit0').value).toBe('');

  answers.set('/account/email-verification/verify', { success: true, email: 'new@example.org' });
  paste();
  await vi.waitFor(() => expect(element('settingsEmailVerificationPopup').ariaHidden).toBe('true'));
  expect(isSaveShown()).toBe(true);
  await save();
  expect(element('accountSettingsStatus').textContent).toBe('Enter your current password to change your email or password.');
  type('settingsAccountCurrentPassword', 'Countess1815');
  await save();
  expect(sent.find(({ path }) => path === '/account')!.body).toMatchObject({ email: 'new@example.org', newPassword: '' });
});

test('a code that comes late is not asked for once another address stands there', async () => {
  answers.set('/account/email-verification', { success: true, requiresEmailVerification: true });
  type('settingsAccountEmail', 'new@example.org');
  element('settingsAccountVerifyEmail').click();
  expect(element('settingsAccountVerifyEmail').textContent).toBe('Sending');
  type('settingsAccountEmail', 'newer@example.org');
  await vi.waitFor(() => expect(element('settingsAccountVerifyEmail').textContent).toBe('Verify'));
  expect(element('settingsEmailVerificationPopup').ariaHidden).toBe('true');
});

test('a code that was sent a short while ago can still be entered', async () => {
  type('settingsAccountEmail', 'new@example.org');
  answers.set('/account/email-verification', { success: false, code: '3', message: 'It is in use.' });
  element('settingsAccountVerifyEmail').click();
  await vi.waitFor(() => expect(element('accountSettingsStatus').textContent).not.toBe(''));
  type('settingsAccountEmail', 'ada@example.org');
  expect(element('accountSettingsStatus').textContent).toBe('');
  type('settingsAccountEmail', 'newer@example.org');
  answers.set('/account/email-verification', { success: false, code: 'CODE_SENT', message: 'A code was sent.' });
  element('settingsAccountVerifyEmail').click();
  await vi.waitFor(() => expect(element('settingsEmailVerificationPopup').ariaHidden).toBe('false'));
  expect(element('settingsEmailVerificationStatus').textContent).toBe('A code was sent.');
});

test('an address whose proof has run out can be verified again', async () => {
  answers.set('/account/email-verification', { success: true, email: 'new@example.org', emailVerified: true });
  answers.set('/account', { success: false, message: 'Verify this email address before saving account changes.' });
  type('settingsAccountEmail', 'new@example.org');
  element('settingsAccountVerifyEmail').click();
  await vi.waitFor(() => expect(isSaveShown()).toBe(true));
  type('settingsAccountCurrentPassword', 'Countess1815');
  await save();
  expect([element('settingsAccountVerifyEmail').disabled, element('settingsAccountEmail').value]).toEqual([false, 'new@example.org']);
});

test.each([
  [{ Username: '' }, 'Name and email are required before saving account changes.'],
  [{ Username: 'ab' }, 'Name must be 3-30 characters'],
  [{ NewPassword: 'Newer1815', ConfirmPassword: 'Newer1815' }, 'Enter your current password'],
  [{ CurrentPassword: 'Countess1815' }, 'Complete the new password'],
  [{ CurrentPassword: 'Countess1815', NewPassword: 'newer1815', ConfirmPassword: 'newer1815' }, 'one uppercase letter'],
  [{ CurrentPassword: 'Countess1815', NewPassword: 'Newer1815', ConfirmPassword: 'Newer' }, 'must match'],
  [{ CurrentPassword: 'Countess1815', NewPassword: 'Countess1815', ConfirmPassword: 'Countess1815' }, 'different from your current'],
])('an account with %j is not sent', async (fields, message) => {
  for (const [field, text] of Object.entries(fields)) type(`settingsAccount${field}`, text);
  await save();
  expect(element('accountSettingsStatus').textContent).toContain(message);
  expect(sent).toEqual([]);
});

test('a deletion that waits for a bank leaves nothing here at once, and only its receipt to ask with', async () => {
  answers.set('/account/delete', { success: false, message: 'The password is not correct.' });
  answers.set('/account/deletion-status', { success: false, message: 'Still being deleted.' });
  element('settingsDeleteAccount').click();
  type('settingsDeleteAccountPassword', 'Countess1815');
  type('settingsDeleteAccountConfirmInput', 'delete');
  expect(element('settingsDeleteAccountSubmit').disabled).toBe(true);
  type('settingsDeleteAccountConfirmInput', ' DELETE ');
  element('settingsDeleteAccountSubmit').click();
  await vi.waitFor(() => expect(element('settingsDeleteAccountStatus').textContent).toBe('The password is not correct.'));
  expect([element('settingsDeleteAccountPassword').value, vi.mocked(forgetUser).mock.calls.length]).toEqual(['Countess1815', 0]);

  answers.set('/account/delete', {
    success: true,
    accountDeletionPending: true,
    deletionReceiptToken: 'r1',
    message: 'A bank has yet to confirm.',
  });
  element('settingsDeleteAccountSubmit').click();
  await vi.waitFor(() => expect(element('settingsDeleteAccountSubmit').textContent).toBe('Check status'));
  expect(forgetUser).toHaveBeenCalledOnce();
  element('settingsDeleteAccountSubmit').click();
  await vi.waitFor(() => expect(element('settingsDeleteAccountStatus').textContent).toBe('Still being deleted.'));
  expect(sent.at(-1)!.body).toEqual({ deletionReceiptToken: 'r1' });
  element('settingsDeleteAccountCancel').click();
  expect(leaveWorkspace).toHaveBeenCalledOnce();
});

test('an account whose deletion got no answer is left like any other that is gone', async () => {
  vi.mocked(forgetUser).mockClear();
  let requests = 0;
  answers.set('/account/delete', () => {
    requests += 1;
    if (requests === 1) throw new Error('No answer came.');
    return { success: false, message: 'Unauthorized' };
  });
  element('settingsDeleteAccount').click();
  type('settingsDeleteAccountPassword', 'Countess1815');
  type('settingsDeleteAccountConfirmInput', 'DELETE');
  element('settingsDeleteAccountSubmit').click();
  await vi.waitFor(() => expect(element('settingsDeleteAccountStatus').textContent).toBe('Account deleted.'));
  expect(forgetUser).toHaveBeenCalledOnce();
  expect(sent.at(-1)!.path, 'the cookies go too').toBe('/delete/logout');
});
