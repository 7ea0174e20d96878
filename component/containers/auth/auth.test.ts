import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { LumetoTrustState } from '#bridge/records';
import { loadContainers } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import { sendChange } from '#core/state/fresh';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import type { LoginPayload } from '#domain/session';
import '../../../ui/styles/main.css';
import { Auth } from './auth';

type Answers = Record<string, object | (() => object)>;

const ada = { success: true, userId: 7, username: 'ada', email: 'ada@example.com', hasOnboarded: true, resourceVersions: {} };
const refused = (message?: string) => ({ success: false, message });
const sent: { path: string; body: Record<string, unknown> }[] = [];
const signedIn: LoginPayload[] = [];
EventBus.subscribe('Login:Success', (payload) => signedIn.push(payload));

const element = <T extends HTMLElement = HTMLInputElement>(id: string) => document.getElementById(id) as T;
const page = () => document.querySelector('.authForm.isActive')?.id;
const message = () => {
  const line = element('signupErrorAlert');
  return line?.dataset.state === 'open' ? line.textContent : '';
};
/** Each message as it came: on a busy computer one has gone again before a test looks. */
const said: string[] = [];
const hears = (text: string) => vi.waitFor(() => expect(said).toContain(text));

async function openPage(answers: Answers, trust: Partial<LumetoTrustState> = {}): Promise<void> {
  answerRequests(async (path, { body }) => {
    sent.push({ path, body: JSON.parse(body || '{}') });
    const answer = answers[path] ?? refused('Access denied');
    return { body: typeof answer === 'function' ? await answer() : answer };
  });
  Object.assign(window.network!, {
    checkOnline: async () => true,
    lumetoTrustState: async () => ({ hasAuth: false, hasTrustToken: false, hasTrustUser: false, ...trust }),
  });
  expect(await loadContainers([{ container: Auth }])).toBe(true);
  if (message()) said.push(message());
  new MutationObserver(() => message() && said.push(message())).observe(element('signupErrorAlert'), { attributeFilter: ['data-state'] });
}

async function typeCode(code: string): Promise<void> {
  await vi.waitFor(() => expect(document.activeElement?.id).toBe('verificationDigit0'));
  await userEvent.keyboard(`${code}{Enter}`);
}

beforeEach(() => {
  document.documentElement.dataset.theme = 'dark';
  localStorage.clear();
  sessionStorage.clear();
  sent.length = signedIn.length = said.length = 0;
});

afterEach(() => {
  document.querySelector('auth-container')?.remove();
  removeHost();
});

test('signs in once however often one clicks, and remembers who it was, without the tokens', async () => {
  localStorage.setItem('cache.bootstrap.cards', 'of another user');
  await openPage({ '/auth': { ...ada, token: 'secret' } });
  await userEvent.click(element('loginPage'));
  await userEvent.fill(element('userEmail'), ' ada@example.com ');
  await userEvent.fill(element('userPassword'), ' Difference1 ');
  element('login').click();
  element('login').click();
  await vi.waitFor(() => expect(signedIn).toHaveLength(1));

  expect(sent).toEqual([
    { path: '/auth', body: { email: 'ada@example.com', password: ' Difference1 ', hwid: 'browser-hwid', isTrustedDevice: false } },
  ]);
  expect(signedIn[0]).not.toHaveProperty('token');
  expect(localStorage.getItem('userId')).toBe('7');
  expect(localStorage.getItem('cache.bootstrap.cards')).toBeNull();
});

test('says at the field what is wrong, and takes the message away after five seconds', async () => {
  await openPage({});
  await userEvent.click(element('loginPage'));
  await userEvent.fill(element('userEmail'), 'ada@example.com');
  await userEvent.fill(element('userPassword'), 'wrong');
  // From within the page: a click from outside may take longer to return than the message stands.
  element('login').focus();
  element('login').click();
  await vi.waitFor(() => expect(message()).toBe('Incorrect email or password.'));
  expect(document.activeElement?.id).toBe('userPassword');

  const box = (id: string) => element(id).getBoundingClientRect();
  expect(box('signupErrorAlert').top).toBeGreaterThanOrEqual(box('userPassword').bottom);
  expect(box('signupErrorAlert').bottom).toBeLessThanOrEqual(box('rememberMe').top);
  await vi.waitFor(() => expect(message()).toBe(''));
});

