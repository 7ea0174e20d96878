/*
 * Runs the bridge against a fake transport that records what is sent to the host and lets a test
 * play the host's notices back. Calls from the page are checked for the normal form of their
 * arguments, or for a refusal before anything leaves. In the other direction the tests look at
 * which notices reach a handler, in what form, and whether listeners and host-side watches end
 * when they should.
 */
import { describe, expect, test, vi } from 'vitest';
import { createBridge } from './bridge.ts';
import type { BridgeTransport } from './channels.ts';
import { connectHost } from './connection.ts';

/**
 * `reply` stands for the host's answer to each `invoke`. As `invoke` is async, a `reply` that
 * throws reaches the bridge as a rejected promise.
 */
function openBridge({ isUserActing = true, reply = (_channel: string): unknown => true } = {}) {
  const listeners = new Map<string, Set<(...values: unknown[]) => void>>();
  const transport = {
    invoke: vi.fn(async (channel: string, ..._values: unknown[]) => reply(channel)),
    send: vi.fn((_channel: string, ..._values: unknown[]) => {}),
    // Returns the function that ends this one registration, which is how `listenerCount` can show
    // whether the bridge cleaned up.
    on(channel: string, listener: (...values: unknown[]) => void) {
      const registered = listeners.get(channel) ?? new Set();
      // A wrapper, so that one handler registered twice counts twice.
      const entry = (...values: unknown[]) => listener(...values);
      listeners.set(channel, registered.add(entry));
      return () => void registered.delete(entry);
    },
  } satisfies BridgeTransport;
  const bridge = createBridge(connectHost(transport), { arch: 'x64', platform: 'linux' }, () => isUserActing);
  // Goes through a copy of the set, so a handler that ends its registration while being called
  // doesn't disturb the round.
  const notify = (channel: string, value?: unknown) => [...(listeners.get(channel) ?? [])].forEach((listener) => listener(value));
  return { bridge, transport, notify, listenerCount: (channel: string) => listeners.get(channel)?.size ?? 0 };
}

/** Lets a test pass what the types forbid, as a page's plain script may. */
const loose = <Member>(member: Member) => member as (...values: unknown[]) => unknown;

describe('arguments', () => {
  // Both tables below share this bridge and its recorded calls.
  const { bridge, transport } = openBridge();

  // The last column holds all arguments after the channel name. Defaults are filled in, so no
  // options at all still send `animate` and `isLogin` as false, and a suggestion is blanked when
  // the action is for the dictionary.
  test.each([
    ['a size given as text', bridge.resizeWindow.resizeWindow, [{ width: '800' }], [{ animate: false, isLogin: false, width: 800 }]],
    ['no resize options', bridge.resizeWindow.resizeWindow, [], [{ animate: false, isLogin: false }]],
    ['a version with blanks and a capital V', bridge.changelogUpdate.getPending, [' V1.2.3-hf.3 '], ['1.2.3-hf.3']],
    [
      'a suggestion with a word for the dictionary',
      bridge.contextMenu.spellingAction,
      [{ action: 'addToDictionary', suggestion: 'word' }],
      [{ action: 'addToDictionary', suggestion: '' }],
    ],
    ['a merchant key with blanks around it', bridge.externalUrl.openMerchantWebsite, [' tesco '], ['tesco']],
  ])('sends %s in its normal form', (_case, member, values, sent) => {
    // Nothing is awaited: the bridge has to call `invoke` within the call itself for the next line
    // to see it.
    void loose(member)(...values);
    expect(transport.invoke.mock.lastCall?.slice(1)).toEqual(sent);
  });

  // `constructor` is a name that plain objects inherit, so a flag lookup that counted inherited
  // members would let it through.
  test.each([
    [bridge.resizeWindow.resizeWindow, [null], 'Resize options must be an object'],
    [bridge.resizeWindow.resizeWindow, [{ depth: 1 }], 'Resize options contains an unsupported key'],
    [bridge.resizeWindow.resizeWindow, [{ height: 299, width: 1 }], 'Resize height is invalid'],
    [bridge.resizeWindow.resizeWindow, [{ width: 800.5 }], 'Resize width is invalid'],
    [bridge.changelogUpdate.markSeen, ['1.2'], 'Changelog version is invalid'],
    [bridge.changelogUpdate.markSeen, ['1.2.3-'], 'Changelog version is invalid'],
    [bridge.appearance.set, ['Dark'], 'Appearance must be light, dark or system'],
    [bridge.contextMenu.action, ['print'], 'Context menu action is not allowed'],
    [bridge.contextMenu.spellingAction, [{ action: 'replace', suggestion: ' ' }], 'Spelling replacement is invalid'],
    [bridge.contextMenu.onOpen, ['text'], 'Context menu handler must be a function'],
    [bridge.reviewLink.onOpen, [undefined], 'Review link handler must be a function'],
    [bridge.stateFlags.setStateFlag, ['no.such.flag', 'true'], 'State flag value must be boolean'],
    [bridge.stateFlags.getStateFlag, ['constructor'], 'State flag is not allowed'],
    [bridge.externalUrl.openMerchantWebsite, [' '.repeat(256)], 'Merchant key is invalid'],
  ])('refuses a bad argument at the call, before anything is sent (%#)', (member, values, message) => {
    // Clears what earlier cases sent, or the last expectation would count their calls.
    transport.invoke.mockClear();
    // Expects a throw from the call itself; a rejected promise wouldn't satisfy it.
    expect(() => loose(member)(...values)).toThrow(message);
    expect(transport.invoke).not.toHaveBeenCalled();
  });

  test('asks for a saved password only while the user acts', async () => {
    const idle = openBridge({ isUserActing: false });
    // The bridge gives this answer by itself, since the transport's own reply would have been
    // `true`.
    expect(await idle.bridge.passwordAutoFill.request()).toEqual({ status: 'cancelled' });
    expect(idle.transport.invoke).not.toHaveBeenCalled();
  });
});

