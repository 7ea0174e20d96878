/**
 * What each topic carries; the compiler knows no others. Whoever listens to a
 * topic, sends it or keeps a value under its name says so by declaration merging:
 *
 *     declare module '#core/eventBus' {
 *       interface Topics { 'Loans:Change': LoanRecord }
 *     }
 *
 * Topics without a payload are declared `void`. Two areas may declare the same
 * topic, and the compiler names them where they differ.
 */
// oxlint-disable-next-line typescript/no-empty-interface
export interface Topics {}

export type Topic = Extract<keyof Topics, string>;
type Payload<K extends Topic> = Heard<Topics[K]>;
type Heard<T> = T extends void ? undefined : T;
type PayloadArguments<T> = undefined extends T ? [payload?: T] : [payload: T];
/** The topics of one text, split as `batchSubscribe` splits it. */
type Split<Text extends string> = Text extends `${infer First}${' ' | ','}${infer Rest}`
  ? Split<First> | Split<Rest>
  : Text extends ''
    ? never
    : Text;

/** Takes the topic's payload; what it returns matters to `emitAsync` only. */
export type Handler<T = unknown> = (payload: T) => unknown;
export type Remover = () => void;

const handlersByTopic = new Map<string, readonly Handler[]>();
const data: Record<string, unknown> = Object.create(null);

function subscribe<K extends Topic>(topic: K, handler: Handler<Payload<K>>): Remover {
  // Lists are replaced, never changed, so a running emit keeps the one it started with.
  handlersByTopic.set(topic, [...(handlersByTopic.get(topic) ?? []), handler as Handler]);
  return () => unsubscribe(topic, handler);
}

function unsubscribe<K extends Topic>(topic: K, handler: Handler<Payload<K>>): void {
  const remaining = handlersByTopic.get(topic)?.filter((one) => one !== handler);
  if (remaining?.length) handlersByTopic.set(topic, remaining);
  else handlersByTopic.delete(topic);
}

function batchSubscribe<Text extends string>(
  topics: Split<Text> extends Topic ? Text : Topic,
  handler: Handler<Payload<Split<Text> & Topic>>,
): Remover;
function batchSubscribe<K extends Topic>(topics: readonly K[], handler: Handler<Payload<K>>): Remover;
function batchSubscribe(topics: string | readonly Topic[], handler: Handler<never>): Remover {
  const names = typeof topics === 'string' ? (topics.split(/[\s,]+/).filter(Boolean) as Topic[]) : topics;
  const removers = names.map((name) => subscribe(name, handler as Handler));
  return () => removers.forEach((remove) => remove());
}

function emit<K extends Topic>(topic: K, ...[payload]: PayloadArguments<Topics[K]>): void {
  for (const handler of handlersByTopic.get(topic) ?? []) handler(payload);
}

async function emitAsync<K extends Topic>(topic: K, ...[payload]: PayloadArguments<Topics[K]>): Promise<unknown[]> {
  return Promise.all((handlersByTopic.get(topic) ?? []).map((handler) => handler(payload)));
}

function set<K extends Topic>(key: K, value: Topics[K]): void {
  data[key] = value;
  for (const handler of handlersByTopic.get(key) ?? []) handler(value);
}

function get<K extends Topic>(key: K): Topics[K] | undefined {
  return data[key] as Topics[K] | undefined;
}

/**
 * The page's one message hub. Keys and topics share their names: a value set
 * under a key reaches the subscribers of the topic with the same name.
 */
export const EventBus = { data, subscribe, unsubscribe, batchSubscribe, emit, emitAsync, set, get };
