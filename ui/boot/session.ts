/*
 * Takes a signed-in user from the login reply to a usable workspace. enterWorkspace prepares the
 * page, waits for refreshState to load state and containers, and then reveals and announces the
 * workspace. refreshState can also be called by itself; by default it then removes the loader and
 * makes the announcement from a timer. Both stop early when containers fail to load, so no
 * announcement follows a failed load.
 */
import { Loader } from '#containers/loader/loader';
import { HalfTyped } from '#containers/shared-ui/unfinished/halfTyped';
import { InterfaceVisibility } from '#core/appearance/interfaceVisibility';
import { appVersion } from '#core/appVersion';
import { loadContainers } from '#core/containers/containerHost';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus } from '#core/eventBus';
import { bindBridge } from '#core/hostBridge';
import { removeRepliesOfOtherDays } from '#core/service/serviceCache';
import { hydrateState } from '#core/state/hydration';
import { tryStored } from '#core/state/storage';
import { UserState } from '#core/state/userState';
import { QemClient } from '#core/usage/qemClient';
import { normaliseLoginPayload, type LoginPayload } from '#domain/session';
import { followSwitches, switchedOn } from './areas';
import { ContainerRegistry, type PollEntry, type ServiceEntry } from './containerRegistry';
import { warmSharedControls } from './sharedControls';

declare module '#core/eventBus' {
  interface Topics {
    'LinkedBank:CheckRenewal': void;
    'Review:SessionReady': void;
  }
}

function startPolls(entries: readonly PollEntry[]): void {
  for (const { poll } of entries) void new poll().onInit();
}

function startServices(entries: readonly ServiceEntry[]): void {
  for (const { service } of entries) void new service().onInit();
}

/**
 * Belongs after the loader has gone, on either way in: after revealWorkspace, or in the timer of
 * refreshState.
 */
function announceWorkspace(): void {
  EventBus.emit('LinkedBank:CheckRenewal');
  EventBus.emit('Review:SessionReady');
  HalfTyped.goOn();
  requestIdleCallback(removeRepliesOfOtherDays);
}

/** From a successful sign-in to the revealed workspace. */
export async function enterWorkspace(reply: LoginPayload): Promise<void> {
  // refreshState normalises its argument once more, so normalising has to accept its own result.
  const payload = normaliseLoginPayload(reply);
  document.body.classList.add('inWorkspace');
  HalfTyped.begin();
  tryStored('dataResourceVersions', JSON.stringify(payload.resourceVersions));
  warmSharedControls();
  // With removeLoader off, the reveal and the announcement are left to the lines below; otherwise
  // the timer would announce the workspace a second time.
  if (!(await refreshState(payload, { removeLoader: false }))) return;
  await Loader.revealWorkspace();
  announceWorkspace();
}

/** Fills the stores and loads what this user needs; false when a container failed. */
export async function refreshState(reply: LoginPayload, { removeLoader = true } = {}): Promise<boolean> {
  const { hasOnboarded, hasSeenIntro, hasSeenMobileIntro } = normaliseLoginPayload(reply);
  // Users who have not onboarded skip hydration, polls and interface switches; services and the
  // changelog check follow for both.
  if (hasOnboarded) {
    await hydrateState();
    QemClient.syncPreferenceFromUser();
    UserState.HAS_SEEN_INTRO = hasSeenIntro;
    UserState.HAS_SEEN_MOBILE_INTRO = Boolean(hasSeenMobileIntro);
    const { containerGroups, introGroup } = ContainerRegistry;
    if (!(await loadContainers([...(hasSeenIntro ? [] : introGroup), ...switchedOn(containerGroups.safeGuard)]))) return false;
    followSwitches(containerGroups.safeGuard);
    startPolls(ContainerRegistry.pollGroups.safeGuard);
    InterfaceVisibility.init();
  } else {
    await UiEvents.wait(100);
    if (!(await loadContainers(ContainerRegistry.onboardingGroup))) return false;
  }
  startServices(ContainerRegistry.serviceGroups.safeGuard);
  await openPendingChangelog(hasSeenIntro);

  if (removeLoader) {
    // Nothing awaits this timer: the caller gets true before the loader goes and the workspace is
    // announced.
    window.setTimeout(async () => {
      await Loader.toggle(false);
      announceWorkspace();
    }, 400);
  }
  return true;
}

/** Newcomers meet the introduction first; release notes wait for a later start. */
async function openPendingChangelog(hasSeenIntro = true): Promise<void> {
  // An undefined flag takes the default and counts as seen; false or null ends here.
  if (!hasSeenIntro) return;
  try {
    const update = await bindBridge('changelogUpdate', 'getPending')?.(appVersion);
    // The changelog container may not be loaded yet: the offer in onDemand listens for this topic,
    // loads it and repeats the request.
    if (update?.toVersion) EventBus.emit('Changelog:Open', { auto: true, update, version: update.toVersion });
  } catch {
    console.warn('Unable to inspect pending changelog update.');
  }
}
