import type { LumetoService } from '#core/service/lumetoService';
import { readFresh } from '#core/state/fresh';
import type { BankReviewRow } from '#domain/bankRecords';
import { countReview, type BankAccount } from '#domain/banks';
import { RecordPages, type ReviewFilter } from './recordPages';
import { RateLimited, requestError } from './requestError';

interface Hooks {
  /** What is read along with the accounts. It deals with its own failures. */
  readOthers: () => Promise<unknown>;
  /** Something here says something else than before. */
  onChange: () => void;
}

/** What the user's banks have reported: their accounts, and the records that the review and the history list. */
export class BankActivity {
  accounts: readonly BankAccount[] = [];
  filter: ReviewFilter = 'needs_review';
  /** Why the last reading failed. */
  loadError = '';
  #accountId = '';
  #lists = new Map<string, RecordPages>();
  #reading: Promise<void> | null = null;
  #isAskedAgain = false;

  constructor(
    private readonly lumetoService: LumetoService,
    private readonly hooks: Hooks,
  ) {}

  /** Empty for all accounts. */
  get accountId(): string {
    return this.#accountId;
  }

  get list(): RecordPages {
    return this.#listOf(this.filter);
  }

  get chosenAccounts(): readonly BankAccount[] {
    return this.#accountId ? this.accounts.filter(({ accountId }) => accountId === this.#accountId) : this.accounts;
  }

  find(id: string): BankReviewRow | undefined {
    for (const list of this.#lists.values()) {
      const found = list.find(id);
      if (found) return found;
    }
    return undefined;
  }

  /** How many records a tab lists. */
  count(filter: ReviewFilter): number {
    const list = this.#listOf(filter);
    if (list.isRead && !list.hasMore && !list.isStale) return list.shown.length;
    if (filter === 'needs_review') return countReview(this.chosenAccounts);
    const listed = ({ counts }: BankAccount) =>
      Object.entries(counts).reduce((sum, [state, count]) => sum + (state === 'superseded' ? 0 : Number(count) || 0), 0);
    return this.chosenAccounts.reduce((sum, account) => sum + listed(account), 0);
  }

  /** Of several callers at a time, all hear when the newest state is there. */
  async refresh({ rejectOnError = false } = {}): Promise<void> {
    if (this.#reading) this.#isAskedAgain = true;
    this.#reading ??= this.#readUntilCurrent();
    await this.#reading.catch((failure) => {
      if (rejectOnError) throw failure;
    });
  }

  /** Shows another tab or account: what is known of it at once, then what is new. */
  async show({ filter = this.filter, accountId = this.#accountId }: { filter?: ReviewFilter; accountId?: string }): Promise<void> {
    this.filter = filter;
    this.#accountId = accountId;
    this.hooks.onChange();
    if (this.list.isStale) await this.#attempt(() => this.list.read()).catch(() => {});
  }

  async readMore(): Promise<void> {
    const { list } = this;
    const isNews = await list.readMore().catch(() => false);
    if (isNews && list === this.list) this.hooks.onChange();
  }

  /** What a decision has made of records. */
  replace(records: readonly BankReviewRow[]): void {
    // What is being read may count them already.
    if (this.#reading) this.#isAskedAgain = true;
    else for (const record of records) this.#recount(record);
    for (const list of this.#lists.values()) if (list.isRead) list.replace(records);
    this.hooks.onChange();
  }

  forget(): void {
    this.accounts = [];
    this.#lists = new Map();
    this.#accountId = '';
    this.filter = 'needs_review';
    this.loadError = '';
  }

  #listOf(filter: ReviewFilter): RecordPages {
    const key = `${filter}:${this.#accountId}`;
    const list = this.#lists.get(key) ?? new RecordPages(this.lumetoService, filter, this.#accountId);
    this.#lists.set(key, list);
    return list;
  }

  async #readUntilCurrent(): Promise<void> {
    let failure: unknown;
    do {
      this.#isAskedAgain = false;
      failure = await this.#attempt(() => this.#readAll()).then(
        () => undefined,
        (reason) => reason as unknown,
      );
    } while (this.#isAskedAgain);
    this.#reading = null;
    if (failure !== undefined) throw failure;
  }

  async #readAll(): Promise<void> {
    const status = readFresh(['bankSync'], () => this.lumetoService.getBankSyncStatus({ groupSettlements: true }));
    const [reply] = await Promise.all([status, this.hooks.readOthers()]);
    if (!reply?.success || !Array.isArray(reply.accounts)) throw requestError(reply);
    // Of a bank that was removed only the rules for its payments are left.
    this.accounts = reply.accounts.filter(({ connectionEndsAt }) => connectionEndsAt !== null);
    if (this.chosenAccounts.length === 0) this.#accountId = '';
    for (const list of this.#lists.values()) list.isStale = true;
    await this.list.read();
  }

  /** What was read before stays on show when it fails. */
  async #attempt(read: () => Promise<void>): Promise<void> {
    try {
      await read();
      this.loadError = '';
    } catch (failure) {
      this.loadError =
        failure instanceof RateLimited
          ? 'Bank Activity is temporarily rate limited. Wait a moment, then retry.'
          : 'Bank Activity could not be loaded. Try again shortly.';
      throw failure;
    } finally {
      this.hooks.onChange();
    }
  }

  #recount({ accountId, lumetoBankTransaction: { bankImportId, importState } }: BankReviewRow): void {
    const before = this.find(bankImportId)?.lumetoBankTransaction.importState;
    if (!before || before === importState) return;
    this.accounts = this.accounts.map((account) => {
      if (account.accountId !== accountId) return account;
      const { [before]: left = 0, [importState]: joined = 0 } = account.counts;
      return { ...account, counts: { ...account.counts, [before]: Math.max(0, left - 1), [importState]: joined + 1 } };
    });
  }
}
