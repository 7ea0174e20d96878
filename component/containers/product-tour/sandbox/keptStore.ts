type Members = Record<string, unknown>;

interface KeptMember {
  value: unknown;
  /** What the value itself holds: others keep hold of the groups of a store, so they stay the same objects. */
  group?: KeptStore;
}

/** All that a store holds, kept aside while examples take its place. Members that are added to a store later come along by themselves. */
export class KeptStore {
  readonly #members = new Map<string, KeptMember>();

  constructor(
    private readonly store: object,
    depth = 2,
  ) {
    for (const [name, value] of Object.entries(store)) {
      const group = depth > 1 && isGroup(value) ? new KeptStore(value, depth - 1) : undefined;
      if (group || !isComputed(store, name)) this.#members.set(name, { value, group });
    }
  }

  /** What no example has replaced is shown as a copy, or a change inside it would outlast the tour. */
  copyTheRest(): void {
    const store = this.store as Members;
    for (const [name, { value, group }] of this.#members) {
      if (store[name] !== value) continue;
      if (group) group.copyTheRest();
      else if (typeof value === 'object') store[name] = structuredClone(value);
    }
  }

  giveBack(): void {
    const store = this.store as Members;
    for (const name of Object.keys(store)) if (!this.#members.has(name) && !isComputed(store, name)) delete store[name];
    for (const [name, { value, group }] of this.#members) {
      if (!isComputed(store, name)) store[name] = value;
      group?.giveBack();
    }
  }
}

function isGroup(value: unknown): value is object {
  return value !== null && typeof value === 'object' && Object.getPrototypeOf(value) === Object.prototype;
}

function isComputed(store: object, name: string): boolean {
  return Object.getOwnPropertyDescriptor(store, name)?.get !== undefined;
}
