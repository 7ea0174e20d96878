import { ResumeFlags } from '#containers/auth/signedIn';
import { Loader } from '#containers/loader/loader';
import { UiEvents } from '#core/elements/uiEvents';

/** Starts the workspace anew with what the server now holds; the session goes on. */
export async function reloadWorkspace(): Promise<void> {
  await Loader.toggle(true, { fadeIn: true });
  await UiEvents.wait(40);
  ResumeFlags.set('settingsReload');
  window.location.reload();
}