test('a sign-in by itself that takes its time says so, and gives way to the form when it fails', async () => {
  localStorage.setItem('username', 'ada');
  let answer = () => {};
  const isAnswered = new Promise<void>((resolve) => (answer = resolve));
  await openPage({ '/auth': () => isAnswered.then(() => refused()) }, { hasTrustUser: true });
  const isShown = (selector: string) => document.querySelector(selector)!.checkVisibility({ visibilityProperty: true });
  await vi.waitFor(() => expect(isShown('.authWaiting')).toBe(true));
  expect(isShown('#userPassword')).toBe(false);
  answer();
  await vi.waitFor(() => expect(isShown('#userPassword')).toBe(true));
  expect(isShown('.authWaiting')).toBe(false);
});

test('a key that is held down uses up one attempt, not all of them', async () => {
  await openPage({});
  await userEvent.click(element('loginPage'));
  await userEvent.fill(element('userEmail'), 'ada@example.com');
  await userEvent.fill(element('userPassword'), 'wrong');
  await userEvent.keyboard('{Enter>20/}');
  await hears('Incorrect email or password.');
  expect(sent).toHaveLength(1);
});

test('a verified address signs in with what was entered before', async () => {
  let isVerified = false;
  await openPage({
    '/create': { success: true, requiresEmailVerification: true, email: 'ada@example.com' },
    '/verify-email': () => ((isVerified = true), { success: true }),
    '/auth': () => (isVerified ? ada : refused()),
  });
  await userEvent.fill(element('newUsername'), 'ada');
  await userEvent.fill(element('newEmail'), 'ada@example.com');
  await userEvent.fill(element('newPassword'), 'Difference1');
  await userEvent.click(element('termsAgreement'));
  await userEvent.click(element('signup'));
  await typeCode('04217');
  await vi.waitFor(() => expect(signedIn).toHaveLength(1));
  expect(sent.map(({ path }) => path)).toEqual(['/create', '/verify-email', '/auth']);
  expect(sent[1].body).toEqual({ email: 'ada@example.com', code: '04217' });
  expect(sent[2].body).toMatchObject({ email: 'ada@example.com', password: 'Difference1' });
});

test('leads from a forgotten password by a code to a new one', async () => {
  let tries = 0;
  await openPage({
    '/forgot-password': { success: true },
    '/forgot-password/verify': () => (++tries === 1 ? refused('That code is not right.') : { success: true }),
    '/reset-password': { success: true },
  });
  await userEvent.click(element('loginPage'));
  // The address comes along.
  await userEvent.fill(element('userEmail'), 'ada@example.com');
  await userEvent.click(element('forgotPage'));
  await vi.waitFor(() => expect(document.activeElement?.id).toBe('forgotEmail'));
  await userEvent.keyboard('{Enter}');
  await typeCode('111');
  await hears('Enter the full 5-digit reset code.');
  await userEvent.keyboard('11{Enter}');
  await hears('That code is not right.');
  await typeCode('12345');
  await vi.waitFor(() => expect(page()).toBe('resetPasswordContainer'));
  await vi.waitFor(() => expect(document.activeElement?.id).toBe('resetPasswordInput'));
  await userEvent.keyboard('Difference2{Enter}');
  await vi.waitFor(() => expect(page()).toBe('loginContainer'));
  expect(sent.at(-1)?.body).toEqual({ email: 'ada@example.com', code: '12345', password: 'Difference2' });
  expect(element('userEmail').value).toBe('ada@example.com');
});

