import { changeLedger, type LedgerChange } from '#core/ledger/changeLedger';
import type { LedgerListName } from '#core/ledger/ledgerLists';
import { pause } from '#core/motion/motion';
import type { ReplyTo } from '#core/service/contractClient';
import type { LumetoService } from '#core/service/lumetoService';
import type { BodyOf } from '#domain/api/contract';
import type { ApiReply } from '#domain/reply';

type Kind = 'spending' | 'income' | 'credit' | 'restEasy' | 'loan/repayments';
type Reply<Of extends Kind> = ReplyTo<`POST /insert/${Of}`>;
type Body<Of extends Kind> = Omit<BodyOf<`POST /insert/${Of}`>, 'entryKey'>;
type Change<Of extends Kind, Name extends LedgerListName> = Omit<LedgerChange<Name, Reply<Of>>, 'send'>;

const pauseMs = 1000;
/** The change itself gives up a little later. */
const patienceMs = 10_000;
/** What is the same after that is another payment, such as the day's second coffee. */
const sameEntryMs = 300_000;

interface SentEntry {
  entryKey: string;
  since: number;
}

/** Entries by what was typed, for the next start of the workspace. */
export interface KeptSending {
  onTheirWay: [content: string, SentEntry][];
  unanswered: [content: string, SentEntry][];
}

/** What says which entry it is. */
interface KeptBody {
  name?: string;
  card?: string;
  amount: number;
}

/** Also tells the time that has passed between two starts. */
const now = () => performance.timeOrigin + performance.now();
const isRecent = ({ since }: SentEntry) => now() - since < sameEntryMs;

/** Stores what a person typed, each entry once, however often it has to be sent. */
export class NewEntries {
  /** The same may be meant twice. */
  readonly #onTheirWay = new Set<[content: string, SentEntry]>();
  /** Entries whose answer never came: added again, they are the same payment. */
  readonly #unanswered = new Map<string, SentEntry>();

  constructor(private readonly lumetoService: LumetoService) {}

  async add<Of extends Kind, Name extends LedgerListName = 'transactions'>(
    kind: Of,
    body: Body<Of>,
    change: Change<Of, Name>,
  ): Promise<ApiReply> {
    const content = JSON.stringify([kind, body]);
    const before = this.#unanswered.get(content);
    this.#unanswered.delete(content);
    const entryKey = before && isRecent(before) ? before.entryKey : crypto.randomUUID();
    const sent: [string, SentEntry] = [content, { entryKey, since: now() }];
    this.#onTheirWay.add(sent);
    let isAnswered = false;
    const send = async (): Promise<Reply<Of>> => {
      const reply = await untilAnswered(() =>
        this.lumetoService.insert({ ...body, entryKey } as BodyOf<`POST /insert/${Of}`> & object, kind),
      );
      isAnswered = true;
      return reply;
    };
    const reply = await changeLedger<Reply<Of>, Name>({ ...change, send });
    this.#onTheirWay.delete(sent);
    if (!isAnswered) this.#unanswered.set(content, { entryKey, since: now() });
    return reply;
  }

  keep(): KeptSending | undefined {
    const unanswered = [...this.#unanswered].filter(([, sent]) => isRecent(sent));
    return this.#onTheirWay.size + unanswered.length > 0 ? { onTheirWay: [...this.#onTheirWay], unanswered } : undefined;
  }

  /** Nobody has heard what became of the entries that were on their way: they are sent again, as the same payments. */
  goOn({ onTheirWay, unanswered }: KeptSending, changeFor: (body: KeptBody) => Change<Kind, 'transactions'>): void {
    for (const [content, sent] of unanswered) this.#unanswered.set(content, sent);
    for (const [content, { entryKey }] of onTheirWay) {
      const [kind, body] = JSON.parse(content) as [Kind, Body<Kind> & KeptBody];
      this.#unanswered.set(content, { entryKey, since: now() });
      void this.add(kind, body, changeFor(body));
    }
  }
}

/** A lost connection says nothing of what the server did: only asking again does. */
async function untilAnswered<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  const start = performance.now();
  for (;;) {
    try {
      return await ask();
    } catch (failure) {
      if (performance.now() - start > patienceMs) throw failure;
      await pause(pauseMs);
    }
  }
}
