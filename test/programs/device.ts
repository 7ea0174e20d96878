// What these declare on the event bus is part of the page.
import type {} from '#containers/notification/notificationRecords';
import type {} from '#core/ledger/ledgerTopics';
import { RealtimeCoordinator } from '#core/realtime/realtimeCoordinator';
import { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { hydrateState } from '#core/state/hydration';
import { UserState } from '#core/state/userState';

/** What a panel works with, for tests that stand in for panels on several devices at once. */
const device = {
  FinancialState,
  UserState,
  service: new LumetoService(),
  async start() {
    await hydrateState();
    await new RealtimeCoordinator().onInit();
  },
};

declare global {
  interface Window {
    device: typeof device;
  }
}

window.device = device;
