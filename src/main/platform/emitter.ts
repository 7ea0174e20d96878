/*
 * Keeps a set of listeners under each event name, and emit calls them one after the other in the
 * order they were added. Whoever listens gets a function that ends just that registration.
 */
import type { Events, Unsubscribe } from './types.ts';

type Listener = (value: never) => void;

export class Emitter<Values> implements Events<Values> {
  private readonly listeners = new Map<keyof Values, Set<Listener>>();

  on<Name extends keyof Values>(name: Name, listener: (value: Values[Name]) => void): Unsubscribe {
    // A wrapper for each registration: the same function added twice is called twice and removed
    // one at a time.
    const own: Listener = (value) => listener(value);
    const listeners = this.listeners.get(name) ?? new Set();
    this.listeners.set(name, listeners.add(own));
    return () => void listeners.delete(own);
  }

  once<Name extends keyof Values>(name: Name, listener: (value: Values[Name]) => void): Unsubscribe {
    const stop = this.on(name, (value) => {
      // Stops first, so that a listener that emits the same event isn't called again.
      stop();
      listener(value);
    });
    return stop;
  }

  emit<Name extends keyof Values>(name: Name, ...[value]: Values[Name] extends void ? [] : [Values[Name]]): void {
    // Goes through a copy: a listener added meanwhile waits for the next event.
    for (const listener of [...(this.listeners.get(name) ?? [])]) {
      try {
        listener(value as never);
      } catch (error) {
        // One that throws doesn't keep the event from the others.
        console.error(`A listener of "${String(name)}" failed:`, error);
      }
    }
  }
}
