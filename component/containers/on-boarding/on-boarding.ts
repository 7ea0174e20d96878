import { signOut } from '#containers/auth/signOut';
import { Loader } from '#containers/loader/loader';
import { Calendar } from '#core/constants';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { whileBusy } from '#core/elements/whileBusy';
import { EventBus } from '#core/eventBus';
import { stateFlag } from '#core/hostBridge';
import { titleCase } from '#core/markup';
import { regionOptions } from '#core/regionOptions';
import { LumetoService } from '#core/service/lumetoService';
import { SnapTradeService } from '#core/service/snapTradeService';
import { getStored } from '#core/state/storage';
import { UserState } from '#core/state/userState';
import type { BodyOf } from '#domain/api/contract';
import type { LoginPayload } from '#domain/session';
import { AccountList } from './accountList';
import { applyRegion, chosenRegion, enteredAnswers, enteredBalances, resumeAnswers } from './answers';
import { BankConnectionHelper } from './banks/bankConnectionHelper';
import { BrokerageStep } from './brokerageStep';
import { leaveEndedSession } from './endedSession';
import { clearMessage } from './fieldMessages';
import { isInputInvalid } from './pageChecks';
import { isPopupOpen } from './popups';
import { firstPage, lastPage, showPage, syncCompletionControls, syncProgressUi } from './progress';
import { setupDraft } from './setupDraft';
import { settleWarnings, warn } from './warnings';

type OnboardingPayload = BodyOf<'POST /onboarded'>;

declare module '#core/eventBus' {
  interface Topics {
    /** The account is set up; who emits it waits until the workspace has loaded. */
    'OnBoarding:Completed': LoginPayload;
  }
}

/** The last page's is its heading: an Enter too many must not finish the set-up. */
const firstFields: Record<number, string> = { 2: 'OB_region', 3: 'OB_baseline', 4: 'OB_bankName', 5: 'OB_brokerageTitle' };
const accountsPage = 4;

/** The first set-up of an account: five pages, sent as one. */
export class OnBoarding extends Container {
  static override readonly containerId = 'OnBoarding';

  private readonly snapTradeService = new SnapTradeService();
  private readonly lumetoService = new LumetoService();
  private readonly bankConnection = new BankConnectionHelper(this.lumetoService, warn);
  private readonly accounts = new AccountList(this.bankConnection);
  private readonly brokerage = new BrokerageStep(this.snapTradeService);

  private page = firstPage;
  private savingOnboarding = false;
  /** Built by the last attempt to save; until the server has answered it, only the same may be sent again. */
  private completionPayload: OnboardingPayload | null = null;
  private onboardingDestroyed = false;

  override onInit(): void {
    UiElement.onEvent('onboardingForm', 'submit', 'onboardingSubmit', (event) => event.preventDefault());
    for (const type of ['input', 'change'])
      UiElement.onEvent('onboardingForm', type, 'onboardingAnswers', (event) => this.followAnswer(event));
    UiEvents.onClick('#nextOnboardPage', (event) => this.nextPage(event.detail > 1));
    UiEvents.onClick('#previousOnboardPage', () => this.previousPage());
    UiEvents.onClick('.onboardingStepItem', (_event, item) => this.returnToPage(Number(item.dataset.obStepNav)));
    UiEvents.onClick('#OB_logout', () => whileBusy('OB_logout', () => this.logout()));
    this.attachAccountListeners();
    this.attachBankListeners();
    UiEvents.onClick('#OB_connectSnapTrade', () => whileBusy('OB_connectSnapTrade', () => this.brokerage.connectSnapTrade()));
    UiEvents.onClick('#OB_refreshSnapTrade', () => whileBusy('OB_refreshSnapTrade', () => this.brokerage.refreshSnapTradeConnections()));
  }

  override afterInit(): void {
    UiElement.getId('OB_region').addOptions(regionOptions());
    UiElement.getId('OB_username').text(titleCase(getStored('username') ?? 'Beta Tester'));
    const draft = setupDraft.read();
    resumeAnswers(draft);
    if (draft.cards) this.accounts.resume(draft.cards);
    this.accounts.syncBankAccountList();
    this.setupPageSelection(draft.page ?? firstPage);
    // Before the loading screen goes, nothing here can take the focus.
    const stop = EventBus.subscribe('Loader:RevealStart', () => {
      stop();
      this.focusFirstField();
    });
    void this.bankConnection.resume(draft);
    void this.brokerage.refreshSnapTradeConnections();
  }

  override onDestroy(): void {
    this.onboardingDestroyed = true;
    this.bankConnection.stopConnectionWatch();
    this.brokerage.stopWatching();
  }

  private attachAccountListeners(): void {
    UiElement.onEvent('OB_region', 'change', 'onboardingRegion', () => this.syncRegionSelection());
    // The second click of a double click finds the fields empty again.
    UiEvents.onClick('#OB_addBankAccount', ({ detail }) => detail > 1 || this.accounts.addBankAccount());
    UiEvents.onClick('.OB_cardRowDelete', (_event, button) => this.accounts.deleteBankCard(button));
    const addByKey = (event: KeyboardEvent) => {
      event.preventDefault();
      this.accounts.addBankAccount();
    };
    UiElement.onEvent('OB_bankName', 'keydown', 'onboardingAddAccount', addByKey, { key: 'Enter' });
  }