describe('notices', () => {
  test('delivers only what passes its check, to each registration until it ends', () => {
    const { bridge, notify } = openBridge();
    const handler = vi.fn();
    const stop = bridge.appMenu.onToolbarAction(handler);
    // The same function again makes a second registration, so one good notice calls it twice.
    bridge.appMenu.onToolbarAction(handler);
    notify('app-menu:toolbar-action', ' settings ');
    notify('app-menu:toolbar-action', 'format');
    // ` settings ` arrives trimmed, once for each registration, and `format` doesn't arrive at
    // all.
    expect(handler.mock.calls).toEqual([['settings'], ['settings']]);
    stop();
    notify('app-menu:toolbar-action', 'help');
    // `stop` ended only the first registration, so `help` adds one call to the two before.
    expect(handler).toHaveBeenCalledTimes(3);
  });

  test('cleans the context-menu notice', () => {
    const { bridge, notify } = openBridge();
    const handler = vi.fn();
    bridge.contextMenu.onOpen(handler);
    // The blank entry and the one of 81 characters fall out, which leaves six; the first five are
    // kept and `f` is cut.
    const suggestions = ['a', ' ', 'b', 'c', 'x'.repeat(81), 'd', 'e', 'f'];
    // The 1 in `isEditable` isn't a boolean and comes out as false, while a bad coordinate in the
    // next two notices drops the whole notice.
    notify('context-menu:open', { x: 10_000, y: 0, isEditable: 1, spelling: { misspelledWord: ' wrod ', suggestions } });
    notify('context-menu:open', { x: -1, y: 0 });
    notify('context-menu:open', { x: 'left', y: 0 });
    expect(handler.mock.calls).toEqual([
      [{ x: 10_000, y: 0, isEditable: false, spelling: { misspelledWord: 'wrod', suggestions: ['a', 'b', 'c', 'd', 'e'] } }],
    ]);
  });

  test('tells the host when the page starts and stops watching', () => {
    const { bridge, transport, notify } = openBridge();
    const handler = vi.fn();
    const stop = bridge.win.onFullscreenChange(handler);
    notify('win:fullscreen', true);
    notify('win:fullscreen', 'yes');
    stop();
    // Registers and ends at once. Only the start of this watch is told to the host, whereas the
    // fullscreen watch also reports its end.
    bridge.win.onMaximisedChange(handler)();
    expect(handler.mock.calls).toEqual([[true]]);
    expect(transport.send.mock.calls).toEqual([['win:watch-fullscreen'], ['win:unwatch-fullscreen'], ['win:watch-maximised']]);
  });

  test('ignores an appearance callback that is no function', () => {
    const { bridge, listenerCount } = openBridge();
    // Even for a callback that isn't a function the page gets something it can call to stop, so
    // its cleanup needs no check.
    (loose(bridge.appearance.onChanged)('text') as () => void)();
    expect(listenerCount('appearance:changed')).toBe(0);
  });
});

describe('event stream', () => {
  const url = 'https://api.lumeto.localhost/api/events';

  test('hands on its own events until it is closed, and stops once', async () => {
    const { bridge, transport, notify, listenerCount } = openBridge({ reply: () => ({ started: true }) });
    const onEvent = vi.fn();
    const handle = bridge.network.openLumetoEventStream(url, onEvent);
    // The bridge makes up the stream id itself, so the test takes it from the first recorded call.
    const [, { streamId }] = transport.invoke.mock.calls[0] as [string, { streamId: string }];
    expect(await handle.ready).toEqual({ started: true });
    const event = { data: '{}', event: 'resources-changed', lastEventId: '' };
    notify('network:lumeto-stream:event', { ...event, streamId });
    // An event with another stream's id must not reach this handler; the one that does arrives
    // without its `streamId`.
    notify('network:lumeto-stream:event', { ...event, streamId: crypto.randomUUID() });
    expect(onEvent.mock.calls).toEqual([[event]]);
    handle.close();
    // A second close sends no second stop.
    handle.close();
    expect(transport.send.mock.calls).toEqual([['network:lumeto-stream:stop', streamId]]);
    expect(listenerCount('network:lumeto-stream:event')).toBe(0);
  });

  test('reports a refused start without failing', async () => {
    const { bridge } = openBridge({
      reply: () => {
        throw new Error('Lumeto stream limit exceeded');
      },
    });
    // `ready` resolves even when the host refuses, so a caller reads `started` and needs no catch.
    expect(await bridge.network.openLumetoEventStream(url, () => {}).ready).toEqual({ started: false });
  });
});
