import { formatMoney } from '#core/amounts';
import { Container } from '#core/containers/container';
import { getDatePart } from '#core/dates';
import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import { refreshVirtualList, VirtualListRegistry } from '#core/lists/virtualListRegistry';
import { formatSignedMoney } from '#core/markup';
import { NumberRoll } from '#core/motion/numberRoll';
import { LumetoService } from '#core/service/lumetoService';
import { Retry } from '#core/service/retry';
import { FinancialState, twelveZeros } from '#core/state/financialState';
import { readFresh } from '#core/state/fresh';
import { isUnread } from '#core/state/storeVersions';
import type { RestEasyMovement } from '#domain/ledger/entry';
import type { RestEasyEngineReply } from '#domain/ledger/replies';
import { fromPence, toPence } from '#domain/money';
import { isWorkspaceRevealed, showHeadline, signColour, unknown, withholdHeadline } from '../headline';
import { showNote, staleNote } from '../panelNote';
import { watchStats } from '../statsLayout';
import { RestEasyTemplates } from './restEasyTemplates';

const headline = { value: 'restEasyReserveValue', currency: 'restEasyReserveCurrency' };
const INTEREST = 'Interest';

const finite = (value: unknown) => (Number.isFinite(Number(value)) ? Number(value) : 0);

/** Money put aside: the reserve and what it earned, and the sinking funds. */
export class RestEasy extends Container {
  static override readonly containerId = 'RestEasy';

  private moneyRevealStarted = isWorkspaceRevealed();
  private isStale = false;
  private readonly lumetoService = new LumetoService();
  private readonly retry = new Retry(() => this.setupRestEasy());

  constructor(private readonly host: HTMLElement) {
    super(host);
    EventBus.subscribe('RestEasy:Change', (change) => (change?.localOnly ? this.renderLocalRestEasy() : this.setupRestEasy()));
    // Purchases paid from a fund move it as well.
    EventBus.batchSubscribe(['SinkingFund:Change', 'Financial:TotalsUpdated', 'Financial:SpendingList'], () => this.renderStats());
    EventBus.subscribe('Loader:RevealStart', () => this.revealMoneyFromZero());
  }

  override async onInit(): Promise<void> {
    watchStats(this.host);
    await this.setupRestEasy();
  }

  override onDestroy(): void {
    this.retry.stop();
  }

  /** Takes over the server's figures, or keeps the last ones and says so. */
  async setupRestEasy(): Promise<void> {
    let isStale = true;
    try {
      const reply = await readFresh(['restEasy'], () => this.lumetoService.getComputedRestEasy());
      isStale = reply?.success !== true;
      if (!isStale) this.applyComputedRestEasy(reply);
    } catch (error) {
      console.error('Failed to refresh Rava Devi data', error);
    }
    this.retry.note(isStale);
    this.isStale = isStale;
    this.renderRestEasyEntries();
  }

  applyComputedRestEasy({ entries, totals, principal, interestByMonth }: Partial<RestEasyEngineReply>): void {
    const store = FinancialState.REST_EASY;
    store.ENTRY = Array.isArray(entries) ? entries : [];
    store.TOTALS = { emergency: finite(totals?.emergency), interest: finite(totals?.interest), reserve: finite(totals?.reserve) };
    store.PRINCIPAL = finite(principal) || finite(totals?.emergency);
    store.INTEREST = Array.isArray(interestByMonth) ? interestByMonth.map(Number) : twelveZeros();
  }

  /** After a change that the server hasn't confirmed yet. */
  renderLocalRestEasy(): void {
    const [byMonth, total] = [twelveZeros(), { emergency: 0, interest: 0 }];
    for (const { amount, name, date } of FinancialState.REST_EASY.ENTRY) {
      const pence = toPence(finite(amount));
      total[name === INTEREST ? 'interest' : 'emergency'] += pence;
      const month = Number(getDatePart(date, 1));
      if (name === INTEREST && month >= 1 && month <= 12) byMonth[month - 1] += pence;
    }
    const store = FinancialState.REST_EASY;
    store.TOTALS = {
      emergency: fromPence(total.emergency),
      interest: fromPence(total.interest),
      reserve: fromPence(total.emergency + total.interest),
    };
    store.PRINCIPAL = fromPence(total.emergency);
    store.INTEREST = byMonth.map(fromPence);
    this.renderRestEasyEntries();
  }

  renderRestEasyEntries(): void {
    const entries = FinancialState.REST_EASY.ENTRY.map((entry, index) => ({ entry, index: index + 1 })).filter(({ entry }) => entry.date);
    VirtualListRegistry.ROW.REST_EASY = {
      length: entries.length + 1,
      markup: (row) => (row === 0 ? RestEasyTemplates.rowHeader() : rowOf(entries[row - 1])),
    };
    refreshVirtualList('REST_EASY');
    this.renderStats();
    EventBus.emit('MainAccount:Change');
  }

  revealMoneyFromZero({ force = false } = {}): void {
    if (this.moneyRevealStarted && !force) return;
    this.moneyRevealStarted = true;
    this.renderStats({ fromZero: true });
  }

  private renderStats({ fromZero = false } = {}): void {
    const { emergency, interest, reserve } = FinancialState.REST_EASY.TOTALS;
    // The realtime coordinator goes on asking for funds that were never read.
    const sinking = isUnread('sinkingFunds') ? undefined : FinancialState.SINKING_FUND.TOTAL_DEPOSITS;
    const small = { emergencyFund: emergency, sinkingFundTotal: sinking, interestEarned: interest };
    for (const [id, amount] of Object.entries(small)) write(id, amount === undefined ? unknown : formatMoney(amount));
    const isStale = this.isStale || sinking === undefined;
    showNote('restEasyNote', isStale ? staleNote('Rava Devi could not be updated', () => void this.setupRestEasy()) : null);

    if (reserve === undefined || sinking === undefined) return withholdHeadline(NumberRoll, headline);
    const held = fromPence(toPence(reserve) + toPence(sinking));
    showHeadline(NumberRoll, headline, this.moneyRevealStarted ? held : 0, { fromZero });
  }
}

function rowOf({ entry, index }: { entry: RestEasyMovement; index: number }) {
  const amount = finite(entry.amount);
  const colour = entry.name === INTEREST ? undefined : signColour(amount);
  return RestEasyTemplates.row({
    colour,
    index,
    name: entry.name ?? '',
    date: entry.date,
    amount: formatSignedMoney(amount),
    list: 'RestEasy',
  });
}
