/*
 * Builds the object the page calls to reach the host. Calls that want a reply go through
 * `host.invoke` and one-way ones through `host.send`, while notices from the host come in through
 * `host.on`. Where an argument is checked, the check runs before the call and throws, so a refused
 * value raises at the call itself, not as a rejected promise, and nothing is sent. Notices work
 * the other way round: `listen` drops one its reader can't use, without an error.
 */
import type { PageNotice } from './channels.ts';
import { requireAppearancePreference } from './checks/appearance.ts';
import { normaliseChangelogVersion } from './checks/changelogVersion.ts';
import { normaliseContextMenuOpenPayload, normaliseContextMenuSpellingAction, requireContextMenuAction } from './checks/contextMenu.ts';
import { normaliseExternalUrl, normaliseMerchantKey } from './checks/externalUrl.ts';
import { normaliseLumetoRequest } from './checks/lumetoRequest.ts';
import { readShortcutAction, readToolbarAction } from './checks/menuActions.ts';
import { normaliseQemRequest } from './checks/qemRequest.ts';
import { normaliseResizeOptions } from './checks/resizeOptions.ts';
import { requireStateFlagKey, requireStateFlagValue } from './checks/stateFlags.ts';
import type { HostConnection } from './connection.ts';
import { createEventStreamOpener } from './lumetoEventStream.ts';
import type { AppearanceState } from './records.ts';
import type { LumetoBridge } from './surface.ts';

/**
 * Spread into `systemInfo` as plain values, so the page reads them without asking the host.
 */
export interface HostSystem {
  arch: string;
  platform: string;
}

