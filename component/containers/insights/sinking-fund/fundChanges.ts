import { EventBus } from '#core/eventBus';
import { confirmFigures, moveIntoFunds } from '#core/ledger/figures';
import { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import type { BodyOf } from '#domain/api/contract';
import { mergeRecords } from '#domain/merge';
import { fromPence, toPence } from '#domain/money';
import type { ApiReply } from '#domain/reply';
import type { SinkingFundsReply } from '#domain/sinkingFunds';
import { lostReply, UNCONFIRMED, type OrLost } from '#core/service/lostAnswer';

export type FundSet = Pick<SinkingFundsReply['sinkingFunds'], 'GOALS' | 'DEPOSITS' | 'COLOUR'>;
type FundEdit = BodyOf<'POST /insert/sinkingFund/edit'>;

interface FundChange {
  change: (funds: FundSet) => FundSet;
  /** How the recent changes tell of it; without, nothing is told. */
  record: { title: string; amount: number };
  /** Heads the reason when it came to nothing. */
  refused: string;
}

export function showFundWarning(title: string, message: string): void {
  EventBus.emit('Notification:Show', { eyebrow: 'Sinking Fund', title, message, tone: 'warning' });
}

/** Changes the user's funds on the page at once, then on the server. */
export class FundChanges {
  readonly #service = new LumetoService();
  /** Its answer replaces the whole set, so other changes wait for it. */
  #edit: Promise<unknown> | null = null;

  /** `draw` shows what the stores hold. */
  constructor(private readonly draw: () => void) {}

  /** A refusal takes back exactly this change: others may be under way. */
  async save({ change, record, refused }: FundChange): Promise<boolean> {
    while (this.#edit) await this.#edit;
    const before = present();
    const after = change(before);
    this.#show(after);
    const answer = this.#service.insert({ funds: after }, 'sinkingFund');
    const reply: OrLost<ApiReply> = await answer.catch((): OrLost<ApiReply> => lostReply);
    if (reply?.success === true) {
      follow(reply);
      tell(record);
    } else {
      this.#show(takeBack(after, before));
      // The person has been told already that nothing can be saved yet.
      if (reply?.code !== 'NOT_LOADED') showFundWarning(reply?.isLost ? UNCONFIRMED : refused, reply?.message || 'Please try again.');
    }
    confirmFigures();
    return reply?.success === true;
  }

  /** The server does it, and answers with all funds. */
  async edit(edit: FundEdit): Promise<OrLost<ApiReply>> {
    const answer = this.#service.insert(edit, 'sinkingFund/edit').catch((): OrLost<ApiReply> => lostReply);
    this.#edit = answer;
    const reply = await answer;
    this.#edit = null;
    if (reply?.success !== true) return { ...reply, success: false };
    const isRenamed = edit.name !== edit.originalName;
    if (isRenamed) {
      const { TRANSACTION } = FinancialState;
      TRANSACTION.LIST = TRANSACTION.LIST.map((row) => (row.sinkingFund === edit.originalName ? { ...row, sinkingFund: edit.name } : row));
      EventBus.emit('SinkingFund:Renamed', { from: edit.originalName, to: edit.name });
    }
    follow(reply, isRenamed ? ['transactions'] : []);
    tell({ title: `Edited sinking fund: ${edit.name}`, amount: edit.target });
    confirmFigures();
    return reply;
  }

  /** What is in the funds isn't free to spend: both change together, so that no money is in two places or in none. */
  #show(funds: FundSet): void {
    const store = FinancialState.SINKING_FUND;
    const held = toPence(store.TOTAL_DEPOSITS);
    Object.assign(store, structuredClone(funds));
    // A record puts names such as "2027" first: the newest fund stands last here too.
    const names = Object.keys(funds.GOALS);
    store.NAMES = [...new Set([...store.NAMES.filter((name) => names.includes(name)), ...names])];
    moveIntoFunds(toPence(store.TOTAL_DEPOSITS) - held);
    this.draw();
  }
}

/** A copy: payments out of a fund change the store itself. */
function present(): FundSet {
  const { GOALS, DEPOSITS, COLOUR } = FinancialState.SINKING_FUND;
  return structuredClone({ GOALS, DEPOSITS, COLOUR });
}

function takeBack(after: FundSet, before: FundSet): FundSet {
  const now = present();
  const addUp = (known?: number, wanted?: number, held?: number) => {
    const isGone = known !== undefined && (wanted === undefined || held === undefined);
    return isGone ? undefined : fromPence(toPence(held ?? 0) + toPence(wanted ?? 0) - toPence(known ?? 0));
  };
  return {
    GOALS: mergeRecords(after.GOALS, before.GOALS, now.GOALS),
    DEPOSITS: mergeRecords(after.DEPOSITS, before.DEPOSITS, now.DEPOSITS, addUp),
    COLOUR: mergeRecords(after.COLOUR, before.COLOUR, now.COLOUR),
  };
}

function follow({ resourceVersions }: ApiReply, resources: string[] = []): void {
  EventBus.emit('Realtime:HydrateRequested', {
    resourceVersions: resourceVersions ?? null,
    appliedResources: ['sinkingFunds'],
    resources,
    source: 'sinking_fund_change',
  });
}

function tell({ title, amount }: FundChange['record']): void {
  EventBus.emit('RecentChanges:Record', { amount, meta: 'Sinking Fund', title });
}
