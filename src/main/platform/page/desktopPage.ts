import type { BridgeTransport } from '#bridge/channels';
import type { FromPage } from '../wire.ts';
import { excuseAddresses } from './addresses.ts';
import { leaveOutBrowserHabits, refuseUnseenMoves } from './browserHabits.ts';
import { ClaimedKeys } from './claimedKeys.ts';
import { reportContextMenus } from './contextMenu.ts';
import { Edges } from './edges.ts';
import { PointerHold } from './pointerHold.ts';
import { Transport } from './transport.ts';
import { WordAtCaret } from './wordAtCaret.ts';

/** Set around this script by the desktop: see `pageScript.ts`. */
declare const desktop: {
  /** Global name of the one function that reaches the desktop. */
  binding: string;
  /** Name of the event that carries the desktop's answers; nobody can guess it. */
  answers: string;
  isDevelopment: boolean;
  /** Somebody else's page: it has no bridge, and no menu of its own. */
  isGuest: boolean;
  openBridge(transport: BridgeTransport): void;
};

const scope = globalThis as unknown as Record<string, (text: string) => void>;
const postText = scope[desktop.binding];
delete scope[desktop.binding];

// `window.top` can't be replaced by a page. Frames inside the page get no bridge.
if (window === window.top && postText) connect((message) => postText(JSON.stringify(message)));

function connect(post: (message: FromPage) => void): void {
  refuseUnseenMoves();
  const keys = new ClaimedKeys(post);
  if (!desktop.isDevelopment) leaveOutBrowserHabits();
  const wordAtCaret = new WordAtCaret();
  if (!desktop.isGuest) {
    reportContextMenus(post, wordAtCaret);
    excuseAddresses();
  }
  const hold = new PointerHold();
  const edges = new Edges(post, hold);
  const transport = new Transport(post, hold, desktop.answers, (message) => {
    if (message.kind === 'claims') keys.claim(message.claims);
    else if (message.kind === 'replace-word') wordAtCaret.replace(message.text);
    else edges.isResizable = message.isResizable;
  });

  for (const name of ['focus', 'blur'] as const) addEventListener(name, () => post({ kind: 'focus', focused: document.hasFocus() }));
  (screen as unknown as Partial<EventTarget>).addEventListener?.('change', () => post({ kind: 'displays' }));
  const darkSystem = matchMedia('(prefers-color-scheme: dark)');
  darkSystem.addEventListener('change', () => post({ kind: 'theme', dark: darkSystem.matches }));

  desktop.openBridge({
    invoke: (...call) => transport.invoke(...call),
    send: (...call) => transport.send(...call),
    on: (...registration) => transport.on(...registration),
  });
}
