import type { BanksPayload } from '#domain/banks';
import type { CardLists, UserConfig } from '#domain/config';
import type { ProcessTransactionsQuery } from '#domain/ledger/query';
import type {
  CardBalancesReply,
  PresetsReply,
  ProcessTransactionsReply,
  RestEasyEngineReply,
  SubscriptionTrackingReply,
  TransactionsReply,
} from '#domain/ledger/replies';
import type { MerchantRecord } from '#domain/merchants';
import type { PortfolioReply } from '#domain/portfolio';
import type { ResourceName } from '#domain/resources';
import type { LoginPayload } from '#domain/session';
import type { SinkingFundsReply } from '#domain/sinkingFunds';
import type { FinancialSummary } from '#domain/summary';
import { Calendar } from '../constants';
import { formatDate } from '../dates';
import { toTextList } from '../state/selections';
import { UserState } from '../state/userState';
import type { Answer } from './apiClient';
import { BankSyncService } from './bankSyncService';
import { Endpoints } from './endpoints';
import { noteSavedSettings, withKnownSettings } from './knownSettings';
import { cacheReply, clearProductTourBankCache, readCachedReply, resolveCacheVersionSignature } from './serviceCache';
import { type ServiceRequest, getRequest, postRequest } from './serviceRequest';
import { refuseUnreadSave } from './wholeSaves';

const { LUMETO } = Endpoints;

interface InsightsScope {
  months?: unknown;
  years?: unknown;
  allYears?: boolean;
}

/** What the product tour answers itself while it runs. */
type ReplaceableRead =
  | 'processTransactions'
  | 'getBudgetInsights'
  | 'getBudgetSubscriptionInsights'
  | 'prefetchBudgetInsightsCache'
  | 'prefetchDefaultBudgetCaches'
  | 'getComputedLoans'
  | 'getComputedRestEasy'
  | 'getHeatmap'
  | 'getFinancialSummary'
  | 'getFinancialActivity'
  | 'getGaussianData'
  | 'getCreditBalances'
  | 'getBanks'
  | 'getBankSyncStatus'
  | 'getBankSyncReview'
  | 'getBulkImportMappings'
  | 'getMonthlyReportMonths'
  | 'getMonthlyReport';

const summaryResources: ResourceName[] = ['transactions', 'cards', 'banks', 'sinkingFunds', 'portfolio', 'restEasy', 'loans'];

/** Sign-in requests: cookies travel both ways, but there is no session yet that a CSRF token could belong to. */
const beforeSignIn = { withAuth: false, credentials: 'include' } as const;

/** A whole number from a filter or an address; the fallback when there is none. */
function wholeNumber(value: unknown, fallback: number): number {
  return Number.parseInt(String(value), 10) || fallback;
}

function yearsKey(viewYear: unknown): string {
  if (!Array.isArray(viewYear)) return String(viewYear);
  const years = viewYear.map(Number).filter(Number.isFinite).map(Math.trunc);
  return [...new Set(years)].sort((a, b) => a - b).join('-');
}

/**
 * The user's data, one operation for each request to the server. Instances hold no state: every container makes its
 * own. Replies to reads are kept with the resource versions they were made from and serve until one of those rises.
 */
export class LumetoService extends BankSyncService {
  /** Part of the keys of cached ledgers: a new text leaves older forms unread. */
  static readonly transactionCacheSchema = 'brokerage-v4';

  /**
   * The reads that can be replaced for every instance at once. They are looked up here at every call, the service's
   * own calls included, so they must never be called in another way than through an instance.
   */
  static readonly reads: Pick<LumetoService, ReplaceableRead> = LumetoService.prototype;

  // Cache

  async fetchWithCache<Fields>(request: ServiceRequest, key: string, names: readonly ResourceName[]): Promise<Answer<Fields>> {
    const signature = resolveCacheVersionSignature(names);
    const cached = readCachedReply(key, signature) as Answer<Fields> | null;
    return cached ?? this.fetchLiveResults<Fields>(request, key, signature);
  }

  /** The signature dates from before the request, so a reply that raises a version itself is asked for again. */
  async fetchLiveResults<Fields>({ url, ...options }: ServiceRequest, key: string, signature: string): Promise<Answer<Fields>> {
    const { reply, text } = await this.exchange<Fields>(url, options);
    if (reply?.success === true) cacheReply(key, signature, text);
    return reply!;
  }

  /** The last part of the key names the resource. */
  getBootResource<Fields>(path: string, key: string): Promise<Answer<Fields>> {
    return this.fetchWithCache(getRequest(path), key, [key.split('.').at(-1) as ResourceName]);
  }

  // Sign-in and account