test('an answer that comes when its page has been left neither speaks there nor leads away', async () => {
  const late: (() => void)[] = [];
  const answerLate = (reply: object) => () => new Promise<object>((resolve) => late.push(() => resolve(reply)));
  await openPage({ '/auth': answerLate(refused()), '/forgot-password': answerLate({ success: true }) });
  await userEvent.click(element('loginPage'));
  await userEvent.fill(element('userEmail'), 'ada@example.com');
  await userEvent.fill(element('userPassword'), 'wrong');
  await userEvent.keyboard('{Enter}');
  await userEvent.click(element('forgotPage'));
  await userEvent.click(element('forgotPass'));
  await vi.waitFor(() => expect(late).toHaveLength(2));
  late[0]!();
  await vi.waitFor(() => expect(element('login').ariaBusy).not.toBe('true'));
  expect(element('signupErrorAlert').textContent).toBe('');

  await userEvent.click(element('loginPage'));
  late[1]!();
  await vi.waitFor(() => expect(element('forgotPass').ariaBusy).not.toBe('true'));
  expect(page()).toBe('loginContainer');
});

test('whoever goes back to look at the address can still enter the code sent to it', async () => {
  const reply = { success: false, code: 'CODE_SENT', message: 'A code was sent a short while ago.' };
  await openPage({ '/forgot-password': reply });
  await userEvent.click(element('loginPage'));
  await userEvent.click(element('forgotPage'));
  await userEvent.fill(element('forgotEmail'), 'ada@example.com');
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(page()).toBe('verifyContainer'));
  expect(element('verifyMessage').textContent).toBe(reply.message);
  await userEvent.click(element('codeStepResendButton'));
  await hears(reply.message);
});

test('a sign-in by itself that loses the server on its way waits for it, and asks nobody for a password', async () => {
  let isThere = false;
  const answer = () => {
    if (isThere) return ada;
    throw new Error('connect ECONNREFUSED');
  };
  await openPage({ '/auth': answer }, { hasTrustUser: true });
  window.network!.checkOnline = async () => isThere;
  await vi.waitFor(() => expect(sent).toHaveLength(2));
  isThere = true;
  EventBus.emit('Network:Restored');
  await vi.waitFor(() => expect(signedIn).toHaveLength(1));
});

test('a pasted code fills the digits from where it is pasted', async () => {
  await openPage({ '/forgot-password': { success: true } });
  await userEvent.click(element('loginPage'));
  await userEvent.click(element('forgotPage'));
  await userEvent.fill(element('forgotEmail'), 'ada@example.com');
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(page()).toBe('verifyContainer'));
  const clipboardData = new DataTransfer();
  clipboardData.setData('text', '1-2 3:45');
  element('verificationDigit1').dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }));
  const digits = [0, 1, 2, 3, 4].map((position) => element(`verificationDigit${position}`).value);
  expect(digits).toEqual(['', '1', '2', '3', '4']);
  expect(document.activeElement?.id).toBe('verificationDigit4');
});

interface Start {
  stored?: Record<string, string>;
  isReload?: boolean;
  trust?: Partial<LumetoTrustState>;
  answers: Answers;
  asks: string[];
  says: string;
}

const unauthorised = refused('Unauthorized');

test.each<[string, Start]>([
  ['an unknown user', { answers: {}, asks: [], says: '' }],
  ['a trusted device', { trust: { hasTrustUser: true }, answers: { '/auth': ada }, asks: ['/auth'], says: 'in' }],
  [
    'a device that is no longer trusted',
    { trust: { hasTrustUser: true }, answers: {}, asks: ['/auth'], says: 'Auto sign-in was unsuccessful. Please log in again.' },
  ],
  ['somebody who never trusted this device', { stored: { username: 'ada', userId: '7' }, answers: {}, asks: [], says: '' }],
  ['a reload', { isReload: true, answers: { '/account': ada }, asks: ['/account'], says: 'in' }],
  [
    'a reload after the session has run out, on a trusted device',
    {
      isReload: true,
      trust: { hasTrustUser: true },
      answers: { '/account': unauthorised, '/auth': ada },
      asks: ['/account', '/auth'],
      says: 'in',
    },
  ],
  [
    'a reload after the session has run out',
    { isReload: true, answers: { '/account': unauthorised }, asks: ['/account'], says: 'Your session has expired. Please log in again.' },
  ],
  [
    'a reload after the account was deleted on another device',
    {
      isReload: true,
      stored: { 'cache.bootstrap.transactions': 'the whole ledger' },
      answers: { '/account': { ...unauthorised, code: 'ACCOUNT_DELETED' } },
      asks: ['/account'],
      says: 'This account was deleted on another device, and nothing of it is left on this one.',
    },
  ],
])('starts for %s', async (_, { stored = {}, isReload, trust, answers, asks, says }) => {
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  if (isReload) sessionStorage.setItem('lumeto:active-session', 'true');
  await openPage(answers, trust);
  if (says === 'in') {
    await vi.waitFor(() => expect(signedIn).toHaveLength(1));
  } else {
    await vi.waitFor(() => expect(getComputedStyle(document.querySelector('auth-container')!).display).toBe('block'));
    if (says) await hears(says);
    else expect(said).toEqual([]);
    expect(signedIn).toHaveLength(0);
    expect(localStorage.getItem('cache.bootstrap.transactions')).toBeNull();
    expect(sessionStorage.getItem('lumeto:active-session')).toBeNull();
  }
  expect(sent.map(({ path }) => path)).toEqual(asks);
});

