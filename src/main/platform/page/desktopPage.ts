import { PACKED, type BridgeTransport, type FromPage, type ToPage } from '../wire.ts';

/** Set around this script by the desktop: see `pageScript.ts`. */
declare const desktop: {
  /** Global name of the one function that reaches the desktop. */
  binding: string;
  /** Name of the event that carries the desktop's answers; nobody can guess it. */
  answers: string;
  openBridge(transport: BridgeTransport): void;
};

const scope = globalThis as unknown as Record<string, (text: string) => void>;
const postText = scope[desktop.binding];
delete scope[desktop.binding];

// `window.top` can't be replaced by a page. Frames inside the page get no bridge.
if (window === window.top && postText) connect((message) => postText(JSON.stringify(message)));

function connect(post: (message: FromPage) => void): void {
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const listeners = new Map<string, Set<(...values: unknown[]) => void>>();
  let lastId = 0;
  let pointer: [number, number] | undefined;

  const receive = (message: ToPage): void => {
    if (message.kind === 'notice') {
      for (const listener of [...(listeners.get(message.channel) ?? [])]) listener(...message.values);
      return;
    }
    const call = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.kind === 'failure') call?.reject(new Error(message.message));
    else call?.resolve(message.value);
  };
  addEventListener(desktop.answers, (event) => {
    event.stopImmediatePropagation();
    const { detail } = event as CustomEvent<string>;
    if (detail.startsWith(PACKED)) void unpack(detail.slice(PACKED.length)).then(receive);
    else receive(JSON.parse(detail) as ToPage);
  });

  // While a button is held the window may be dragged, so the desktop needs the pointer's place.
  const track = (event: PointerEvent): void => {
    pointer = event.buttons === 0 ? undefined : [event.screenX, event.screenY];
  };
  for (const name of ['pointerdown', 'pointermove', 'pointerup'] as const) addEventListener(name, track, { capture: true, passive: true });

  for (const name of ['focus', 'blur'] as const) addEventListener(name, () => post({ kind: 'focus', focused: document.hasFocus() }));
  (screen as unknown as Partial<EventTarget>).addEventListener?.('change', () => post({ kind: 'displays' }));
  const darkSystem = matchMedia('(prefers-color-scheme: dark)');
  darkSystem.addEventListener('change', () => post({ kind: 'theme', dark: darkSystem.matches }));

  refuseUnseenMoves();

  desktop.openBridge({
    invoke: (channel, ...values) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        waiting.set(id, { resolve, reject });
        post({ kind: 'invoke', id, channel, values, pointer });
      }),
    send: (channel, ...values) => post({ kind: 'send', channel, values, pointer }),
    on: (channel, listener) => {
      const own = (...values: unknown[]): void => listener(...values);
      const others = listeners.get(channel) ?? new Set();
      listeners.set(channel, others.add(own));
      return () => void others.delete(own);
    },
  });
}

async function unpack(text: string): Promise<ToPage> {
  const bytes = Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
  return new Response(new Blob([bytes]).stream().pipeThrough(new DecompressionStream('gzip'))).json();
}

/** The desktop is asked about every request for a document; these moves make none. */
function refuseUnseenMoves(): void {
  const { navigation } = window as unknown as { navigation?: EventTarget };
  navigation?.addEventListener('navigate', (event) => {
    const { destination } = event as Event & { destination: { url: string; sameDocument: boolean } };
    if (!destination.sameDocument && !/^https?:/.test(destination.url)) event.preventDefault();
  });
}
