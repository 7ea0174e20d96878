import { Auth } from '#containers/auth/auth';
import { NoConnection } from '#containers/no-connection/no-connection';
import { Notification } from '#containers/notification/notification';
import { NotificationHistory } from '#containers/notification/notification-history/notification-history';
import { NotificationToast } from '#containers/notification/notification-toast/notification-toast';
import { ToolBar } from '#containers/tool-bar/tool-bar';
import type { PollingTask } from '#core/container';
import type { ContainerEntry } from '#core/containerHost';
import { LumetoService } from '#core/lumetoService';
import { ExchangeRateService, HolidayService } from '#core/outsideServices';
import { PortfolioRealtimeCoordinator } from '#core/portfolioRealtimeCoordinator';
import { RealtimeCoordinator } from '#core/realtimeCoordinator';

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

/** Everything the page loads, in this order. */
export const ContainerRegistry = {
  containerGroups: {
    public: [{ container: NoConnection }, { container: Auth }],
    safeGuard: [notificationGroup, { container: ToolBar }],
  } as Groups<ContainerEntry>,

  /** Takes the safeguarded group's place until the user has set up their workspace. */
  onboardingGroup: [notificationGroup, { container: ToolBar }] as ContainerEntry[],

  pollGroups: {
    public: [],
    safeGuard: [{ poll: RealtimeCoordinator }, { poll: PortfolioRealtimeCoordinator }],
  } as Groups<PollEntry>,

  serviceGroups: {
    public: [{ service: LumetoService }],
    safeGuard: [{ service: ExchangeRateService }, { service: HolidayService }],
  } as Groups<ServiceEntry>,
};
