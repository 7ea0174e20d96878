import { InterfaceVisibility } from '#core/appearance/interfaceVisibility';
import { EventBus } from '#core/eventBus';
import { applyBanksToUserState } from '#core/state/bankConnections';
import { FinancialState } from '#core/state/financialState';
import { overtakeReads } from '#core/state/fresh';
import { known } from '#core/state/knownLists';
import { coverLocalStore, uncoverLocalStore } from '#core/state/storage';
import { UserState } from '#core/state/userState';
import type { TourSnapshot } from '#domain/productTour';
import { getSeedDomains } from '../tourCatalogue';
import type { TourSeedDomain } from '../tourScopes';
import { exampleBanks } from './bankExample';
import { exampleConnections } from './connectionExamples';
import { fillMoney, keepMoney } from './exampleStores';
import { KeptStore } from './keptStore';
import { ProductTourDataService } from './productTourDataService';
import { bankReads, mappingReads, reportReads, swapReads } from './exampleReads';
import { householdReads } from './householdReads';

interface Tour {
  snapshot: TourSnapshot;
  /** The household's money, all of it: net worth, main account and reserve are made from everything. */
  hasMoney: boolean;
  hasBanks: boolean;
  hasReports: boolean;
}

/** Puts the demo household in the place of the user's money, and gives everything back. */
export class TourSandbox {
  readonly #service = new ProductTourDataService();
  /** Null for a tour through the user's own workspace. */
  #tour: Tour | null = null;
  #giveBack: (() => void) | null = null;

  /** Examples stand in the place of the user's data. */
  get isSeeded(): boolean {
    return this.#giveBack !== null && this.#tour !== null;
  }

  /** For somebody who will probably take the tour. Never fails. */
  prefetch(): Promise<void> {
    return this.#service.prefetch();
  }

  /** Gets what the tour shows. Nothing changes yet. Rejects when the server has nothing to show. */
  async load(scope: string): Promise<void> {
    this.#tour = null;
    const domains = getSeedDomains(scope);
    if (domains.size === 0) return;
    const snapshot = await this.#service.getBootstrap();
    const has = (domain: TourSeedDomain) => domains.has('all') || domains.has(domain);
    this.#tour = {
      snapshot,
      hasMoney: [...domains].some((domain) => domain !== 'linkedBank' && domain !== 'monthlyReports'),
      hasBanks: has('linkedBank'),
      hasReports: has('monthlyReports'),
    };
  }

  enter(): void {
    if (this.#giveBack) return;
    coverLocalStore();
    const giveBack = this.#tour ? this.#showExamples(this.#tour) : () => {};
    this.#giveBack = () => {
      giveBack();
      uncoverLocalStore();
    };
    this.syncTourPresentationState();
  }

  /** Everything is the user's again, however often it is called. */
  leave(): void {
    this.#giveBack?.();
    this.#giveBack = null;
  }

  /** Whatever a step or an area has done meanwhile, the examples stay complete. */
  syncTourPresentationState(): void {
    if (!this.isSeeded || !this.#tour?.hasMoney) return;
    keepMoney(this.#tour.snapshot);
    InterfaceVisibility.applyInterfaceVisibility();
  }

  #showExamples({ snapshot, hasMoney, hasBanks, hasReports }: Tour): () => void {
    const stores = [UserState, FinancialState, known].map((store) => new KeptStore(store));
    const returnReads = swapReads({
      ...mappingReads(),
      ...(hasMoney && householdReads(this.#service, snapshot)),
      ...(hasBanks && bankReads(snapshot)),
      ...(hasReports && reportReads(snapshot)),
    });
    overtakeReads();
    if (hasMoney) fillMoney(snapshot);
    if (hasBanks) applyBanksToUserState(exampleBanks());
    if (hasMoney) EventBus.set('ProductTour:Connections', exampleConnections(snapshot.state.portfolio?.account, { hasBanks }));
    for (const store of stores) store.copyTheRest();

    return () => {
      returnReads();
      overtakeReads();
      // Whether the user has seen the introduction is no example.
      const { HAS_SEEN_INTRO, HAS_SEEN_MOBILE_INTRO } = UserState;
      for (const store of stores) store.giveBack();
      Object.assign(UserState, { HAS_SEEN_INTRO, HAS_SEEN_MOBILE_INTRO });
      if (EventBus.get('ProductTour:Connections')) EventBus.set('ProductTour:Connections', null);
      EventBus.emit('BulkImport:ProductTourReset');
      InterfaceVisibility.applyInterfaceVisibility();
    };
  }
}
