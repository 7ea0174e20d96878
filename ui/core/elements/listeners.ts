type PageEvents = HTMLElementEventMap & DocumentEventMap & WindowEventMap;

export type EventOf<T extends string> = T extends keyof PageEvents ? PageEvents[T] : Event;

/** Declared as a method, so that a handler may name the exact kind of event it expects. */
export type EventHandler<E extends Event = Event> = { handle(event: E): unknown }['handle'];

interface Registration {
  listener: EventListener;
  options?: AddEventListenerOptions;
}

/** Listeners by target, event type and key: registering a key again replaces its listener. */
export class KeyedListeners {
  readonly #byTarget = new WeakMap<EventTarget, Map<string, Registration>>();

  upsert(target: EventTarget, type: string, key: string, listener: EventListener, options?: AddEventListenerOptions): void {
    this.remove(target, type, key);
    target.addEventListener(type, listener, options);
    const registered = this.#byTarget.get(target) ?? new Map<string, Registration>();
    registered.set(`${type}::${key}`, { listener, options });
    this.#byTarget.set(target, registered);
  }

  remove(target: EventTarget, type: string, key: string): void {
    const registered = this.#byTarget.get(target);
    const registration = registered?.get(`${type}::${key}`);
    if (!registration) return;
    target.removeEventListener(type, registration.listener, registration.options);
    registered?.delete(`${type}::${key}`);
  }
}

export interface EventOptions extends AddEventListenerOptions {
  /** Only events of this key, such as "Escape". */
  key?: string;
}

const listeners = new KeyedListeners();
const filteredName = (name: string, key = 'any') => `${name}::${key}`;

function upsertListener<T extends string>(
  target: EventTarget | null | undefined,
  type: T,
  name: string,
  listener: EventHandler<EventOf<T>>,
  options?: AddEventListenerOptions,
): void {
  if (target) listeners.upsert(target, type, name, listener as EventListener, options);
}

/**
 * The page's listeners. Each has a name of its own on its target, given where it
 * is registered, so that a container may attach its listeners again and again.
 */
export const ListenerRegistry = {
  upsertListener,

  onEvent<T extends string>(
    target: EventTarget | null | undefined,
    type: T,
    name: string,
    handler: EventHandler<EventOf<T>>,
    { key, ...options }: EventOptions = {},
  ): void {
    if (!target) return;
    const listener = (event: Event) => {
      if (key === undefined || (event as KeyboardEvent).key === key) handler(event as EventOf<T>);
    };
    listeners.upsert(target, type, filteredName(name, key), listener, options);
  },

  /** Takes the key that the handler was registered for, if any. */
  offEvent(target: EventTarget | null | undefined, type: string, name: string, key?: string): void {
    if (target) listeners.remove(target, type, filteredName(name, key));
  },

  /** Registers the handler itself, without a filter between it and the event. */
  onEventDo: upsertListener,

  offEventDo(target: EventTarget | null | undefined, type: string, name: string): void {
    if (target) listeners.remove(target, type, name);
  },
};
