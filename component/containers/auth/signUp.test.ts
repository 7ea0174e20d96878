import { expect, test } from 'vitest';
import { findSignupIssue } from './signUp';

const entries = { username: 'ada_l', email: 'ada@example.com', password: 'Difference1', agrees: true };
const refused = { success: false } as const;

test.each([
  ['nothing', { username: '', email: '', password: '', agrees: false }, undefined, 'Complete all signup fields and agree to the terms.', 4],
  ['no consent', { ...entries, agrees: false }, undefined, 'Agree to the terms to create an account.', ['termsAgreement']],
  ['a short name', { ...entries, username: 'al' }, undefined, /^Name must be 3-30 characters/, ['newUsername']],
  ['a weak password', { ...entries, password: 'difference1' }, undefined, /^Use 8\+ characters/, ['newPassword']],
  ['half an address', { ...entries, email: 'ada@example' }, undefined, 'Enter a valid email address.', ['newEmail']],
  ['an address in use', entries, { ...refused, code: 3 }, 'That email address is already in use.', ['newEmail']],
  ['a name in use', entries, { ...refused, code: '4', message: 'Taken.' }, 'Taken.', ['newUsername']],
  ['a busy server', entries, { ...refused, message: 'Try later.' }, 'Try later.', []],
])('answers %s at its field', (_, given, refusal, text, fields) => {
  const issue = findSignupIssue(given, refusal);
  expect(issue?.text).toMatch(text);
  if (typeof fields === 'number') expect(issue?.fields).toHaveLength(fields);
  else expect(issue?.fields).toEqual(fields);
});

test('accepts passwords with blanks and signs of any kind', () => {
  expect(findSignupIssue({ ...entries, password: ' Ünter den Linden 7 ' })).toBeNull();
});
