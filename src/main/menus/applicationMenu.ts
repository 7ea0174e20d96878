import type { ToolbarAction } from '#bridge/records';
import { settings } from '#settings';
import { notifyPage } from '../ipc/notifyPage.ts';
import type { ChosenItem, Menu, Platform, PlatformWindow } from '../platform/types.ts';
import { bringForward, type MainWindow } from '../windows/mainWindow.ts';

type Desktop = Pick<Platform, 'isPackaged' | 'setMenu' | 'windows'>;

const editMenu: Menu = {
  label: 'Edit',
  items: [
    { standard: 'undo' },
    { standard: 'redo' },
    'separator',
    { standard: 'cut' },
    { standard: 'copy' },
    { standard: 'paste' },
    { standard: 'selectAll' },
  ],
};

/** macOS has a menu bar for every application; elsewhere only a development run needs one. */
export function configureApplicationMenu(platform: Desktop, mainWindow: MainWindow, system = process.platform): void {
  const isMac = system === 'darwin';
  const development = platform.isPackaged ? [] : [developerMenu(mainWindow, isMac)];
  if (isMac) platform.setMenu([...workspaceMenus(platform, mainWindow), editMenu, windowMenu(platform, mainWindow), ...development]);
  else platform.setMenu(platform.isPackaged ? null : [editMenu, ...development]);
}

/** The window comes forward first, as the menu can be used while another application is active. */
function sendToolbarMenuAction(platform: Desktop, mainWindow: MainWindow, action: ToolbarAction): void {
  const window = getMenuTargetWindow(platform, mainWindow);
  if (!window) return;
  bringForward(window);
  notifyPage(window.page, 'app-menu:toolbar-action', action);
}

function getMenuTargetWindow(platform: Desktop, mainWindow: MainWindow): PlatformWindow | undefined {
  const windows = platform.windows().filter((window) => !window.isDestroyed());
  return mainWindow.current ?? windows.find((window) => window.isFocused()) ?? windows[0];
}

function workspaceMenus(platform: Desktop, mainWindow: MainWindow): Menu[] {
  const { appName } = settings;
  const item = (label: string, action: ToolbarAction, keys?: string): ChosenItem => ({
    label,
    keys,
    choose: () => sendToolbarMenuAction(platform, mainWindow, action),
  });
  return [
    {
      label: appName,
      items: [
        item(`About ${appName}`, 'about'),
        item('Settings...', 'settings', 'Command+O'),
        'separator',
        { standard: 'hide', label: `Hide ${appName}` },
        { standard: 'hideOthers', label: 'Hide Others' },
        { standard: 'showAll', label: 'Show All' },
        'separator',
        { standard: 'quit', label: `Quit ${appName}` },
      ],
    },
    {
      label: 'Menu',
      items: [
        item('Financial Audit', 'recentChanges', 'Command+E'),
        item('Monthly Report', 'monthlyReport', 'Command+J'),
        // The workspace previews guides while these keys are held.
        { ...item('Documentation', 'documentation', 'Command+D'), isUnclaimed: true },
        item('Help', 'help', 'Command+K'),
        item('Bug Report', 'bugReport', 'Command+P'),
        item('Settings', 'settings'),
        'separator',
        item('Log Out', 'logout'),
      ],
    },
  ];
}

function windowMenu(platform: Desktop, mainWindow: MainWindow): Menu {
  return {
    label: 'Window',
    items: [
      { label: 'Minimise', keys: 'Command+M', choose: () => getMenuTargetWindow(platform, mainWindow)?.minimise() },
      'separator',
      { standard: 'bringAllToFront' },
    ],
  };
}

function developerMenu(mainWindow: MainWindow, isMac: boolean): Menu {
  return {
    label: 'Developer',
    items: [
      {
        label: 'Toggle Developer Tools',
        keys: isMac ? 'Alt+Command+I' : 'Control+Shift+I',
        choose: () => mainWindow.current?.page.toggleDeveloperTools(),
      },
      {
        label: 'Inspect Element',
        keys: isMac ? 'Alt+Command+C' : 'Control+Shift+C',
        choose: () => mainWindow.current?.page.inspectCentre(),
      },
      'separator',
      { label: 'Reload', keys: 'Alt+Shift+R', choose: () => mainWindow.refreshLumeto() },
    ],
  };
}
