import { UiElement } from '#core/elements/element';
import { MoneyField } from '#core/elements/moneyField';
import { EventBus } from '#core/eventBus';
import { changeLedger } from '#core/ledger/changeLedger';
import type { LumetoService } from '#core/service/lumetoService';
import { readFresh } from '#core/state/fresh';
import type { BrokerageActivityItem, BrokerageActivityKind, BrokerageActivityReviewRequest } from '#domain/brokerages';
import { changeSource } from '../bankReview/decisions/decisionContext';
import { redrawInPlace } from '../bankReview/redrawInPlace';
import { isReviewable } from './itemState';
import { brokerageSection, usualKind, type BrokerageDraft } from './brokerageTemplates';

const listId = 'brokerageActivityList';
const refreshId = 'brokerageActivityRefresh';
const changed = ['transactions', 'portfolio', 'bankSync'] as const;
/** What a control of a card says, by its data attribute. */
const draftFields = { brokerageCategory: 'category', brokerageKind: 'kind', brokerageAmount: 'amount' } as const;

/** What has happened at the user's brokerages and waits for a word from them. */
export class BrokerageReview {
  rows: readonly BrokerageActivityItem[] = [];
  reviewKey = '';
  total = 0;
  error = '';
  readonly #drafts = new Map<string, BrokerageDraft>();
  #errorRowId = '';
  #isLoading = false;
  #pending = '';
  #nextCursor: string | null = null;
  /** Only the newest reading counts. */
  #reading = 0;

  constructor(
    private readonly lumetoService: LumetoService,
    private readonly onChange: () => void,
  ) {}

