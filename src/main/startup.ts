import { setTimeout as pause } from 'node:timers/promises';
import { explainCode } from '#domain/diskTrouble';
import { appOrigin, settings } from '#settings';
import { startApiServer, type ApiServer } from './apiServer/apiServer.ts';
import { initialiseAppearance } from './appearance.ts';
import { confirmStart, giveWay, runForcedUpdateGate, type UpdateSource } from './autoUpdater/atStart.ts';
import { registerBulkImportCsvDialog } from './ipc/bulkImportCsv.ts';
import { registerChangelogMarker } from './ipc/changelogMarker.ts';
import { ContextMenu } from './ipc/contextMenu.ts';
import type { LumetoProxy } from './ipc/fragments/lumetoProxy.ts';
import { hwid } from './ipc/hwid.ts';
import { createNetwork, networkIPC } from './ipc/network.ts';
import { notifyPage } from './ipc/notifyPage.ts';
import { openExternalUrl } from './ipc/openExternalUrl.ts';
import { registerPasswordAutoFill } from './ipc/passwordAutoFill.ts';
import { stateFlags } from './ipc/stateFlags.ts';
import { configureApplicationMenu } from './menus/applicationMenu.ts';
import { enableEditShortcuts, enableReloadShortcut } from './menus/editKeys.ts';
import type { Platform } from './platform/types.ts';
import { ProtocolUrls } from './protocolUrls.ts';
import { registerAppProtocol } from './security/appProtocol.ts';
import {
  configureTrustedRenderer,
  installSessionPermissionSecurity,
  installWebContentsSecurity,
  registerPrivilegedIpcHandler,
} from './security/trustedRenderer.ts';
import { configureSpellChecker } from './spellChecker.ts';
import { startAppMetrics } from './utils/appMetrics.ts';
import { requireFittingNode } from './utils/fittingNode.ts';
import { openSettingsStore } from './utils/settingsStore.ts';
import { MainWindow } from './windows/mainWindow.ts';
import { wireWindowState } from './windows/memoriseWindow.ts';
import { windows } from './windows/windowHandler.ts';
import { WindowManagementIcons } from './windows/windowManagement.ts';
import { setWindowMode } from './windows/windowMode.ts';
import { rememberWishedSize } from './windows/wishedSize.ts';

const DEV_SERVER_URL = process.env.LUMETO_DEV_URL || 'http://127.0.0.1:5556';

/** From the page's last file to a sign-in page that can be seen. */
const SIGN_IN_APPEARS_MS = 200;

export async function startLumeto(platform: Platform, launchArguments: string[], updates: Partial<UpdateSource> = {}): Promise<void> {
  const mainWindow = new MainWindow(platform);
  try {
    configureTrustedRenderer({ developmentUrl: DEV_SERVER_URL, isPackaged: platform.isPackaged });
    installWebContentsSecurity(platform);
    if (!(await platform.requestSingleInstance())) {
      platform.quit();
      return;
    }
    const protocolUrls = new ProtocolUrls(
      {
        focusExistingWindow: () => mainWindow.focusExistingWindow(),
        openReview: () => mainWindow.current && notifyPage(mainWindow.current.page, 'review:open'),
      },
      launchArguments,
    );
    platform.registerSchemeClient(settings.scheme);
    platform.on('open-url', (url) => protocolUrls.handleUrl(url));
    platform.on('second-launch', (secondArguments) => protocolUrls.handleSecondLaunch(secondArguments));
    requireFittingNode(platform.appPath);
    const apiServer = await startApiServer(platform);
    await platform.start(apiServer?.local ?? null);
    await onReady(platform, mainWindow, protocolUrls, apiServer, updates);
  } catch (error) {
    console.error('Failed to initialize app:', error);
    // Without a window nobody could end this process, and it would turn every later launch away.
    if (mainWindow.current) return giveWay(platform);
    platform.tellFailure(explainFailure(error, platform.userDataPath));
    platform.quit(1);
  }
}