test('waits for the network before it asks for anything', async () => {
  document.body.dataset.network_status = 'offline';
  await openPage({ '/auth': ada }, { hasTrustUser: true });
  expect(sent).toEqual([]);
  document.body.dataset.network_status = 'online';
  EventBus.emit('Network:Restored');
  EventBus.emit('Network:Restored');
  await vi.waitFor(() => expect(signedIn).toHaveLength(1));
  expect(sent).toHaveLength(1);
  delete document.body.dataset.network_status;
});

test.each(['/auth', '/account'])('a server that is just being started again asks nobody for a password (%s)', async (path) => {
  if (path === '/account') sessionStorage.setItem('lumeto:active-session', 'true');
  const dropOnce = () => {
    if (sent.length === 1) throw new Error('read ECONNRESET');
    return ada;
  };
  await openPage({ [path]: dropOnce }, { hasTrustUser: true });
  await vi.waitFor(() => expect(signedIn).toHaveLength(1));
  expect(sent.map((request) => request.path)).toEqual([path, path]);
});

test('whoever makes room on a full disk is signed in without further steps', async () => {
  const trouble = { success: false, code: 'SERVER_TROUBLE', message: 'The disk is full.' };
  await openPage({ '/auth': () => (sent.length === 1 ? trouble : ada) }, { hasTrustUser: true });
  await hears(trouble.message);
  await vi.waitFor(() => expect(signedIn).toHaveLength(1));
});

test('nobody is logged out while a payment is on its way, which would be lost', async () => {
  await openPage({ '/auth': ada, '/delete/logout': { success: true } }, { hasTrustUser: true, hasAuth: true });
  await vi.waitFor(() => expect(signedIn).toHaveLength(1));
  const warned = vi.fn();
  const unsubscribe = EventBus.subscribe('Notification:Show', warned);
  let arrive = () => {};
  const payment = sendChange(['transactions'], () => new Promise<void>((resolve) => (arrive = resolve)));
  const button = document.body.appendChild(Object.assign(document.createElement('button'), { id: 'logout' }));
  button.click();
  await vi.waitFor(() => expect(warned).toHaveBeenCalledWith(expect.objectContaining({ title: 'Not Logged Out' })), 5000);
  expect(sent.map(({ path }) => path)).toEqual(['/auth']);
  arrive();
  await payment;
  unsubscribe();
  button.remove();
});

test('a sign-out that leaves the cookies says so and changes nothing', async () => {
  localStorage.setItem('username', 'ada');
  await openPage({ '/auth': ada }, { hasTrustUser: true, hasAuth: true });
  await vi.waitFor(() => expect(signedIn).toHaveLength(1));
  const warned = vi.fn();
  const unsubscribe = EventBus.subscribe('Notification:Show', warned);
  window.network!.lumetoRequest = () => Promise.reject(new Error('connect ECONNREFUSED'));
  const button = document.body.appendChild(Object.assign(document.createElement('button'), { id: 'logout' }));
  button.click();
  await vi.waitFor(() => expect(warned).toHaveBeenCalledOnce());
  expect(localStorage.getItem('username')).toBe('ada');
  unsubscribe();
  button.remove();
});
