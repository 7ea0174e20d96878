/*
 * Turns each operation on the user's data into a named route with a body, a query and a manner of
 * sending, and hands it to the inherited `ask` or `send`, which build the address and consult the
 * cache. What is decided here is how loose arguments are tidied, which cache key tells two answers
 * of one route apart, and when a kept reply is passed over. Inserts take a detour through
 * `sendInsert`, which may refuse them before anything is sent. Changes to filter presets write
 * their answer into the cache entry that the matching read uses.
 */
import { contract, type BodyOf, type RouteName } from '#domain/api/contract';
import type { ProcessTransactionsQuery } from '#domain/ledger/query';
import type { PresetsReply } from '#domain/ledger/replies';
import { Calendar } from '../constants';
import { formatDate } from '../dates';
import { toTextList } from '../state/selections';
import { UserState } from '../state/userState';
import type { Given } from './address';
import type { Answer } from './apiClient';
import { BankSyncService } from './bankSyncService';
import type { ReplyTo, Request } from './contractClient';
import { cacheReply, clearProductTourBankCache, resolveCacheVersionSignature } from './serviceCache';
import type { ReplaceableRead } from './tourReads';
import { sendInsert } from './wholeSaves';

/**
 * Goes through the route names one by one and keeps what follows `Start`: 'POST
 * /insert/bug-report' yields 'bug-report', and a route that starts otherwise yields nothing. A new
 * route in the contract thus becomes a valid kind by itself.
 */
type KindOf<Start extends string, Name extends RouteName = RouteName> = Name extends `${Start}${infer Kind}` ? Kind : never;
type InsertKind = KindOf<'POST /insert/'>;
type DeleteKind = KindOf<'POST /delete/'>;

interface InsightsScope {
  months?: unknown;
  years?: unknown;
  allYears?: boolean;
}

/** Sign-in requests: cookies travel both ways, but there is no session yet that a CSRF token could belong to. */
const beforeSignIn = { withAuth: false, credentials: 'include' } as const;

/** A whole number from a filter or an address; the fallback when there is none. */
function wholeNumber(value: unknown, fallback: number): number {
  // Zero counts as missing just like text without a number, so a limit of 0 becomes the fallback.
  // Decimals are cut off: '7.9' gives 7.
  return Number.parseInt(String(value), 10) || fallback;
}

/**
 * Names a choice of years for the cache, so that the same years in another order or with repeats
 * share one entry: [2025, 2024, 2025, 'x'] becomes '2024-2025'. Anything but an array is used as
 * its plain text.
 */
function yearsKey(viewYear: unknown): string {
  if (!Array.isArray(viewYear)) return String(viewYear);
  const years = viewYear.map(Number).filter(Number.isFinite).map(Math.trunc);
  // Without the comparison function the numbers would be sorted as text.
  return [...new Set(years)].sort((a, b) => a - b).join('-');
}

/**
 * The user's data, one operation for each request to the server. Instances hold no state: every container makes its
 * own. Replies to reads are kept with the resource versions they were made from and serve until one of those rises.
 */
export class LumetoService extends BankSyncService {
  /**
   * The reads that can be replaced for every instance at once. They are looked up here at every call, the service's
   * own calls included, so they must never be called in another way than through an instance.
   */
  static readonly reads: Pick<LumetoService, ReplaceableRead> = LumetoService.prototype;

  // Sign-in and account

  sendAuthRender(credentials: BodyOf<'POST /auth'>) {
    return this.ask('POST /auth', { body: credentials, ...beforeSignIn });
  }

  sendCreate(details: BodyOf<'POST /create'>) {
    return this.ask('POST /create', { body: details, ...beforeSignIn });
  }

  requestPasswordReset(details: BodyOf<'POST /forgot-password'>) {
    return this.ask('POST /forgot-password', { body: details, ...beforeSignIn });
  }

  verifyPasswordResetCode(details: BodyOf<'POST /forgot-password/verify'>) {
    return this.ask('POST /forgot-password/verify', { body: details, ...beforeSignIn });
  }

  resetPassword(details: BodyOf<'POST /reset-password'>) {
    return this.ask('POST /reset-password', { body: details, ...beforeSignIn });
  }

  verifyEmailCode(details: BodyOf<'POST /verify-email'>) {
    return this.ask('POST /verify-email', { body: details, ...beforeSignIn });
  }