  private attachBankListeners(): void {
    const { bankConnection } = this;
    UiEvents.onClick('.OB_connectBankAccount', (_event, button) => bankConnection.openBankPicker(button));
    UiEvents.onClick('#OB_closeBankPicker', () => bankConnection.closeBankPicker());
    UiEvents.onClick('#OB_openBankingConnect', () => whileBusy('OB_openBankingConnect', () => bankConnection.getConnectLink()));
    UiEvents.onClick('#abortConnection', () => whileBusy('abortConnection', () => bankConnection.cancelConnection()));
    UiEvents.onClick('#clickToCopyUrl', () => bankConnection.copyConnectionUrl());
    UiElement.onEvent('OB_bankInstitution', 'change', 'onboardingInstitution', () => bankConnection.syncBankPickerConnectState());
    UiElement.onEvent('OB_bankPickerPopup', 'click', 'onboardingBackdrop', ({ target, currentTarget }) => {
      if (target === currentTarget) bankConnection.closeBankPicker();
    });
    // On the document: a button that gets disabled leaves the focus, and with it the keys, outside the pop-up.
    const closeByKey = () => isPopupOpen('OB_bankPickerPopup') && bankConnection.closeBankPicker();
    UiElement.onEvent(document, 'keydown', 'onboardingEscape', closeByKey, { key: 'Escape' });
  }

  private setupPageSelection(page: number): void {
    this.page = Math.min(Math.max(page, firstPage), lastPage);
    showPage(this.page);
    syncProgressUi(this.page);
    this.keepAnswers();
    this.focusFirstField();
  }

  private keepAnswers(): void {
    setupDraft.note({ page: this.page, ...enteredAnswers() });
  }

  private followAnswer(event: Event): void {
    clearMessage(event);
    this.keepAnswers();
  }

  private focusFirstField(): void {
    document.getElementById(firstFields[this.page] ?? 'nextOnboardPage')?.focus();
  }

  private syncRegionSelection(): void {
    const region = chosenRegion();
    if (region) applyRegion(region);
  }

  /** The second click of two, meant for the page before, must not finish the set-up. */
  private nextPage(isSecondClick: boolean): void {
    if (this.savingOnboarding || (isSecondClick && this.page === lastPage)) return;
    if (this.page === accountsPage && !this.accounts.addTyped()) return;
    if (!this.completionPayload && isInputInvalid(this.page)) return;
    if (this.page === lastPage) void this.saveOnboarding();
    else this.turnTo(this.page + 1);
  }

  private previousPage(): void {
    this.returnToPage(this.page - 1);
  }

  private returnToPage(page: number): void {
    if (this.savingOnboarding || this.completionPayload || page < firstPage || page >= this.page) return;
    this.turnTo(page);
  }

  private turnTo(page: number): void {
    settleWarnings();
    this.setupPageSelection(page);
  }

  private async saveOnboarding(): Promise<void> {
    if (this.savingOnboarding || this.onboardingDestroyed) return;
    this.savingOnboarding = true;
    this.syncControls();
    let reply: LoginPayload | null = null;
    try {
      this.completionPayload ??= await this.buildPayload();
      if (this.completionPayload) reply = await this.sendSetup(this.completionPayload);
    } catch (failure) {
      const text = failure instanceof Error ? failure.message : '';
      warn('Setup Not Saved', text || 'Your setup could not be saved. Please try again.');
    }
    if (reply && !this.onboardingDestroyed) await this.enterWorkspace(reply);
    this.savingOnboarding = false;
    if (!this.onboardingDestroyed) this.syncControls();
  }

  /** Null when a page has to be mended first; that page then shows. */
  private async buildPayload(): Promise<OnboardingPayload | null> {
    for (const page of [2, 3, 4]) {
      if (!isInputInvalid(page)) continue;
      this.setupPageSelection(page);
      return null;
    }
    const { DEBIT, CREDIT } = UserState.CARDS;
    return {
      region: enteredAnswers().region,
      ...enteredBalances(),
      year: Calendar.THIS_YEAR,
      cards: { DEBIT: [...DEBIT], CREDIT: [...CREDIT] },
      bankMappings: await this.bankConnection.cards.getBankCardMappings(),
    };
  }

  private async sendSetup(payload: OnboardingPayload): Promise<LoginPayload> {
    const reply = await this.lumetoService.onboarding(payload).catch(() => {
      // The failure itself speaks of ports and sockets.
      throw new Error('Lumeto could not reach the server. Your answers are kept, so you can try again.');
    });
    if (reply.success === true && reply.hasOnboarded === true) return reply as LoginPayload;
    if (leaveEndedSession(reply)) throw new Error('You have been signed out. Sign in again to finish: your answers are kept.');
    if (reply.code === 'ONBOARDING_SETUP_REJECTED') this.completionPayload = null;
    throw new Error(reply.message || 'Your setup has not been confirmed. Please try again.');
  }

  private async enterWorkspace(reply: LoginPayload): Promise<void> {
    void stateFlag('auth.onboarded', true).catch(() => {});
    setupDraft.clear();
    settleWarnings();
    await Loader.toggle(true);
    await UiEvents.wait(40);
    UiElement.getId('onboarding').fadeOut(100);
    await UiEvents.wait(300);
    if (this.onboardingDestroyed) return;
    this.onDestroy();
    for (const host of document.querySelectorAll('on-boarding-container')) host.remove();
    await EventBus.emitAsync('OnBoarding:Completed', reply);
    if (reply.message) warn('Set Up Already', reply.message);
  }

  private syncControls(): void {
    const isHeld = this.completionPayload !== null;
    syncCompletionControls({ isSaving: this.savingOnboarding, isHeld });
    if (!this.savingOnboarding && !isHeld) syncProgressUi(this.page);
  }

  private async logout(): Promise<void> {
    if (this.savingOnboarding) return;
    await signOut(this.lumetoService).catch(() =>
      warn('Not Logged Out', 'Lumeto could not reach the server. Check your connection and try again.'),
    );
  }
}
