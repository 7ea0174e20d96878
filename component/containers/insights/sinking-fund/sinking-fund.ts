import { HalfTyped } from '#containers/shared-ui/unfinished/halfTyped';
import { bringLedgerIntoView } from '#containers/transaction-graphs/ledgerInView';
import { formatAmount, formatMoney } from '#core/amounts';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { MoneyField } from '#core/elements/moneyField';
import { UiEvents } from '#core/elements/uiEvents';
import { markInvalid } from '#core/elements/invalidFields';
import { EventBus } from '#core/eventBus';
import { isUnread } from '#core/state/storeVersions';
import { UserState } from '#core/state/userState';
import { fromPence, toPence } from '#domain/money';
import { RowMenu } from '../rowMenu';
import { SinkingFundEditor } from './editor';
import { cardOf, countTo, FundCards, fundOf } from './fundCards';
import { FundChanges, showFundWarning, type FundSet } from './fundChanges';
import { FundReveal } from './fundReveal';
import { findFund, listFunds, progressOf, type Fund } from './funds';
import { NewFundForm } from './newFundForm';

const SELECTED_DELAY_MS = 80;

/** Sinking funds: what is put aside for each goal, and how far each one is. */
export class SinkingFund extends Container {
  static override readonly containerId = 'SinkingFund';