  resendVerificationCode(details: BodyOf<'POST /verify-email/resend'>) {
    return this.ask('POST /verify-email/resend', { body: details, ...beforeSignIn });
  }

  /** Whose session the cookies hold; refused with "Unauthorized" when they hold none. */
  getAccountStatus() {
    // There is no body, so the manner of sending makes up the whole request.
    return this.ask('GET /account', beforeSignIn);
  }

  getAccountProfile() {
    return this.ask('GET /account');
  }

  updateAccountProfile(changes: BodyOf<'POST /account'>) {
    return this.ask('POST /account', { body: changes });
  }

  requestAccountEmailVerification(details: BodyOf<'POST /account/email-verification'>) {
    return this.ask('POST /account/email-verification', { body: details });
  }

  verifyAccountEmailCode(details: BodyOf<'POST /account/email-verification/verify'>) {
    return this.ask('POST /account/email-verification/verify', { body: details });
  }

  deleteAccount(details: BodyOf<'POST /account/delete'>) {
    return this.ask('POST /account/delete', { body: details });
  }

  getAccountDeletionStatus(receipt: string) {
    // The receipt travels in the body, which keeps it out of the address.
    return this.ask('POST /account/deletion-status', { body: { deletionReceiptToken: receipt } });
  }

  onboarding(answers: BodyOf<'POST /onboarded'>) {
    return this.ask('POST /onboarded', { body: answers });
  }

  markIntroSeen() {
    return this.ask('POST /intro/seen');
  }

  // What the stores are filled from

  getBootConfig() {
    return this.ask('GET /api/config');
  }

  getBootCards() {
    // Nothing is asked beyond the route itself, so the key is the route's own name in the cache,
    // `cache.bootstrap.cards`.
    return this.ask('GET /api/cards');
  }

  getBootBudgets() {
    return this.ask('GET /api/budgets');
  }

  getBootTransactions() {
    return this.ask('GET /api/transactions/bootstrap');
  }

  getBootSinkingFunds() {
    return this.ask('GET /api/sinking-funds');
  }

  getBootPortfolio() {
    return this.ask('GET /api/portfolio');
  }

  getBootMerchantMap() {
    return this.ask('GET /api/merchant-icons/map');
  }

  getPortfolio() {
    // Asks the same route as `getBootPortfolio` but passes over a kept reply. Where the contract
    // has the route's replies kept, a successful answer still replaces the kept one, so the next
    // boot read profits from it.
    return this.ask('GET /api/portfolio', { isLive: true });
  }

  async getBanks(options: boolean | { bypassCache?: boolean } = {}) {
    // A bare `true` and `{ bypassCache: true }` mean the same; without an argument a kept reply
    // will do.
    const isLive = typeof options === 'boolean' ? options : options.bypassCache === true;
    // The product tour's bank may sit in the cache under a signature that still matches, so it has
    // to go before the cache is read. A live read doesn't look there and can skip this.
    if (!isLive) clearProductTourBankCache(contract['GET /goCardless/getBanks'].keptAs);
    return this.send('GET /goCardless/getBanks', { isLive });
  }

  // Changes

  /** Lists that are saved whole are refused while the page has never read them. */
  insert<Kind extends InsertKind>(body: BodyOf<`POST /insert/${Kind}`> & object, kind: Kind): Promise<ReplyTo<`POST /insert/${Kind}`>> {
    // `sendInsert` makes the request only by calling the function it is given, with the body it
    // has completed. When it refuses, that function is never called and the caller gets a reply
    // with `success: false`.
    return sendInsert(kind, body, (complete) => this.post(`POST /insert/${kind}`, complete));
  }

  delete<Kind extends DeleteKind>(body: BodyOf<`POST /delete/${Kind}`>, kind: Kind): Promise<ReplyTo<`POST /delete/${Kind}`>> {
    // Goes straight out: a deletion passes none of the checks that `insert` applies.
    return this.post(`POST /delete/${kind}`, body);
  }

  /** The compiler can't tell what a route takes whose kind is still open. */
  private post<Name extends RouteName>(name: Name, body: unknown): Promise<ReplyTo<Name>> {
    return this.send(name, ...([{ body }] as unknown as Given<Request<Name>>));
  }

