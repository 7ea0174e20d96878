import { UiEvents } from '#core/elements/uiEvents';
import { beginAtOnce, reducedMotion } from '#core/motion/motion';
import { ListRevealAnimation, type ListRevealOptions } from '../listRevealAnimation';

type LedgerViewName = 'cashflow' | 'bank' | 'brokerage' | 'subscriptions';

interface LedgerView {
  /** Ids of what stands above the list: it fades as one. */
  summary: readonly string[];
  /** Ids of what else shows with the view alone. */
  panels: readonly string[];
  /** Its rows leave and come one by one. */
  list?: ListRevealOptions;
  /** Brings the view up to date. Called whenever it shows, and when it is asked for again. */
  render?: () => void;
}

const tabs = '.transactionViewTab';
const away = { opacity: 0, transform: 'translateY(8px)' };
const inPlace = { opacity: 1, transform: 'none' };
const exit = { frames: [inPlace, away], timing: { duration: 180, easing: 'cubic-bezier(0.4, 0, 0.2, 1)', fill: 'both' } } as const;
const entry = { frames: [away, inPlace], timing: { duration: 190, easing: 'cubic-bezier(0.16, 1, 0.3, 1)', fill: 'both' } } as const;

/** What the ledger's column shows. Whoever brings a view adds it here, and its tab appears. */
export class LedgerViews {
  readonly #views = new Map<LedgerViewName, LedgerView & { animation?: ListRevealAnimation }>();
  #active: LedgerViewName = 'cashflow';
  #transition = 0;
  #fades: Animation[] = [];

  get activeView(): LedgerViewName {
    return this.#active;
  }

  attachListeners(): void {
    UiEvents.onClick(tabs, (_event, { dataset }) => this.setView(dataset.transaction_view));
  }

  add(name: LedgerViewName, view: LedgerView): void {
    this.#views.set(name, { ...view, animation: view.list && new ListRevealAnimation(view.list) });
    this.#mark();
  }

  destroy(): void {
    this.#cancelAnimations();
    for (const { animation } of this.#views.values()) animation?.destroy();
  }

  /** Anything that is no view means the ledger. Ends when the view is in place, or another one took over. */
  async setView(wanted: unknown, { refresh = false } = {}): Promise<void> {
    const view = this.#views.has(wanted as LedgerViewName) ? (wanted as LedgerViewName) : 'cashflow';
    const previous = this.#active;
    if (view === previous && !refresh) return this.#render();
    const transition = ++this.#transition;
    this.#cancelAnimations();
    this.#active = view;
    this.#mark();

    const [from, to] = [this.#views.get(previous), this.#views.get(view)];
    const leaving = from?.animation?.begin({ stage: 'exit', transition, view: previous });
    const [hasLeft] = await Promise.all([!leaving || from!.animation!.exit(leaving), this.#fade(from, exit)]);
    if (transition !== this.#transition || !hasLeft) return;

    this.#render();
    from?.animation?.cancel(leaving);
    this.#endFades();
    const coming = to?.animation?.begin({ stage: 'entry', transition, view });
    if (coming) to!.animation!.reveal(coming);
    await this.#fade(to, entry);
    if (transition === this.#transition) this.#endFades();
  }

  #render(): void {
    for (const [name, { summary, panels }] of this.#views)
      for (const element of find([...summary, ...panels])) element.hidden = name !== this.#active;
    this.#views.get(this.#active)?.render?.();
  }

  /** One view alone needs no tabs. */
  #mark(): void {
    for (const tab of document.querySelectorAll<HTMLElement>(tabs)) {
      const name = tab.dataset.transaction_view as LedgerViewName;
      tab.hidden = !this.#views.has(name);
      tab.classList.toggle('isActive', name === this.#active);
      tab.ariaPressed = String(name === this.#active);
    }
    // One tab may lead to several views.
    for (const tab of document.querySelectorAll<HTMLElement>('[data-transaction_views]')) {
      const names = tab.dataset.transaction_views!.split(' ') as LedgerViewName[];
      tab.hidden = !names.some((name) => this.#views.has(name));
      tab.classList.toggle('isActive', names.includes(this.#active));
    }
    for (const row of document.querySelectorAll<HTMLElement>('.ledgerViewTabs')) row.hidden = this.#views.size < 2;
  }

  async #fade(view: LedgerView | undefined, { frames, timing }: typeof exit | typeof entry): Promise<void> {
    if (!view || reducedMotion.matches) return;
    const shown = find(view.summary).filter((element) => element.checkVisibility());
    this.#fades = shown.map((element) => element.animate([...frames], timing));
    if (frames === exit.frames) beginAtOnce(this.#fades);
    await Promise.allSettled(this.#fades.map(({ finished }) => finished));
  }

  #endFades(): void {
    for (const fade of this.#fades.splice(0)) fade.cancel();
  }

  #cancelAnimations(): void {
    this.#endFades();
    for (const { animation } of this.#views.values()) animation?.cancelActive();
  }
}

function find(ids: readonly string[]): HTMLElement[] {
  return ids.map((id) => document.getElementById(id)).filter((element) => element !== null);
}