  sendAuthRender(credentials: object): Promise<Answer<LoginPayload>> {
    return this.send({ ...postRequest(LUMETO.AUTH, credentials), ...beforeSignIn });
  }

  sendCreate(details: object): Promise<Answer<LoginPayload>> {
    return this.send({ ...postRequest(LUMETO.CREATE, details), ...beforeSignIn });
  }

  requestPasswordReset(details: object): Promise<Answer> {
    return this.send({ ...postRequest(LUMETO.FORGOT_PASSWORD, details), ...beforeSignIn });
  }

  verifyPasswordResetCode(details: object): Promise<Answer> {
    return this.send({ ...postRequest(LUMETO.FORGOT_PASSWORD_VERIFY, details), ...beforeSignIn });
  }

  resetPassword(details: object): Promise<Answer> {
    return this.send({ ...postRequest(LUMETO.RESET_PASSWORD, details), ...beforeSignIn });
  }

  verifyEmailCode(details: object): Promise<Answer<LoginPayload>> {
    return this.send({ ...postRequest(LUMETO.VERIFY_EMAIL, details), ...beforeSignIn });
  }

  resendVerificationCode(details: object): Promise<Answer> {
    return this.send({ ...postRequest(LUMETO.RESEND_VERIFY_EMAIL, details), ...beforeSignIn });
  }

  /** Whose session the cookies hold; refused with "Unauthorized" when they hold none. */
  getAccountStatus(): Promise<Answer<LoginPayload>> {
    return this.send({ ...getRequest(LUMETO.ACCOUNT), ...beforeSignIn });
  }

  getAccountProfile(): Promise<Answer> {
    return this.send(getRequest(LUMETO.ACCOUNT));
  }

  updateAccountProfile(changes: object): Promise<Answer> {
    return this.send(postRequest(LUMETO.ACCOUNT, changes));
  }

  requestAccountEmailVerification(details: object): Promise<Answer> {
    return this.send(postRequest(LUMETO.ACCOUNT_EMAIL_VERIFICATION, details));
  }

  verifyAccountEmailCode(details: object): Promise<Answer> {
    return this.send(postRequest(LUMETO.ACCOUNT_EMAIL_VERIFICATION_VERIFY, details));
  }

  deleteAccount(details: object): Promise<Answer> {
    return this.send(postRequest(LUMETO.ACCOUNT_DELETE, details));
  }

  getAccountDeletionStatus(receipt: string): Promise<Answer> {
    return this.send(postRequest('/account/deletion-status', { deletionReceiptToken: receipt }));
  }

  onboarding(answers: object): Promise<Answer<LoginPayload>> {
    return this.send(postRequest(LUMETO.ONBOARDED, answers));
  }

  markIntroSeen(): Promise<Answer> {
    return this.send(postRequest(LUMETO.INTRO_SEEN));
  }

  // What the stores are filled from

  getBootConfig(): Promise<Answer<{ config: UserConfig }>> {
    return this.getBootResource(LUMETO.BOOT_CONFIG, 'bootstrap.config');
  }

  getBootCards(): Promise<Answer<{ cards: CardLists }>> {
    return this.getBootResource(LUMETO.BOOT_CARDS, 'bootstrap.cards');
  }

  getBootBudgets(): Promise<Answer<{ budgets: Record<string, unknown> }>> {
    return this.getBootResource(LUMETO.BOOT_BUDGETS, 'bootstrap.budgets');
  }

  getBootTransactions(): Promise<Answer<TransactionsReply>> {
    const key = `bootstrap.transactions.${LumetoService.transactionCacheSchema}`;
    return this.fetchWithCache(getRequest(LUMETO.BOOT_TRANSACTIONS), key, ['transactions']);
  }

  getBootSinkingFunds(): Promise<Answer<SinkingFundsReply>> {
    return this.getBootResource(LUMETO.BOOT_SINKING_FUNDS, 'bootstrap.sinkingFunds');
  }

  getBootPortfolio(): Promise<Answer<PortfolioReply>> {
    return this.getBootResource(LUMETO.BOOT_PORTFOLIO, 'bootstrap.portfolio');
  }

  getBootMerchantMap(): Promise<Answer<{ merchantMap: Record<string, MerchantRecord> }>> {
    return this.getBootResource(LUMETO.BOOT_MERCHANT_MAP, 'bootstrap.merchantMap');
  }

  getPortfolio(): Promise<Answer<PortfolioReply>> {
    return this.send(getRequest(LUMETO.BOOT_PORTFOLIO));
  }