  edit(change: BodyOf<'POST /insert/edit'>) {
    // Though its address starts like those of `insert`, an edit changes what is already there and
    // doesn't pass through `sendInsert`.
    return this.ask('POST /insert/edit', { body: change });
  }

  bulkTransaction(change: BodyOf<'POST /api/transaction/bulk'>) {
    return this.ask('POST /api/transaction/bulk', { body: change });
  }

  reportBug(report: BodyOf<'POST /insert/bug-report'>): Promise<Answer> {
    return this.insert(report, 'bug-report');
  }

  getBulkImportMappings({ isLive = false } = {}) {
    return this.send('GET /api/bulk-import/mappings', { isLive });
  }

  saveBulkImportMapping(mapping: BodyOf<'POST /api/bulk-import/mappings'>) {
    return this.ask('POST /api/bulk-import/mappings', { body: mapping });
  }

  importBulkTransactions(rows: BodyOf<'POST /api/bulk-import/transactions'>) {
    return this.ask('POST /api/bulk-import/transactions', { body: rows });
  }

  deleteBulkImportMapping(id: string) {
    return this.ask('POST /delete/bulk-import/mapping', { body: { id } });
  }

  // The ledger and what is worked out from it

  /** `listed` is the version of the rows that the page lists itself: while it is the newest, the answer leaves them out. */
  processTransactions(query: ProcessTransactionsQuery, listed = 0) {
    // The text of the query serves as its cache key, so the same filters with their properties in
    // another order count as a different question.
    const text = JSON.stringify(query);
    if (listed <= 0) return this.send('POST /api/transaction/process', { body: query, keptFor: text });
    // An answer without the rows must never be served to a caller that needs them, hence the
    // prefix that keeps the two forms apart. The version itself stays out of the key; it is only
    // sent, as a parameter of the address.
    return this.send('POST /api/transaction/process', { query: { listed }, body: query, keptFor: `listed.${text}` });
  }

  getTransactionFilterPresets() {
    return this.ask('GET /api/transaction/filter-presets');
  }

  async saveTransactionFilterPreset(preset: BodyOf<'POST /api/transaction/filter-presets'>) {
    // The reply is handed on unchanged, whether it could be kept or not.
    return this.cacheTransactionFilterPresets(await this.ask('POST /api/transaction/filter-presets', { body: preset }));
  }

  async deleteTransactionFilterPreset(id: number | string) {
    return this.cacheTransactionFilterPresets(await this.ask('POST /delete/transaction/filter-preset', { body: { id } }));
  }

  /** Changes answer with the whole list, which spares the next read. */
  cacheTransactionFilterPresets<Reply extends PresetsReply>(reply: Answer<Reply>): Answer<Reply> {
    // The key and the signing resources are those of the read, so `getTransactionFilterPresets`
    // finds what is stored here.
    const { keptAs, signedBy } = contract['GET /api/transaction/filter-presets'];
    // A refusal, or a success without the list, leaves the kept list as it was.
    const isList = reply?.success === true && Array.isArray(reply.presets);
    // The signature is taken after the answer has come, unlike in `send`: this list already
    // contains the change, so it belongs to the versions that hold now.
    if (isList) cacheReply(keptAs, resolveCacheVersionSignature(signedBy), JSON.stringify(reply));
    return reply;
  }

  getCreditBalances() {
    return this.send('GET /api/credit/balances');
  }

  getHeatmap(viewYear: unknown, currency: string) {
    // The server gets the years as they were given; only the key is tidied.
    return this.send('POST /charts/heatmap', { body: { viewYear, currency }, keptFor: yearsKey(viewYear) });
  }

  getGaussianData(viewYear: unknown, includeDpaAllocations = false) {
    // Both modes ask the same route, so the key has to tell them apart: [2025] with allocations is
    // kept as '2025.allocated' and without them as '2025.actual'.
    const mode = includeDpaAllocations === true ? 'allocated' : 'actual';
    const body = { viewYear, includeDpaAllocations };
    return this.send('POST /api/charts/gaussian', { body, keptFor: `${yearsKey(viewYear)}.${mode}` });
  }

  getComputedLoans(loanId: string | number | null = null) {
    // Null asks for all loans together and is kept as 'portfolio'. Only null and undefined do so;
    // a loan with the id 0 keeps its own key.
    return this.send('POST /loans/engine', { body: { loanId }, keptFor: String(loanId ?? 'portfolio') });
  }

