import type { BankConnection } from '#domain/banks';
import type { BudgetPlan } from '#domain/budgets';
import type { CardLists, SpendingBuckets, UserConfig } from '#domain/config';
import { signOfRegion } from '#domain/currencies';
import type { MerchantRecord } from '#domain/merchants';
import type { ResourceVersions } from '#domain/resources';

/** Null until the workspace is filled, which counts as off. */
type Switch = boolean | null | undefined;

/** Who the user is and how the workspace is configured. Writers announce their changes on the event bus. */
export const UserState = {
  REGION: null as string | null,
  get CURRENCY(): string {
    return signOfRegion(this.REGION);
  },
  CONFIG: {} as UserConfig,
  CARDS: {
    CREDIT: [] as CardLists['CREDIT'],
    DEBIT: [] as CardLists['DEBIT'],
    get ALL(): string[] {
      return [...this.CREDIT, ...this.DEBIT];
    },
  },
  BUDGET: {} as BudgetPlan,
  BANKS: {
    CONNECTED: [] as BankConnection[],
    PENDING: [] as BankConnection[],
    ATTENTION: [] as BankConnection[],
  },
  INTERFACE: {
    MERCHANT_ICON: null as Switch,
    INVESTMENT_HEAD: null as Switch,
    TOOLTIPS: null as Switch,
    GAUSSIAN_GRAPH: null as Switch,
    DAY_GRAPH: null as Switch,
    BUDGETS: null as Switch,
    SINKING_FUND: null as Switch,
    LOANS: null as Switch,
  },
  CATEGORIES: {
    INCOME: [] as string[],
    SPENDING_BUCKETS: { fixed: [], flexible: [], irregular: [] } as SpendingBuckets,
    SPENDING: [] as string[],
  },
  /** By normalised merchant name. */
  MERCHANT_ICONS: {} as Record<string, MerchantRecord>,
  RESOURCE_VERSIONS: {} as ResourceVersions,
  HAS_SEEN_INTRO: false,
  HAS_SEEN_MOBILE_INTRO: false,
};

export type InterfaceSwitch = keyof typeof UserState.INTERFACE;
