import { UiEvents } from '#core/elements/uiEvents';
import { getDeviceId } from '#core/hostBridge';
import type { LumetoService } from '#core/service/lumetoService';
import { clearStorageExcept, sealLocalStore } from '#core/state/storage';
import { removeTokenCaches, ResumeFlags } from './signedIn';

/** Ends the session on the server first: without that the cookies would sign the user in again. */
export async function signOut(service: LumetoService): Promise<void> {
  await service.delete({ hwid: await getDeviceId() }, 'logout');
  await leaveWorkspace();
}

/** Forgets the user and returns to the sign-in page. */
export async function leaveWorkspace(): Promise<void> {
  clearStorageExcept();
  removeTokenCaches();
  ResumeFlags.clear('settingsReload', 'activeSession');
  sealLocalStore();
  UiEvents.fadeAndResizeBody();
  await UiEvents.wait(500);
  window.location.reload();
}
