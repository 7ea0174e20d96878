/**
 * What each topic carries. The module that emits a topic or sets a keyed value
 * names its payload here by declaration merging:
 *
 *     declare module '#core/eventBus' {
 *       interface Topics { 'Loans:Change': LoanRecord }
 *     }
 *
 * Topics without a payload are declared `void`. Undeclared topics pass as well,
 * with the payload type the handler states.
 */
// oxlint-disable-next-line typescript/no-empty-interface
export interface Topics {}

type Declared = Extract<keyof Topics, string>;
type Undeclared<K extends string> = K extends Declared ? never : K;
type PayloadArguments<T> = undefined extends T ? [payload?: T] : [payload: T];

/** Takes the topic's payload; what it returns matters to `emitAsync` only. */
export type Handler<T = unknown> = (payload: T) => unknown;
export type Remover = () => void;

const handlersByTopic = new Map<string, readonly Handler[]>();
const data: Record<string, unknown> = Object.create(null);

function subscribe<K extends Declared>(topic: K, handler: Handler<Topics[K]>): Remover;
function subscribe<K extends string, T = unknown>(topic: Undeclared<K>, handler: Handler<T>): Remover;
function subscribe(topic: string, handler: Handler<never>): Remover {
  // Lists are replaced, never changed, so a running emit keeps the one it started with.
  handlersByTopic.set(topic, [...(handlersByTopic.get(topic) ?? []), handler as Handler]);
  return () => unsubscribe(topic, handler);
}

function unsubscribe(topic: string, handler: Handler<never>): void {
  const remaining = handlersByTopic.get(topic)?.filter((one) => one !== handler);
  if (remaining?.length) handlersByTopic.set(topic, remaining);
  else handlersByTopic.delete(topic);
}

function batchSubscribe<T = unknown>(topics: string | readonly string[], handler: Handler<T>): Remover {
  const names = typeof topics === 'string' ? topics.split(/[\s,]+/).filter(Boolean) : topics;
  const removers = names.map((name) => subscribe<string, T>(name, handler));
  return () => removers.forEach((remove) => remove());
}

function emit<K extends Declared>(topic: K, ...payload: PayloadArguments<Topics[K]>): void;
function emit<K extends string>(topic: Undeclared<K>, payload?: unknown): void;
function emit(topic: string, payload?: unknown): void {
  for (const handler of handlersByTopic.get(topic) ?? []) handler(payload);
}

function emitAsync<K extends Declared>(topic: K, ...payload: PayloadArguments<Topics[K]>): Promise<unknown[]>;
function emitAsync<K extends string>(topic: Undeclared<K>, payload?: unknown): Promise<unknown[]>;
async function emitAsync(topic: string, payload?: unknown): Promise<unknown[]> {
  return Promise.all((handlersByTopic.get(topic) ?? []).map((handler) => handler(payload)));
}

function set<K extends Declared>(key: K, value: Topics[K]): void;
function set<K extends string>(key: Undeclared<K>, value: unknown): void;
function set(key: string, value: unknown): void {
  data[key] = value;
  emit(key, value);
}

function get<K extends Declared>(key: K): Topics[K] | undefined;
function get<K extends string>(key: Undeclared<K>): unknown;
function get(key: string): unknown {
  return data[key];
}

/**
 * The page's one message hub. Keys and topics share their names: a value set
 * under a key reaches the subscribers of the topic with the same name.
 */
export const EventBus = { data, subscribe, unsubscribe, batchSubscribe, emit, emitAsync, set, get };
