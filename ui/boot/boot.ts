import { Loader } from '#containers/loader/loader';
import { isUserBusy } from '#containers/shared-ui/unfinished/userBusy';
import { loadContainers, preloadContainers } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import { bindBridge } from '#core/hostBridge';
import { warmFadeEngine } from '#core/motion/fadeEngine';
import { breathe } from '#core/motion/motion';
import { QemClient } from '#core/usage/qemClient';
import { normaliseLoginPayload, type LoginPayload } from '#domain/session';
import { offerOnDemand } from './onDemand';
import { publicContainers, publicServices } from './publicGroups';

/** The workspace's code is fetched beside the first screen, which needs none of it. */
const loadSession = () => import('./session');

/** Counts from the first moment. Nobody is kept out because counting fails. */
function startUsage(): void {
  try {
    QemClient.boot();
  } catch (failure) {
    console.warn('Usage can’t be counted:', failure);
  }
}

/** After a long sleep the page starts anew, but it takes nothing away that somebody had begun before. */
function followSleep(): void {
  const onWake = bindBridge('systemInfo', 'onWake');
  onWake?.(() => {
    if (isUserBusy()) EventBus.emit('Computer:Woken');
    else window.location.reload();
  });
}

/** Brings up the loading screen and what a signed-out user needs, then waits for a sign-in. */
export async function bootRenderer(): Promise<void> {
  preloadContainers([...Loader.registry, ...publicContainers]);
  void warmFadeEngine();
  startUsage();
  Loader.initStatusSubscription();
  followSleep();
  if (!(await loadContainers(Loader.registry))) return;

  // A trusted device may sign in while the other public containers are still loading.
  let openGate = () => {};
  const publicReady = new Promise<void>((resolve) => (openGate = resolve));
  EventBus.subscribe('Login:Success', async (reply: LoginPayload) => {
    await publicReady;
    const payload = normaliseLoginPayload(reply);
    if (!payload.success) return;
    await Loader.toggle(true);
    for (const host of document.querySelectorAll<HTMLElement>('auth-container')) host.style.display = 'none';
    await (await loadSession()).enterWorkspace(payload);
  });

  EventBus.subscribe('OnBoarding:Completed', async (reply) => (await loadSession()).refreshState(reply));
  offerOnDemand();

  if (!(await loadContainers(publicContainers))) return;
  for (const { service } of publicServices) void new service().onInit();
  document.addEventListener('dragstart', (event) => event.preventDefault());
  openGate();
  // Not in the way of the first screen.
  await breathe();
  await breathe();
  void loadSession();
}