  async getBanks(options: boolean | { bypassCache?: boolean } = {}): Promise<Answer<BanksPayload>> {
    const key = 'gocardless.banks';
    const names: ResourceName[] = ['banks', 'bankConnectionIdentityV1'];
    const request = getRequest(LUMETO.GET_BANKS);
    const isLive = typeof options === 'boolean' ? options : options.bypassCache === true;
    if (isLive) return this.fetchLiveResults(request, key, resolveCacheVersionSignature(names));
    clearProductTourBankCache(key);
    return this.fetchWithCache(request, key, names);
  }

  // Changes

  /** Lists that are saved whole are refused while the page has never read them. */
  async insert<Fields>(body: object, kind: string): Promise<Answer<Fields>> {
    const refusal = refuseUnreadSave(body, kind) as Answer<Fields> | null;
    if (refusal) return refusal;
    if (kind !== 'config') return this.send(postRequest(`/insert/${kind}`, body));
    const reply = await this.send<Fields>(postRequest('/insert/config', withKnownSettings(body)));
    if (reply?.success === true) noteSavedSettings(body);
    return reply;
  }

  delete<Fields>(body: object, kind: string): Promise<Answer<Fields>> {
    return this.send(postRequest(`/delete/${kind}`, body));
  }

  edit(change: { id: unknown; tag: string; updates: object }): Promise<Answer> {
    return this.send(postRequest(LUMETO.EDIT, change));
  }

  bulkTransaction(change: object): Promise<Answer> {
    return this.send(postRequest(LUMETO.BULK_TRANSACTION, change));
  }

  reportBug(report: object): Promise<Answer> {
    return this.insert(report, 'bug-report');
  }

  getBulkImportMappings(): Promise<Answer> {
    return this.getBootResource(LUMETO.BULK_IMPORT_MAPPINGS, 'bootstrap.bulkImportMap');
  }

  saveBulkImportMapping(mapping: object): Promise<Answer> {
    return this.send(postRequest(LUMETO.BULK_IMPORT_MAPPINGS, mapping));
  }

  importBulkTransactions(rows: object): Promise<Answer> {
    return this.send(postRequest(LUMETO.BULK_IMPORT_TRANSACTIONS, rows));
  }

  deleteBulkImportMapping(id: unknown): Promise<Answer> {
    return this.send(postRequest(LUMETO.DELETE_BULK_IMPORT_MAPPING, { id }));
  }

  // The ledger and what is worked out from it

  /** `listed` is the version of the rows that the page lists itself: while it is the newest, the answer leaves them out. */
  processTransactions(query: ProcessTransactionsQuery, listed = 0): Promise<Answer<ProcessTransactionsReply>> {
    const [path, kind] = listed > 0 ? [`/api/transaction/process?listed=${listed}`, 'listed.'] : ['/api/transaction/process', ''];
    const key = `transactions.${LumetoService.transactionCacheSchema}.${kind}${JSON.stringify(query)}`;
    return this.fetchWithCache(postRequest(path, query), key, ['transactions', 'config', 'cards']);
  }

  getTransactionFilterPresets(): Promise<Answer<PresetsReply>> {
    return this.fetchWithCache(getRequest(LUMETO.TRANSACTION_FILTER_PRESETS), 'transactionFilterPresets', ['filterPresets']);
  }

  async saveTransactionFilterPreset(preset: object): Promise<Answer<PresetsReply>> {
    return this.cacheTransactionFilterPresets(await this.send(postRequest(LUMETO.TRANSACTION_FILTER_PRESETS, preset)));
  }

  async deleteTransactionFilterPreset(id: unknown): Promise<Answer<PresetsReply>> {
    return this.cacheTransactionFilterPresets(await this.send(postRequest(LUMETO.DELETE_TRANSACTION_FILTER_PRESET, { id })));
  }

  /** Changes answer with the whole list, which spares the next read. */
  cacheTransactionFilterPresets(reply: Answer<PresetsReply>): Answer<PresetsReply> {
    const isList = reply?.success === true && Array.isArray(reply.presets);
    if (isList) cacheReply('transactionFilterPresets', resolveCacheVersionSignature(['filterPresets']), JSON.stringify(reply));
    return reply;
  }

  getCreditBalances(): Promise<Answer<CardBalancesReply>> {
    return this.send(getRequest(LUMETO.CREDIT_BALANCES));
  }

  getHeatmap(viewYear: unknown, currency: string): Promise<Answer> {
    const request = postRequest(LUMETO.HEATMAP, { viewYear, currency });
    return this.fetchWithCache(request, `heatmap.${yearsKey(viewYear)}`, ['transactions', 'config']);
  }

