import { topDialog } from '#containers/shared-ui/dialogKeyboard';
import { isUserBusy } from '#containers/shared-ui/unfinished/userBusy';
import { appVersion } from '#core/appVersion';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { whileBusy } from '#core/elements/whileBusy';
import { EventBus, type Remover } from '#core/eventBus';
import { UNCONFIRMED } from '#core/service/lostAnswer';
import { LumetoService } from '#core/service/lumetoService';
import { UserState } from '#core/state/userState';
import type { ResourceName } from '#domain/resources';
import { Question, type QuestionTexts } from './question';
import { reloadWorkspace } from './reloadWorkspace';
import { ReviewPrompt } from './review/reviewPrompt';
import { saveDraft } from './saving';
import { SettingsDraft } from './settingsDraft';
import type { SettingsPages } from './settingsPages';
import type { SettingsPanel, SettingsTab } from './settingsTab';
import { showSettingsWarning } from './settingsWarning';

declare module '#core/eventBus' {
  interface Topics {
    'Settings:OpenTab': { tab: string };
    'Settings:ProductTourReset': { tab?: string } | undefined;
    'LinkedBank:OpenSettingsConnection': void;
  }
}

const defaultTab = 'account';
const FADE_MS = 100;
const lookMs = 1000;
/** What lies below the panel. */
const covered = 'tool-bar-container, financial-overview-container, input-ledger-container, .main';

/** The panel over the workspace in which everything about it is chosen. It is built when somebody first opens it. */
export class Settings extends Container implements SettingsPanel {
  static override readonly containerId = 'Settings';

  readonly service = new LumetoService();
  readonly draft = new SettingsDraft(() => this.syncDirtyState());
  readonly #leaving = new Question('settingsUnsavedChangesPopup', 'discardSettingsChanges', 'cancelSettingsClose');
  readonly #question = new Question('settingsQuestionPopup', 'settingsQuestionYes', 'settingsQuestionNo');
  #pages: SettingsPages | null = null;
  #loading: Promise<SettingsPages> | null = null;
  #reviewPrompt: ReviewPrompt | null = null;
  #isOpen = false;
  #isSaving = false;
  #currencyTimer = 0;
  #returnFocus: Element | null = null;
  readonly #subscriptions: Remover[];
  /** Of all amounts on the page. */
  readonly #shownRegion = UserState.REGION;

