import { AmountsOwed } from '#containers/amounts-owed/amounts-owed';
import { Bulk } from '#containers/bulk/bulk';
import { BulkEdit } from '#containers/bulk/bulk-edit/bulk-edit';
import { BulkImport } from '#containers/bulk/bulk-import/bulk-import';
import { Docs } from '#containers/docs/docs';
import { FinancialOverview } from '#containers/financial-overview/financial-overview';
import { MainAccount } from '#containers/financial-overview/main-account/main-account';
import { NetWorth } from '#containers/financial-overview/net-worth/net-worth';
import { Portfolio } from '#containers/financial-overview/portfolio/portfolio';
import { PortfolioSessionCoordinator } from '#containers/financial-overview/portfolio/portfolioSessionCoordinator';
import { RestEasy } from '#containers/financial-overview/rest-easy/rest-easy';
import { fiscalPanels } from '#containers/insights/fiscalPanels';
import { InputLedger } from '#containers/input-ledger/input-ledger';
import { ManualEntry } from '#containers/input-ledger/manual-entry/manual-entry';
import { Insights } from '#containers/insights/insights';
import { Intro } from '#containers/intro/intro';
import { InvestmentBar } from '#containers/investment-bar/investment-bar';
import { LinkedBank } from '#containers/linked-bank/linked-bank';
import { LinkedBrokerage } from '#containers/linked-brokerage/linked-brokerage';
import { MerchantReport } from '#containers/merchant-report/merchant-report';
import { MonthlyReport } from '#containers/monthly-report/monthly-report';
import { Notification } from '#containers/notification/notification';
import { NotificationHistory } from '#containers/notification/notification-history/notification-history';
import { NotificationToast } from '#containers/notification/notification-toast/notification-toast';
import { OnBoarding } from '#containers/on-boarding/on-boarding';
import { ProductTour } from '#containers/product-tour/product-tour';
import { RecentChanges } from '#containers/recent-changes/recent-changes';
import { Settings } from '#containers/settings/settings';
import { ToolBar } from '#containers/tool-bar/tool-bar';
import { TransactionGraphs } from '#containers/transaction-graphs/transaction-graphs';
import { Transaction } from '#containers/transaction/transaction';
import type { PollingTask } from '#core/containers/container';
import type { ContainerEntry } from '#core/containers/containerHost';
import { PortfolioRealtimeCoordinator } from '#core/realtime/portfolioRealtimeCoordinator';
import { RealtimeCoordinator } from '#core/realtime/realtimeCoordinator';
import { ExchangeRateService, HolidayService } from '#core/service/outsideServices';
import { SnapTradeService } from '#core/service/snapTradeService';
import { publicContainers, publicServices } from './publicGroups';

export interface PollEntry {
  poll: new () => PollingTask;
}

export interface ServiceEntry {
  service: new () => { onInit(): void | Promise<void> };
}

interface Groups<Entry> {
  /** For everybody, before anyone has signed in. */
  public: Entry[];
  /** For a signed-in user. */
  safeGuard: Entry[];
}

const notificationGroup: ContainerEntry = {
  container: Notification,
  children: [{ container: NotificationHistory }, { container: NotificationToast }],
};

const financialOverviewGroup: ContainerEntry = {
  container: FinancialOverview,
  children: [{ container: RestEasy }, { container: NetWorth }, { container: Portfolio }, { container: MainAccount }],
};

/** Everything the page loads, in this order. */
export const ContainerRegistry = {
  containerGroups: {
    public: publicContainers,
    safeGuard: [
      notificationGroup,
      financialOverviewGroup,
      { container: Settings },
      { container: RecentChanges },
      { container: LinkedBank },
      { container: LinkedBrokerage },
      { container: ToolBar },
      { container: MonthlyReport },
      { container: MerchantReport },
      { container: Transaction },
      { container: TransactionGraphs },
      { container: InputLedger, children: [{ container: ManualEntry }] },
      { container: AmountsOwed },
      { container: Bulk, children: [{ container: BulkEdit }, { container: BulkImport }] },
      { container: Insights, children: fiscalPanels },
      { container: InvestmentBar },
      { container: Docs },
      { container: ProductTour },
    ],
  } as Groups<ContainerEntry>,

  /** Comes before the safeguarded group for those who haven't seen it; nobody else waits for its files. */
  introGroup: [{ container: Intro }] as ContainerEntry[],

  /** Takes the safeguarded group's place until the user has set up their workspace. The window keeps its title bar. */
  onboardingGroup: [notificationGroup, { container: InvestmentBar }, { container: OnBoarding }] as ContainerEntry[],

  pollGroups: {
    public: [],
    safeGuard: [{ poll: PortfolioSessionCoordinator }, { poll: RealtimeCoordinator }, { poll: PortfolioRealtimeCoordinator }],
  } as Groups<PollEntry>,

  serviceGroups: {
    public: publicServices,
    safeGuard: [{ service: ExchangeRateService }, { service: SnapTradeService }, { service: HolidayService }],
  } as Groups<ServiceEntry>,
};
