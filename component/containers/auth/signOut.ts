import { areSentEntries } from '#containers/input-ledger/entries/sentEntries';
import { isSetupDraft } from '#containers/on-boarding/setupDraft';
import { UiEvents } from '#core/elements/uiEvents';
import { bindBridge, getDeviceId } from '#core/hostBridge';
import type { LumetoService } from '#core/service/lumetoService';
import { clearStorageExcept, localStore, sealLocalStore, uncoverLocalStore } from '#core/state/storage';
import { removeTokenCaches, ResumeFlags } from './signedIn';

/** Rejects when the user would be signed in again: the cookies have to go first. The host drops them also where the server is silent. */
export async function signOut(service: LumetoService): Promise<void> {
  try {
    await service.delete({ hwid: await getDeviceId() }, 'logout');
  } catch (failure) {
    const held = await bindBridge('network', 'lumetoTrustState')?.();
    if (!held || held.hasAuth || held.hasTrustToken) throw failure;
  }
  await leaveWorkspace();
}

/**
 * Leaves nothing of the user on this computer. Set-ups that nobody has finished stay: they know which bank belongs to which
 * card. So do payments that the server hasn't answered, of whoever is signed in here next, too.
 */
export function forgetUser(): void {
  uncoverLocalStore();
  clearUser();
  sealLocalStore();
}

/** The same before anybody is signed in: whoever comes next is remembered. */
export function clearUser(): void {
  clearStorageExcept(Object.keys(localStore()).filter((key) => isSetupDraft(key) || areSentEntries(key)));
  removeTokenCaches();
  ResumeFlags.clear('settingsReload', 'activeSession');
}

/** Forgets the user and returns to the sign-in page. */
export async function leaveWorkspace(): Promise<void> {
  forgetUser();
  UiEvents.fadeAndResizeBody();
  await UiEvents.wait(500);
  window.location.reload();
}