  constructor(host: HTMLElement) {
    super(host);
    this.#subscriptions = [
      EventBus.subscribe('Settings:OpenTab', ({ tab }) => this.openTab(tab)),
      EventBus.subscribe('LinkedBank:OpenSettingsConnection', () => this.openTab('connected-accounts')),
      // The server stores what is on its way without this page.
      EventBus.subscribe('Workspace:LeaveWork', ({ endsPage }) => (endsPage && this.#isSaving) || this.leave()),
      EventBus.subscribe('Workspace:FindLoss', (loss) => (loss.isFound ||= this.#isOpen && !this.#isSaving && this.#hasChanges)),
      EventBus.subscribe('Settings:ProductTourReset', (request) => this.#startOver(request?.tab ?? defaultTab)),
      // From then on the panel opens at once.
      EventBus.subscribe('Review:SessionReady', () => requestIdleCallback(() => this.#load())),
      EventBus.subscribe('Realtime:ResourcesChanged', ({ resources }) => this.#followNews(resources)),
    ];
  }

  override onInit(): void {
    this.#reviewPrompt = new ReviewPrompt(this.service, () => this.openTab('review'));
    UiElement.getId('settingsAppVersion').text(appVersion).attr('aria-label', `Lumeto version ${appVersion}`);
    UiEvents.onClick('#settings', () => this.openTab(defaultTab));
    UiEvents.onClick('.settingsOption', (_event, { dataset }) => this.openTab(dataset.settingsTab!));
    UiEvents.onClick('#settingsAppVersion', () => EventBus.emit('Changelog:Open', { version: appVersion }));
    UiEvents.onClick('#saveSettings', () => whileBusy('saveSettings', () => this.#save()));
    UiEvents.onClick('#closeSettingsSideBar', () => this.leave());
    // Last of all, so that what lies on top closes first.
    UiElement.onEventDo(window, 'keydown', 'Settings:escape', (event) => {
      const { activeElement } = document;
      const isHere = activeElement === document.body || activeElement?.closest('#settingsContainer');
      if (this.#isOpen && isHere && event.key === 'Escape' && !event.defaultPrevented) void this.leave();
    });
    const page = document.getElementById('settingsPage')!;
    page.addEventListener('scroll', () => (page.dataset.scrolled = String(page.scrollTop > 0)), { passive: true });
  }

  override onDestroy(): void {
    for (const unsubscribe of this.#subscriptions) unsubscribe();
    this.#reviewPrompt?.stop();
    window.clearTimeout(this.#currencyTimer);
  }

  async openTab(id: string): Promise<void> {
    const pages = await this.#load();
    const wasOpen = this.#isOpen;
    if (!wasOpen) this.#open();
    if (!this.#select(pages, id, wasOpen)) this.#select(pages, defaultTab, wasOpen);
    const panel = document.getElementById('settingsContainer')!;
    // Somebody may be typing in a dialog that has opened over the panel meanwhile.
    const isCovered = topDialog()?.closest('[inert]') === null;
    if (!isCovered && !panel.contains(document.activeElement))
      panel.querySelector<HTMLElement>('.settingsNavBarActive')?.focus({ preventScroll: true });
  }

  async ask(texts: QuestionTexts): Promise<boolean> {
    // What leads to a question may take so long that nobody waits for it any more.
    return this.#isOpen && this.#question.ask(texts);
  }

  syncDirtyState(): void {
    const button = document.getElementById('saveSettings');
    if (!button) return;
    const isShown = this.#hasChanges && !this.#tabs.some((tab) => tab.holdsSave);
    button.dataset.shown = String(isShown);
    button.ariaHidden = String(!isShown);
    button.inert = !isShown;
  }

  get #tabs(): SettingsTab[] {
    return [...(this.#pages?.tabs.values() ?? [])];
  }

  get #hasChanges(): boolean {
    return this.draft.hasChanges || this.#tabs.some((tab) => tab.hasChanges);
  }

  #load(): Promise<SettingsPages> {
    this.#loading ??= import('./settingsPages').then((module) => (this.#pages ??= new module.SettingsPages(this)));
    return this.#loading;
  }

  #open(): void {
    this.#isOpen = true;
    this.#returnFocus = document.activeElement;
    this.draft.reset();
    clearRefusals();
    for (const tab of this.#tabs) tab.onOpen?.();
    this.#render();
    for (const area of document.querySelectorAll<HTMLElement>(covered)) area.inert = true;
    UiElement.getId('settingsContainer').fadeIn(FADE_MS, 'grid', 0, null, false);
  }

  #render(): void {
    for (const tab of this.#tabs) tab.render?.();
    this.syncDirtyState();
  }

  #followNews(resources: readonly ResourceName[]): void {
    this.#showCurrency();
    if (!this.#isOpen) return;
    if (resources.includes('config')) this.draft.followSettings();
    if (resources.includes('cards')) this.draft.followCards();
    for (const tab of this.#tabs) if (!tab.follows || resources.includes(tab.follows)) tab.render?.();
    this.syncDirtyState();
  }

  /** No panel draws its amounts anew for another currency: the whole page does, once nobody is in the middle of something. */
  #showCurrency(): void {
    window.clearTimeout(this.#currencyTimer);
    if (UserState.REGION === this.#shownRegion) return;
    if (isUserBusy()) this.#currencyTimer = window.setTimeout(() => this.#showCurrency(), lookMs);
    else void reloadWorkspace();
  }

  /** For the product tour, which has put other settings into the stores. */
  async #startOver(id: string): Promise<void> {
    const pages = await this.#load();
    this.draft.reset();
    this.#render();
    this.#select(pages, id, this.#isOpen);
  }

  /** The body names the tab in sight, for what has to make room. */
  #select(pages: SettingsPages, id: string, wasInSight: boolean): boolean {
    const isKnown = pages.select(id, wasInSight);
    if (isKnown && this.#isOpen) document.body.dataset.settings = id;
    return isKnown;
  }

  async #save(): Promise<void> {
    clearRefusals();
    const tabs = [...this.#pages!.tabs];
    for (const [id, tab] of tabs) if (!(tab.check?.() ?? true)) return this.openTab(id);
    for (const [id, tab] of tabs) if (!((await tab.confirm?.()) ?? true)) return this.openTab(id);
    const pages = document.querySelector<HTMLElement>('#settingsPage > .settings')!;
    // What is edited from here on would be lost when the page reloads.
    pages.inert = true;
    this.#isSaving = true;
    const isSaved = await this.#send();
    if (isSaved) return reloadWorkspace();
    pages.inert = false;
    this.#isSaving = false;
    this.syncDirtyState();
  }

  /** False as soon as the server refuses something; the user then knows what, and finds it unsaved. */
  async #send(): Promise<boolean> {
    for (const [id, tab] of this.#pages!.tabs) {
      if (!tab.hasChanges || (await tab.save?.())) continue;
      void this.openTab(id);
      return false;
    }
    const refusals = await saveDraft(this.service, this.draft);
    for (const { setting, message, isLost } of refusals) {
      const place = document.querySelector(`[data-refusal~="${CSS.escape(setting)}"]`);
      const block = place?.closest<HTMLElement>('.settingsBlock');
      if (block) void this.openTab(block.dataset.settingsTab!);
      if (place) place.textContent = message;
      showSettingsWarning(isLost ? UNCONFIRMED : 'Settings Not Saved', message);
    }
    return refusals.length === 0;
  }

  async leave(): Promise<boolean> {
    // What is on its way can't be discarded any more.
    if (this.#isOpen && !this.#isSaving && (!this.#hasChanges || (await this.#leaving.ask()))) this.#close();
    return !this.#isOpen;
  }

  #close(): void {
    if (!this.#isOpen || this.#tabs.some((tab) => tab.onClose?.() === false)) return;
    this.#isOpen = false;
    delete document.body.dataset.settings;
    this.#leaving.close();
    this.#question.close();
    for (const area of document.querySelectorAll<HTMLElement>(covered)) area.inert = false;
    if (this.#returnFocus instanceof HTMLElement) this.#returnFocus.focus();
    UiElement.getId('settingsContainer').fadeOut(FADE_MS, 0, false);
    // Nobody is asked about them again.
    this.draft.reset();
    this.syncDirtyState();
  }
}

function clearRefusals(): void {
  for (const place of document.querySelectorAll('.settings [data-refusal]')) place.textContent = '';
}