  readonly #changes = new FundChanges(() => this.setupSinkingFund());
  readonly #cards = new FundCards();
  readonly #menu = new RowMenu();
  readonly #newFund = new NewFundForm(this.#changes);
  readonly #reveal = new FundReveal(() => this.#draw({ isFromZero: true }));
  readonly #editor = new SinkingFundEditor({
    changes: this.#changes,
    closeOthers: () => {
      this.#menu.close();
      this.#newFund.close();
    },
    onSaved: ({ from, to }) => {
      this.#cards.rename(from, to);
      EventBus.emit('Financial:SpendingList', { localOnly: true });
    },
  });

  readonly #subscriptions = [
    EventBus.subscribe('Financial:SpendingList', () => this.setupSinkingFund()),
    // Each theme shows their colours as they can be seen on it.
    EventBus.subscribe('Appearance:Changed', ({ changed }) => changed && document.getElementById('sinkingFundShell') && this.#draw()),
    EventBus.subscribe('Loader:RevealStart', ({ startsAt }) => this.#reveal.reveal(Math.max(0, startsAt - Date.now()), { isLocked: true })),
    EventBus.subscribe('SinkingFund:Selected', () => this.#reveal.reveal(SELECTED_DELAY_MS)),
    EventBus.subscribe('SinkingFund:Deselected', () => this.#reveal.hide()),
  ];

  override onInit(): void {
    this.#newFund.setup();
    this.#editor.setup();
    UiEvents.onClick('.toggleGoalDropdown', ({ detail }, toggle) => this.#menu.toggle(toggle, detail > 0));
    // The second click of a double one says nothing new.
    UiEvents.onClick('.fundGoal', ({ detail }, button) => detail < 2 && this.fundGoal(button));
    UiEvents.onClick('.takeGoal', ({ detail }, button) => detail < 2 && this.takeGoal(button));
    UiEvents.onClick('.deleteGoal', (_event, item) => this.deleteGoal(fundOf(item)));
    UiEvents.onClick('#sinkingFundRetry', () =>
      EventBus.emit('Realtime:HydrateRequested', { resources: ['sinkingFunds'], source: 'retry' }),
    );
    UiEvents.onClick('.viewFundSpending', (_event, item) => this.#viewFundSpending(fundOf(item)));
    UiElement.onEvent('sinkingFundShell', 'keydown', 'SinkingFund:amountKey', (event) => {
      const isAmount = event.target instanceof HTMLInputElement && event.target.matches('.goalAmount input');
      if (!isAmount || event.key !== 'Enter') return;
      // Or the menu's button, which has the focus next, would open it again.
      event.preventDefault();
      event.target.parentElement!.querySelector('button')!.click();
    });
    this.setupSinkingFund();
    HalfTyped.keep('newFund', this.#newFund);
    HalfTyped.keep('editedFund', this.#editor);
    // Switched on later, it has no loading screen to wait for.
    if (EventBus.get('Loader:Active') !== true) this.#reveal.reveal(0);
  }

  override onDestroy(): void {
    for (const unsubscribe of this.#subscriptions) unsubscribe();
    this.#reveal.stop();
    this.#menu.close();
    this.#newFund.destroy();
    this.#editor.destroy();
  }

  /** Shows the funds as the stores have them. */
  setupSinkingFund(): void {
    // News may come before the page has been inserted.
    if (!document.getElementById('sinkingFundShell')) return;
    // Before its card goes: under a new name the fund keeps it.
    this.#editor.followFunds();
    this.#draw();
    EventBus.emit('SinkingFund:Change');
  }

  async fundGoal(button: HTMLElement): Promise<void> {
    const field = cardOf(button).querySelector<HTMLInputElement>('.goalInputAmount')!;
    const fund = findFund(fundOf(button));
    const amount = this.#readAmount(field, 'Enter an amount greater than 0 before adding money to a sinking fund.');
    if (!fund || amount === null) return;
    const room = toPence(fund.target) - toPence(fund.deposit);
    if (room <= 0) {
      markInvalid([field]);
      const text = `${fund.name} holds its target of ${formatMoney(fund.target)}. Raise the target to put more aside.`;
      return showFundWarning('Target Reached', text);
    }
    await this.#move(fund, fromPence(Math.min(toPence(amount), room)));
  }

  async takeGoal(button: HTMLElement): Promise<void> {
    const field = cardOf(button).querySelector<HTMLInputElement>('.takeInputAmount')!;
    const fund = findFund(fundOf(button));
    const amount = this.#readAmount(field, 'Enter an amount greater than 0 before taking money from a sinking fund.');
    if (!fund || amount === null) return;
    if (toPence(amount) > toPence(fund.deposit)) {
      markInvalid([field]);
      return showFundWarning('Insufficient Fund Balance', `You can only take up to ${formatMoney(fund.deposit)} from this sinking fund.`);
    }
    await this.#move(fund, -amount);
  }

  /** Its money returns to the main account. */
  async deleteGoal(name: string): Promise<void> {
    const fund = findFund(name);
    if (!fund || fund.isInUse) return;
    this.#menu.close();
    document.getElementById('newSinkFund')!.focus({ preventScroll: true });
    const without = <Value>({ [name]: _gone, ...others }: Record<string, Value>) => others;
    await this.#changes.save({
      change: ({ GOALS, DEPOSITS, COLOUR }) => ({ GOALS: without(GOALS), DEPOSITS: without(DEPOSITS), COLOUR: without(COLOUR) }),
      record: { title: `Deleted sinking fund: ${name}`, amount: fund.deposit },
      refused: 'Sinking Fund Not Deleted',
    });
  }

  /** Null when there is none; the person has been told why. */
  #readAmount(field: HTMLInputElement, missing: string): number | null {
    const { amount, problem } = MoneyField.read(field);
    if (problem) MoneyField.refuse(field, problem);
    else if (!amount) {
      markInvalid([field]);
      showFundWarning('Positive Amount Required', missing);
    }
    return amount || null;
  }

  /** Into the fund, or back when negative. */
  async #move({ name }: Fund, amount: number): Promise<void> {
    this.#closeMenuOf(name);
    const add = (funds: FundSet): FundSet => {
      const held = toPence(funds.DEPOSITS[name] ?? 0);
      return { ...funds, DEPOSITS: { ...funds.DEPOSITS, [name]: fromPence(held + toPence(amount)) } };
    };
    const title = `${amount > 0 ? 'Funded' : 'Took from'} sinking fund: ${name}`;
    await this.#changes.save({ change: add, record: { title, amount: Math.abs(amount) }, refused: 'Money Not Moved' });
  }

  #closeMenuOf(name: string): void {
    for (const field of document.querySelectorAll<HTMLElement>('.goalAmount > input'))
      if (fundOf(field) === name) MoneyField.write(field, '');
    this.#menu.close();
  }

  #viewFundSpending(sinkingFund: string): void {
    this.#menu.close();
    EventBus.emit('SinkingFund:ViewTransactions', { sinkingFund });
    bringLedgerIntoView();
  }

  #draw({ isFromZero = false } = {}): void {
    const funds = listFunds();
    this.#cards.show(funds, isFromZero);
    const sum = (part: 'target' | 'deposit') => fromPence(funds.reduce((total, fund) => total + toPence(fund[part]), 0));
    const total = { target: sum('target'), deposit: sum('deposit') };
    const progress = progressOf(total);
    const figure = (id: string, text: string) => countTo(document.getElementById(id), text, isFromZero);
    document.getElementById('sinkingFundCurrency')!.textContent = UserState.CURRENCY;
    figure('sinkingFundTotalAmount', formatAmount(total.deposit));
    figure('sinkingFundTotalTarget', formatMoney(total.target));
    figure('sinkingFundTotalIndicator', `${(progress * 100).toFixed(1)}%`);
    document.getElementById('sinkingFundTotalBar')!.style.setProperty('--progress', String(progress));
    document.getElementById('sinkingFundShell')!.classList.toggle('isUnread', funds.length === 0 && isUnread('sinkingFunds'));
  }
}
