import { Calendar, Platform } from '#core/constants';
import { DiagnosticsStore } from '#core/diagnostics/diagnosticsStore';
import { bindBridge } from '#core/hostBridge';
import { FinancialState } from '#core/state/financialState';
import { localStore } from '#core/state/storage';
import { UserState } from '#core/state/userState';

const mostStorageKeys = 40;
const sensitive = /pass|secret|token|authorization|cookie|trust|hwid|api[-_]?(?:key|secret)|email/i;

/** What a report says of the page: how much there is of everything, and never what it is. */
export async function buildBugReportDiagnostics(): Promise<object> {
  const capturedAt = new Date().toISOString();
  const { sessionStartedAt, entries } = DiagnosticsStore;
  const runtime = await getRuntimeDiagnostics();
  const state = { user: describeUser(), financial: describeMoney() };
  return {
    capturedAt,
    sessionStartedAt,
    runtime,
    state,
    storage: describeStorage(),
    console: { entryCount: entries.length, tail: entries },
  };
}

async function getRuntimeDiagnostics(): Promise<object> {
  const { systemInfo, innerWidth, innerHeight, devicePixelRatio, screen, location } = window;
  const { deviceMemory } = navigator as Navigator & { deviceMemory?: number };
  const appVersion = await bindBridge('systemInfo', 'getAppVersion')?.().catch(() => null);
  return {
    appVersion: appVersion || null,
    platform: systemInfo?.platform || Platform.OS,
    arch: systemInfo?.arch || null,
    language: navigator.language || null,
    online: navigator.onLine,
    hardwareConcurrency: navigator.hardwareConcurrency || null,
    deviceMemory: deviceMemory || null,
    viewport: { width: innerWidth, height: innerHeight, pixelRatio: devicePixelRatio || 1 },
    screen: { width: screen.width || null, height: screen.height || null },
    // What follows the path may name anything.
    location: { href: location.origin + location.pathname, host: location.host },
    time: { month: Calendar.MONTH, year: Calendar.THIS_YEAR, timezone: Intl.DateTimeFormat().resolvedOptions().timeZone || null },
  };
}

function describeUser(): object {
  const { REGION, CURRENCY, INTERFACE, BANKS, CARDS, CATEGORIES, RESOURCE_VERSIONS } = UserState;
  const { fixed, flexible, irregular } = CATEGORIES.SPENDING_BUCKETS;
  return {
    region: REGION,
    currency: CURRENCY,
    interface: Object.fromEntries(Object.entries(INTERFACE).map(([name, isOn]) => [name, Boolean(isOn)])),
    banks: { connected: BANKS.CONNECTED.length, pending: BANKS.PENDING.length, attention: BANKS.ATTENTION.length },
    cards: { debit: CARDS.DEBIT.length, credit: CARDS.CREDIT.length },
    categories: {
      income: CATEGORIES.INCOME.length,
      spending: CATEGORIES.SPENDING.length,
      spendingBuckets: { fixed: fixed.length, flexible: flexible.length, irregular: irregular.length },
    },
    resourceVersions: RESOURCE_VERSIONS,
  };
}

function describeMoney(): object {
  const { TRANSACTION, MERCHANT_LIST, SINKING_FUND, LOANS, CREDIT, REST_EASY, INVESTMENT, ...figures } = FinancialState;
  const isKnown = (value: number | null) => value !== null && Number.isFinite(value);
  return {
    transactions: TRANSACTION.LIST.length,
    merchantList: MERCHANT_LIST.length,
    budgets: Object.keys(UserState.BUDGET ?? {}).length,
    sinkingFundGoals: Object.keys(SINKING_FUND.GOALS ?? {}).length,
    loans: LOANS.LIST.length,
    loanRepayments: LOANS.REPAYMENTS.length,
    creditEntries: CREDIT.ENTRY.length,
    restEasyEntries: REST_EASY.ENTRY.length,
    investmentPositions: INVESTMENT.PORTFOLIO.length,
    valueDiagnostics: {
      exactFinancialValues: 'excluded',
      spendingTotalAvailable: isKnown(figures.SPENDING.TOTAL),
      incomeTotalAvailable: isKnown(figures.INCOME.TOTAL),
      creditTotalAvailable: isKnown(CREDIT.TOTAL),
      disposableAvailable: isKnown(figures.SERVER_DISPOSABLE),
      netWorthAvailable: isKnown(figures.SERVER_NET_WORTH),
    },
  };
}

/** What keys begin with; what follows may name anything. */
function describeStorage(): object {
  const store = localStore();
  const keys = Array.from({ length: store.length }, (_, position) => /^[a-z]\w*/i.exec(store.key(position) ?? '')?.[0] ?? '');
  return {
    keyCount: keys.length,
    nonSensitiveKeys: [...new Set(keys)].filter((key) => key && !sensitive.test(key)).slice(0, mostStorageKeys),
  };
}
