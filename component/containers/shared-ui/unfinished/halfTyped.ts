import { getStored, sessionStore } from '#core/state/storage';
import { isRecord, parseJson } from '#domain/json';

/** A form that is as it was after a tour, and after the page has started anew. */
interface Form<Typed> {
  /** What is half typed; nothing while the form is closed, and nothing that has been sent. */
  read(): Typed | undefined;
  /** Opens the form with it, once all that can be chosen there is on offer again. */
  putBack(typed: Typed): unknown;
  /** For a tour, which shows others' money behind it. */
  close?(): unknown;
}

const key = 'lumeto:half-typed';
const forms = new Map<string, Form<unknown>>();
/** From before the page started, or a tour did, by the names of forms that haven't asked for theirs. */
let waiting: Record<string, unknown> = {};
let isInterrupted = true;

function read(): Record<string, unknown> {
  if (isInterrupted) return waiting;
  const typed = [...forms].map(([name, form]) => [name, form.read()] as const).filter(([, each]) => each !== undefined);
  return { ...waiting, ...Object.fromEntries(typed) };
}

async function putBack(name: string): Promise<void> {
  const { [name]: typed, ...others } = waiting;
  if (isInterrupted || typed === undefined) return;
  waiting = others;
  try {
    await forms.get(name)!.putBack(typed);
  } catch (failure) {
    console.warn(`What was half typed could not be put back: ${name}`, failure);
  }
}

/**
 * What is half typed lasts as long as its form stands open: over tours and new starts of the page. It belongs to its user,
 * and goes with the form, with a sign-out and with the window. Nothing else keeps it, and no form opens by itself later.
 */
export const HalfTyped = {
  /** For a form that can be filled from now on. */
  keep<Typed>(name: string, form: Form<Typed>): void {
    forms.set(name, form as Form<unknown>);
    void putBack(name);
  },

  /** Of whoever has signed in. */
  begin(): void {
    const stored = parseJson(sessionStore().getItem(key) ?? '');
    sessionStore().removeItem(key);
    waiting = isRecord(stored) && stored.userId === getStored('userId') && isRecord(stored.typed) ? stored.typed : {};
    window.addEventListener('pagehide', HalfTyped.write);
  },

  write(): void {
    const userId = getStored('userId');
    // Nobody is signed in any more.
    if (userId) sessionStore().setItem(key, JSON.stringify({ userId, typed: read() }));
  },

  /** All forms close. */
  interrupt(): void {
    waiting = read();
    isInterrupted = true;
    for (const form of forms.values()) form.close?.();
  },

  goOn(): void {
    isInterrupted = false;
    for (const name of forms.keys()) void putBack(name);
  },
};