/** The fifteen objects. `isUserActing` tells whether the page is handling a click or key press. */
export function createBridge(host: HostConnection, system: HostSystem, isUserActing: () => boolean): LumetoBridge {
  /** Hands on what `read` makes of a notice; null drops it. */
  const listen = <Value>(notice: PageNotice, label: string, handler: (value: Value) => void, read: (value: unknown) => Value | null) => {
    // Tested before subscribing, so a wrong handler fails at registration under its label and
    // leaves no listener behind.
    if (typeof handler !== 'function') throw new Error(`${label} handler must be a function`);
    return host.on(notice, (payload) => {
      const value = read(payload);
      // The test is for null alone: `false` from `readFlag`, and the `undefined` that stands for a
      // notice without a value, must still reach the handler. A test for truthiness would lose the
      // notice that fullscreen has ended.
      if (value !== null) handler(value);
    });
  };

  return {
    appMenu: {
      onToolbarAction: (handler) => listen('app-menu:toolbar-action', 'App menu toolbar', handler, readToolbarAction),
    },
    appShortcuts: {
      onAction: (handler) => listen('app-shortcut:action', 'App shortcut', handler, readShortcutAction),
    },
    appearance: {
      get: () => host.invoke('appearance:get'),
      set: (preference) => host.invoke('appearance:set', requireAppearancePreference(preference)),
      // Unlike the subscriptions made with `listen`, a callback that is no function is tolerated
      // here and gets a stop function that does nothing.
      onChanged: (callback) =>
        typeof callback === 'function' ? host.on('appearance:changed', (state) => callback(state as AppearanceState)) : () => {},
    },
    bulkImportCsv: {
      open: (region) => host.invoke('bulk-import:open-csv', region),
    },
    changelogUpdate: {
      // Both changelog calls send the same bare form, so `v2.4.0` is looked up and marked as
      // `2.4.0`.
      getPending: (version) => host.invoke('changelog:pending-update', normaliseChangelogVersion(version)),
      markSeen: (version) => host.invoke('changelog:mark-seen', normaliseChangelogVersion(version)),
    },
    contextMenu: {
      action: (name) => host.invoke('context-menu:action', requireContextMenuAction(name)),
      onOpen: (handler) => listen('context-menu:open', 'Context menu', handler, normaliseContextMenuOpenPayload),
      spellingAction: (payload) => host.invoke('context-menu:spelling-action', normaliseContextMenuSpellingAction(payload)),
    },
    externalUrl: {
      openExternalUrl: (url) => host.invoke('open-external-url', normaliseExternalUrl(url)),
      openMerchantWebsite: (merchantKey) => host.invoke('open-merchant-website', normaliseMerchantKey(merchantKey)),
      openSupportEmail: () => host.invoke('open-support-email'),
    },
    hwid: {
      gen: () => host.invoke('generate-hwid'),
    },
    network: {
      checkOnline: () => host.invoke('network:check-online'),
      explainOutage: () => host.invoke('network:outage'),
      lumetoRequest: (options) => host.invoke('network:lumeto', normaliseLumetoRequest(options)),
      lumetoTrustState: () => host.invoke('network:lumeto-trust-state'),
      openLumetoEventStream: createEventStreamOpener(host),
      qemRequest: (options) => host.invoke('network:qem', normaliseQemRequest(options)),
    },
    passwordAutoFill: {
      getState: () => host.invoke('password-autofill:state'),
      // Asked at the moment of the call: outside a click or key press the host isn't contacted and
      // the answer is `cancelled`. Being async, both branches give the page a promise.
      request: async () => (isUserActing() ? host.invoke('password-autofill:request') : { status: 'cancelled' }),
    },
    resizeWindow: {
      resizeWindow: (options) => host.invoke('resize-window', normaliseResizeOptions(options)),
    },
    reviewLink: {
      // This notice carries no value. The reader gives `undefined` and not null, because null
      // would make `listen` drop the notice.
      onOpen: (handler) => listen('review:open', 'Review link', handler, () => undefined),
      takePending: () => host.invoke('review:take-pending'),
    },
    stateFlags: {
      getStateFlag: (key) => host.invoke('get-state-flags', requireStateFlagKey(key)),
      setStateFlag: (key, value) => {
        // Checked before the key, so when both are wrong the error is the one about the value.
        const flag = requireStateFlagValue(value);
        return host.invoke('set-state-flags', requireStateFlagKey(key), flag);
      },
    },
    systemInfo: {
      ...system,
      getAppVersion: () => host.invoke('app:get-version'),
      hasSystemTitleBar: () => host.invoke('win:has-title-bar'),
      onWake: (handler) => listen('computer:woken', 'Wake', handler, () => undefined),
    },
    win: {
      close: () => host.invoke('win:close'),
      endDrag: () => host.send('win:drag:end'),
      enterFullscreen: () => host.invoke('win:enter-fullscreen'),
      exitFullscreen: () => host.invoke('win:exit-fullscreen'),
      max: () => host.invoke('win:max'),
      min: () => host.invoke('win:min'),
      moveDrag: () => host.send('win:drag:move'),
      onFullscreenChange: (handler) => {
        // Listening starts before the host is asked to watch, so a notice sent in answer to the
        // request isn't missed. A bad handler also throws here, before the host is told anything.
        const stop = listen('win:fullscreen', 'Fullscreen state', handler, readFlag);
        host.send('win:watch-fullscreen');
        // Ends the listening first, then the host's watch. No count is kept: each subscription
        // sends its own watch, and each call of this function its own unwatch.
        return () => {
          stop();
          host.send('win:unwatch-fullscreen');
        };
      },
      onMaximisedChange: (handler) => {
        const stop = listen('win:maximised', 'Window state', handler, readFlag);
        host.send('win:watch-maximised');
        // Ends the listening on the page's side alone; `HostNotices` has no message for ending
        // this watch.
        return stop;
      },
      startDrag: () => host.invoke('win:drag:start'),
    },
  };
}

/**
 * Takes real booleans only: `'true'` or 1 gives null, and `listen` then skips the handler.
 */
function readFlag(value: unknown): boolean | null {
  return typeof value === 'boolean' ? value : null;
}