  read(): [id: string, draft: BrokerageDraft][] {
    return [...this.#drafts];
  }

  putBack(drafts: readonly [id: string, draft: BrokerageDraft][]): void {
    for (const [id, draft] of drafts) this.#drafts.set(id, draft);
  }

  attachListeners(): void {
    UiElement.onEvent(refreshId, 'click', 'brokerageRefresh', () => (this.#isLoading ? undefined : this.refresh()));
    UiElement.onEvent(listId, 'click', 'brokerageReview', ({ target }) => {
      const button = (target as Element).closest<HTMLElement>('button');
      if (button?.matches('.brokerageActivitySave')) return this.save(button.dataset.brokerageId!);
      if (button?.matches('.brokerageActivityMore')) return this.refresh({ more: true });
      return button?.matches('.brokerageActivityRetry') ? this.refresh() : undefined;
    });
    for (const type of ['input', 'change'])
      UiElement.onEvent(listId, type, 'brokerageDrafts', ({ target }) => this.#keepDraft(target as HTMLInputElement));
  }

  /** Shows what went wrong itself. */
  async refresh({ more = false } = {}): Promise<void> {
    const reading = (this.#reading += 1);
    this.#isLoading = true;
    if (this.rows.length === 0) this.render();
    else this.#showControls();
    try {
      const cursor = more ? (this.#nextCursor ?? '') : '';
      const reply = await readFresh(['bankSync'], () => this.lumetoService.getBrokerageActivity({ cursor }));
      if (reading !== this.#reading) return;
      if (!reply?.success || !Array.isArray(reply.activities)) throw new Error('The activity could not be read.');
      const { activities, nextCursor = null, reviewKey = '', total = NaN } = reply;
      this.rows = more ? [...this.rows, ...activities] : activities;
      this.#nextCursor = nextCursor;
      this.reviewKey = reviewKey;
      this.total = Number.isSafeInteger(total) ? total : this.rows.length;
      for (const { id, fingerprint } of this.rows) if (this.#drafts.get(id)?.fingerprint !== fingerprint) this.#drafts.delete(id);
      // Why a review was refused stands as long as its item does.
      if (!this.rows.some(({ id }) => id === this.#errorRowId)) this.#clearError();
    } catch {
      if (reading !== this.#reading) return;
      this.error = 'Brokerage activity could not be loaded. Refresh to try again.';
      this.#errorRowId = '';
    }
    this.#isLoading = false;
    this.render();
    this.onChange();
  }

  render(): void {
    this.#showControls();
    const list = document.getElementById(listId);
    if (!list) return;
    const section = brokerageSection({
      rows: this.rows,
      drafts: this.#drafts,
      pending: this.#pending,
      error: this.error,
      errorRowId: this.#errorRowId,
      nextCursor: this.#nextCursor,
      isLoading: this.#isLoading,
    });
    const typed = list.querySelector<HTMLInputElement>('.brokerageAmount:focus');
    const typedId = typed?.dataset.brokerageAmount ?? '';
    const goOn = typed && this.#drafts.has(typedId) ? MoneyField.lift(typed) : null;
    redrawInPlace(list, () => {
      new UiElement(list).html(section);
      for (const field of list.querySelectorAll<HTMLInputElement>('.brokerageAmount')) {
        const { brokerageAmount, currency } = field.dataset;
        if (brokerageAmount === typedId) goOn?.(field);
        MoneyField.mark(field, { isSigned: true, currency });
      }
    });
  }

  async save(id: string): Promise<void> {
    const item = this.rows.find((row) => row.id === id);
    const request = item && !this.#pending && isReviewable(item) ? this.#buildRequest(item) : null;
    if (!request) return;
    const place = this.rows.indexOf(item!);
    this.#pending = id;
    this.#clearError();
    this.render();
    let message = '';
    const reply = await changeLedger({
      reads: changed,
      source: changeSource,
      send: () => this.lumetoService.reviewBrokerageActivity(id, request),
      warn: (refused) => (message = refused.message ?? ''),
    });
    this.#pending = '';
    if (reply.success) {
      this.#drafts.delete(id);
      this.rows = this.rows.filter((row) => row.id !== id);
      this.render();
      this.#focusCard(place);
      EventBus.emit('Portfolio:Invalidated', { source: 'brokerage-review' });
      return;
    }
    this.error = message || 'The review could not be saved.';
    this.#errorRowId = id;
    this.render();
    this.#focusCard(place);
  }

  /** The clicked button was off for a while, and lost the focus. */
  #focusCard(place: number): void {
    if (document.activeElement !== document.body) return;
    const { id = '' } = this.rows[place] ?? this.rows.at(-1) ?? {};
    const next = document.querySelector<HTMLElement>(`[data-brokerage-category="${CSS.escape(id)}"]`);
    (next ?? document.getElementById(refreshId))?.focus();
  }

  /** What the user has put into cards stays. */
  forget(): void {
    this.#reading += 1;
    this.rows = [];
    this.total = 0;
    this.reviewKey = '';
    this.error = '';
    this.#isLoading = false;
  }

  #clearError(): void {
    this.error = '';
    this.#errorRowId = '';
  }

  /** Null when the amount can't be taken, which its field says. */
  #buildRequest(item: BrokerageActivityItem): BrokerageActivityReviewRequest | null {
    const { id, fingerprint, applied, isReconciliation } = item;
    const draft = this.#drafts.get(id);
    const usual = item.category || (isReconciliation ? 'Brokerage reconciliation' : '');
    const request = { fingerprint, category: (draft?.category ?? usual).trim() };
    if (applied) return request;
    const kind = (draft?.kind as BrokerageActivityKind | undefined) ?? usualKind(item);
    if (isReconciliation) return { ...request, kind, amount: item.amount ?? '' };
    const field = document.querySelector<HTMLInputElement>(`[data-brokerage-amount="${CSS.escape(id)}"]`);
    const { amount, problem } = MoneyField.read(field);
    if (amount === null) {
      MoneyField.refuse(field, problem ?? 'Enter the amount from your brokerage statement.');
      return null;
    }
    return { ...request, kind, amount: String(amount) };
  }

  #keepDraft(target: HTMLInputElement): void {
    const [name, id] = Object.entries(target.dataset).find(([key]) => key in draftFields) ?? [];
    const item = this.rows.find((row) => row.id === id);
    if (!name || !item) return;
    const field = draftFields[name as keyof typeof draftFields];
    // An amount that can be read is kept as a number: a new field takes it in any region.
    const value = field === 'amount' ? String(MoneyField.read(target).amount ?? target.value) : target.value;
    this.#drafts.set(item.id, { ...this.#drafts.get(item.id), fingerprint: item.fingerprint, [field]: value });
  }

  #showControls(): void {
    const button = document.getElementById(refreshId) as HTMLButtonElement | null;
    if (!button) return;
    button.textContent = this.#isLoading ? 'Refreshing…' : 'Refresh';
    // A reading leaves the focus where it is.
    button.ariaBusy = String(this.#isLoading);
    button.disabled = this.#pending !== '';
  }
}