  getComputedRestEasy() {
    return this.send('GET /restEasy/engine');
  }

  // Budgets

  getBudgetInsights(months?: unknown, years?: unknown, allYears = false) {
    const monthList = toTextList(months).join(',');
    const yearList = toTextList(years).join(',');
    const currency = UserState.CURRENCY.trim();
    // An empty list becomes undefined, which leaves the parameter out of the address instead of
    // sending it blank.
    const query = { months: monthList || undefined, years: yearList || undefined, allYears: Boolean(allYears), currency };
    const scope = allYears ? 'all' : 'scoped';
    // The fillers hold the place of empty parts, so that months without years can't end up under
    // the same key as years without months. March 2025 in pounds gives '3.2025.scoped.£.' and the
    // day, and with the day in the key the next day asks afresh.
    const parts = [monthList || '0', yearList || '1', scope, currency || 'default', formatDate(undefined, 'YYYY-MM-DD')];
    return this.send('GET /insights', { query, keptFor: parts.join('.') });
  }

  getBudgetSubscriptionInsights(tab = 'active') {
    // Only the exact lower-case word selects the cancelled ones, blanks around it aside.
    // 'Cancelled' and anything unknown fall back to the active tab.
    const activeTab = String(tab).trim() === 'cancelled' ? 'cancelled' : 'active';
    return this.send('GET /api/budgets/subscription-insights', { query: { activeTab }, keptFor: activeTab });
  }

  updateBudgetSubscriptionTracking(change: BodyOf<'POST /api/budgets/subscription-tracking'>) {
    return this.ask('POST /api/budgets/subscription-tracking', { body: change });
  }

  prefetchBudgetInsightsCache({ months, years, allYears = false }: InsightsScope = {}) {
    // An ordinary read whose use lies in the reply it leaves in the cache: the same arguments
    // later on the same day find it there.
    return this.getBudgetInsights(months, years, allYears);
  }

  /** Warms what the budgets panel opens with. Never fails. */
  prefetchDefaultBudgetCaches(): Promise<PromiseSettledResult<unknown>[]> {
    // Both reads start at once, and the failure of one neither stops the other nor rejects the
    // result. They are called through `this`, so replaced reads take effect here as well.
    return Promise.allSettled([
      this.prefetchBudgetInsightsCache({ months: [Calendar.MONTH], years: [Calendar.THIS_YEAR], allYears: false }),
      this.getBudgetSubscriptionInsights('active'),
    ]);
  }

  // Merchants

  merchantLookUp(query: BodyOf<'POST /search/lookup'>) {
    return this.ask('POST /search/lookup', { body: query });
  }

  resolveMerchantAliases(names: BodyOf<'POST /api/merchant-icons/resolve-aliases'>) {
    return this.ask('POST /api/merchant-icons/resolve-aliases', { body: names });
  }

  reportMerchantIcon(report: BodyOf<'POST /merchant-icons/report'>) {
    return this.ask('POST /merchant-icons/report', { body: report });
  }

  // The whole of the user's money

  getFinancialSummary() {
    return this.send('GET /api/financial/summary');
  }

  getCurrentFinancialSummary() {
    // For callers that need the figures as they are now; `getFinancialSummary` may answer with a
    // kept reply.
    return this.send('GET /api/financial/summary', { isLive: true });
  }

  getFinancialActivity(limit: unknown = 50, offset: unknown = 0) {
    // Keeps the page size between 1 and 100: 500 becomes 100 and -3 becomes 1, while 0 counts as
    // missing and becomes 50.
    const count = Math.min(100, Math.max(1, wholeNumber(limit, 50)));
    // A negative start becomes 0, the beginning of the list.
    const start = Math.max(0, wholeNumber(offset, 0));
    return this.send('GET /api/financial/activity', { query: { limit: count, offset: start } });
  }

  getMonthlyReportMonths() {
    return this.send('GET /api/financial/monthly-report/months');
  }

  getMonthlyReport(year: number, month: number) {
    // No key is given, so where replies are kept the query itself tells the months apart.
    return this.send('GET /api/financial/monthly-report', { query: { year: Math.trunc(year), month: Math.trunc(month) } });
  }

  markMonthlyReportSeen(year: number, month: number) {
    return this.ask('POST /api/financial/monthly-report/seen', { body: { month: Math.trunc(month), year: Math.trunc(year) } });
  }
}
