import { settings } from '#settings';
import type { LocalServer, Rectangle } from '../../types.ts';

export interface BrowserOptions {
  profileFolder: string;
  firstPage: string;
  bounds: Rectangle;
  spelling: { isEnabled: boolean; languages: readonly string[] };
  headless: boolean;
  localServer: LocalServer | null;
  devToolsPort: string | undefined;
}

/** Chromium's own extras that a single application window has no use for. */
const UNUSED_FEATURES = [
  // Otherwise the page's requests to the server on this computer wait for a permission prompt for ever.
  'LocalNetworkAccessChecks',
  'MediaRouter',
  'OptimizationHints',
  // Another process, started beside the first page for a next site that never comes.
  'SpareRendererForSitePerProcess',
  'Translate',
  // Windows checks only in the languages that are installed there; the browser's own checker has our dictionary.
  'WinUseBrowserSpellChecker',
];

export function windowFlags({ bounds, firstPage, profileFolder, headless }: BrowserOptions): string[] {
  return [
    `--app=${firstPage}`,
    `--window-size=${bounds.width},${bounds.height}`,
    `--window-position=${bounds.x},${bounds.y}`,
    `--user-data-dir=${profileFolder}`,
    // Without it a bar about the other switches covers part of the page.
    '--test-type',
    // On a full disk the browser would complain in a box of its own; the page says it better.
    '--noerrdialogs',
    // Through X a window can be placed and do without its title bar, also where Wayland is at home.
    ...(process.platform === 'linux' && !headless ? [`--ozone-platform=${process.env.DISPLAY ? 'x11' : 'wayland'}`] : []),
    ...(process.platform === 'linux' && process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ];
}

export function launchFlags(options: BrowserOptions): string[] {
  const { headless, localServer } = options;
  return [
    ...windowFlags(options),
    `--class=${settings.appName}`,
    `--disable-features=${UNUSED_FEATURES.join(',')}`,
    // So that a word of the user's own loses its underline at once.
    '--enable-blink-features=SpellCheckCustomDictionaryAPI',
    '--remote-debugging-pipe',
    '--block-new-web-contents',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-default-apps',
    '--disable-extensions',
    '--disable-sync',
    '--no-default-browser-check',
    '--no-first-run',
    '--password-store=basic',
    `--host-resolver-rules=${resolverRules(localServer)}`,
    ...(localServer ? [`--ignore-certificate-errors-spki-list=${localServer.keyFingerprint}`] : []),
    ...(headless ? ['--headless=new', `--screen-info={${screenSize()}}`] : []),
    ...(options.devToolsPort ? [`--remote-debugging-port=${options.devToolsPort}`] : []),
  ];
}

/** The page's own host is answered by the desktop alone: whatever slips past it finds nothing. */
function resolverRules(server: LocalServer | null): string {
  const served = server?.hosts.map((host) => `MAP ${host}:443 ${server.address}:${server.port}`) ?? [];
  return [`MAP ${settings.pageHost} ~NOTFOUND`, ...served].join(', ');
}

function screenSize(): string {
  return /^\d+x\d+$/.test(process.env.LUMETO_SIZE ?? '') ? process.env.LUMETO_SIZE! : '1440x900';
}
