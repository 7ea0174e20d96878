import type { LedgerEntry } from '#domain/ledger/entry';

/** A row's place among the rows of its day. It outlives the row's object: every reload brings new ones. */
interface OrderToken {
  readonly order: number;
  /** The last round in which a row took it. */
  round: number;
}

/**
 * Keeps rows of one day in the order in which they were first seen, whatever
 * order the server sends them in.
 */
export class SessionTransactionOrder {
  readonly #tokens = new WeakMap<LedgerEntry, OrderToken>();
  readonly #byIdentity = new Map<string, OrderToken>();
  /** Of rows that had no id yet: the server's copy is known by what it says. */
  readonly #bySignature = new Map<string, OrderToken[]>();
  #nextOrder = 0;
  #round = 0;

  observe(entries: readonly LedgerEntry[]): void {
    const round = ++this.#round;
    const claim = (token: OrderToken | undefined): OrderToken | undefined => {
      if (!token || token.round === round) return undefined;
      token.round = round;
      return token;
    };
    const open: LedgerEntry[] = [];
    for (const entry of entries) if (!claim(this.#tokens.get(entry))) open.push(entry);
    const unknown = open.filter((entry) => {
      const keys = identityKeys(entry);
      const known = keys.map((key) => this.#byIdentity.get(key)).find((token) => token && token.round !== round);
      const token = claim(known) ?? this.#findSigned(entry, claim);
      if (token) this.#bind(entry, token, keys);
      return !token;
    });
    for (const entry of unknown) this.#bind(entry, { order: this.#nextOrder++, round }, identityKeys(entry));
  }

  /** For two rows of one day that were observed. */
  compare(first: LedgerEntry, second: LedgerEntry): number {
    const a = this.#tokens.get(first);
    const b = this.#tokens.get(second);
    if (a && b) return a.order - b.order;
    return a ? -1 : 1;
  }

  /** A row has learnt its id; the server's copy will take the same place. False for a row that was never seen. */
  confirmIdentity(entry: LedgerEntry): boolean {
    const token = this.#tokens.get(entry);
    if (token) for (const key of identityKeys(entry)) this.#byIdentity.set(key, token);
    return token !== undefined;
  }

  #findSigned(entry: LedgerEntry, claim: (token: OrderToken) => OrderToken | undefined): OrderToken | undefined {
    if (this.#bySignature.size === 0) return undefined;
    return this.#bySignature.get(signatureOf(entry))?.find(claim);
  }

  #bind(entry: LedgerEntry, token: OrderToken, keys: readonly string[]): void {
    this.#tokens.set(entry, token);
    for (const key of keys) this.#byIdentity.set(key, token);
    if (keys.length > 0) return;
    const signature = signatureOf(entry);
    const tokens = this.#bySignature.get(signature) ?? [];
    if (!tokens.includes(token)) this.#bySignature.set(signature, [...tokens, token]);
  }
}

function identityKeys(entry: LedgerEntry): string[] {
  const { ledger, bankImport, lumetoBankTransaction } = entry;
  const id = entry.id || entry.rowId;
  const importId = bankImport?.bankImportId || lumetoBankTransaction?.bankImportId || entry.bankImportId || entry.bank_import_id;
  const keys = id ? [`row:${ledger}:${id}`] : [];
  if (importId) keys.push(`bank:${ledger}:${importId.trim().toLowerCase()}`);
  return keys;
}

function signatureOf({ ledger, date, amount, name, description, category, card, region, action, sinkingFund }: LedgerEntry): string {
  const texts = [ledger, date, name, description, category, card, region, action, sinkingFund];
  return JSON.stringify([
    Number(amount).toFixed(8),
    ...texts.map((text) =>
      String(text ?? '')
        .trim()
        .toLowerCase(),
    ),
  ]);
}