  getGaussianData(viewYear: unknown, includeDpaAllocations = false): Promise<Answer> {
    const mode = includeDpaAllocations === true ? 'allocated' : 'actual';
    const request = postRequest(LUMETO.GAUSSIAN, { viewYear, includeDpaAllocations });
    return this.fetchWithCache(request, `gaussian.v2.${yearsKey(viewYear)}.${mode}`, ['transactions', 'config']);
  }

  getComputedLoans(loanId: string | number | null = null): Promise<Answer> {
    return this.fetchWithCache(postRequest('/loans/engine', { loanId }), `computedLoans.${loanId ?? 'portfolio'}`, ['loans']);
  }

  getComputedRestEasy(): Promise<Answer<RestEasyEngineReply>> {
    return this.fetchWithCache(getRequest(LUMETO.REST_EASY_ENGINE), 'computedRestEasy.v2', ['restEasy']);
  }

  // Budgets

  getBudgetInsights(months?: unknown, years?: unknown, allYears = false): Promise<Answer> {
    const monthList = toTextList(months).join(',');
    const yearList = toTextList(years).join(',');
    const currency = UserState.CURRENCY.trim();
    const request = getRequest('/insights', {
      months: monthList || undefined,
      years: yearList || undefined,
      allYears: String(Boolean(allYears)),
      currency,
    });
    const scope = allYears ? 'all' : 'scoped';
    const parts = [monthList || '0', yearList || '1', scope, currency || 'default', formatDate(undefined, 'YYYY-MM-DD')];
    return this.fetchWithCache(request, `budgetInsights.${parts.join('.')}`, ['budgets', 'transactions']);
  }

  getBudgetSubscriptionInsights(tab = 'active'): Promise<Answer<SubscriptionTrackingReply>> {
    const activeTab = String(tab).trim() === 'cancelled' ? 'cancelled' : 'active';
    const request = getRequest(LUMETO.BUDGET_SUBSCRIPTION_INSIGHTS, { activeTab });
    return this.fetchWithCache(request, `budgetSubscriptionInsights.${activeTab}`, ['budgets', 'transactions', 'config']);
  }

  updateBudgetSubscriptionTracking(change: object): Promise<Answer<SubscriptionTrackingReply>> {
    return this.send(postRequest(LUMETO.BUDGET_SUBSCRIPTION_TRACKING, change));
  }

  prefetchBudgetInsightsCache({ months, years, allYears = false }: InsightsScope = {}): Promise<Answer> {
    return this.getBudgetInsights(months, years, allYears);
  }

  /** Warms what the budgets panel opens with. Never fails. */
  prefetchDefaultBudgetCaches(): Promise<PromiseSettledResult<unknown>[]> {
    return Promise.allSettled([
      this.prefetchBudgetInsightsCache({ months: [Calendar.MONTH], years: [Calendar.THIS_YEAR], allYears: false }),
      this.getBudgetSubscriptionInsights('active'),
    ]);
  }

  // Merchants

  merchantLookUp(query: object): Promise<Answer> {
    return this.send(postRequest(LUMETO.LOOKUP, query));
  }

  resolveMerchantAliases(names: object): Promise<Answer> {
    return this.send(postRequest(LUMETO.RESOLVE_MERCHANT_ALIASES, names));
  }

  reportMerchantIcon(report: object): Promise<Answer> {
    return this.send(postRequest(LUMETO.REPORT_MERCHANT_ICON, report));
  }

  // The whole of the user's money

  getFinancialSummary(): Promise<Answer<FinancialSummary>> {
    return this.fetchWithCache(getRequest(LUMETO.FINANCIAL_SUMMARY), 'financialSummary', summaryResources);
  }

  getCurrentFinancialSummary(): Promise<Answer<FinancialSummary>> {
    return this.send(getRequest(LUMETO.FINANCIAL_SUMMARY));
  }

  getFinancialActivity(limit: unknown = 50, offset: unknown = 0): Promise<Answer> {
    const count = Math.min(100, Math.max(1, wholeNumber(limit, 50)));
    const start = Math.max(0, wholeNumber(offset, 0));
    return this.send(getRequest(LUMETO.FINANCIAL_ACTIVITY, { limit: String(count), offset: String(start) }));
  }

  getMonthlyReportMonths(): Promise<Answer> {
    return this.send(getRequest(LUMETO.MONTHLY_REPORT_MONTHS));
  }

  getMonthlyReport(year: number, month: number): Promise<Answer> {
    return this.send(getRequest(LUMETO.MONTHLY_REPORT, { year: String(Math.trunc(year)), month: String(Math.trunc(month)) }));
  }

  markMonthlyReportSeen(year: number, month: number): Promise<Answer> {
    return this.send(postRequest(LUMETO.MONTHLY_REPORT_SEEN, { month: Math.trunc(month), year: Math.trunc(year) }));
  }
}