function explainFailure(error: unknown, dataFolder: string): string {
  const { path = '', message = String(error) } = error as Partial<NodeJS.ErrnoException>;
  return (path.startsWith(dataFolder) ? explainCode(error, path) : null) ?? `Lumeto could not start: ${message}`;
}

/**
 * The browser has the computer to itself until the sign-in page stands: nobody types faster than the server starts
 * after that. Only for a user whom this device knows does the page ask it for something at once.
 */
async function wakeInTime(apiServer: ApiServer, proxy: LumetoProxy, loading: Promise<void>): Promise<void> {
  const isAwaited = await proxy.getLumetoTrustState().then(
    ({ hasTrustUser }) => hasTrustUser,
    () => true,
  );
  if (!isAwaited) await loading.then(() => pause(SIGN_IN_APPEARS_MS)).catch(() => {});
  apiServer.wake();
}

/** Every bridge channel is offered before the workspace loads. */
async function onReady(
  platform: Platform,
  mainWindow: MainWindow,
  protocolUrls: ProtocolUrls,
  apiServer: ApiServer | null,
  updates: Partial<UpdateSource>,
): Promise<void> {
  const openStore = (name: string) => openSettingsStore(platform.userDataPath, name);
  const appearance = initialiseAppearance(platform, openStore('preferences'));
  installSessionPermissionSecurity(platform);
  // Before any window, also that of an update.
  configureSpellChecker(platform);
  const locateServer = apiServer?.locateServer ?? (() => null);
  const isPublished = !locateServer(settings.updateHost);
  const updateSource = { system: process.platform, publicKey: isPublished ? settings.updateKey : '', locateServer, ...updates };
  if (!(await runForcedUpdateGate({ platform, appearance, store: openStore('lumeto') }, updateSource))) return;
  configureApplicationMenu(platform, mainWindow);
  registerAppProtocol(platform);
  // The browser takes its time to start: what doesn't need the window is made ready meanwhile.
  const opening = mainWindow.createWindow(appearance);
  const refreshLumeto = (): void => mainWindow.refreshLumeto();
  const contextMenu = new ContextMenu(platform, refreshLumeto);
  const network = createNetwork(platform, locateServer);
  rememberWishedSize(openStore('window-state'), process.env.LUMETO_SIZE);
  windows(platform, openStore('window-state'));
  openExternalUrl(platform, network.proxy);
  networkIPC(platform.bridge, network, apiServer?.explainOutage);
  registerBulkImportCsvDialog(platform, openStore('bulk-import'));
  registerPasswordAutoFill(platform);
  hwid(platform);
  stateFlags(platform, openStore('lumeto'));
  registerChangelogMarker(platform, openStore('lumeto'));
  contextMenu.registerContextMenuActions();
  registerPrivilegedIpcHandler(platform.bridge, 'app:get-version', () => platform.version);
  registerPrivilegedIpcHandler(platform.bridge, 'review:take-pending', () => protocolUrls.takePendingReview());
  WindowManagementIcons(platform);
  startAppMetrics(platform);

  const window = await opening;
  enableEditShortcuts(window);
  enableReloadShortcut(window, refreshLumeto);
  contextMenu.enableContextMenuMetadata(window);
  setWindowMode(window, 'login');
  wireWindowState(window, openStore('window-state'));
  window.page.setZoomFactor(1);
  for (const cookie of (await apiServer?.demoCookies) ?? []) await platform.cookies.set(cookie);
  const loading = window.page.load(platform.isPackaged ? appOrigin : DEV_SERVER_URL);
  if (apiServer) void wakeInTime(apiServer, network.proxy, loading);
  await loading;
  protocolUrls.finishPendingCallback();
  platform.on('resume', () => mainWindow.current && notifyPage(mainWindow.current.page, 'computer:woken'));
  const ownServer = { hostname: settings.apiHost, path: '/generate_204' };
  await confirmStart(platform, async () => apiServer && network.transport.requestHttps(ownServer));
}
