import { Modal } from '#containers/shared-ui/modal';
import '#containers/tool-bar/monthlyReportButton';
import { isUserBusy } from '#containers/shared-ui/unfinished/userBusy';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { write } from '#core/elements/write';
import { EventBus, type Remover } from '#core/eventBus';
import '#core/ledger/ledgerTopics';
import { html } from '#core/markup';
import { pause } from '#core/motion/motion';
import { LumetoService } from '#core/service/lumetoService';
import { UserState } from '#core/state/userState';
import type { MonthlyReport as Report, MonthlyReportMonth } from '#domain/monthlyReport';
import { LoadingNote } from './loadingNote';
import { isLastMonth, isSameMonth, MonthPicker, type MonthList } from './monthPicker';
import { sayWhyThereIsNone } from './noReports';
import { reportPage } from './reportTemplates';
import { SeenReports } from './seenReports';

declare module '#core/eventBus' {
  interface Topics {
    'MonthlyReport:ProductTourClose': void;
    'MonthlyReport:ProductTourReset': void;
  }
}

const firstLookMs = 2400;
const changeMs = 140;

const isMonth = ({ year, month }: MonthlyReportMonth) => Number.isInteger(year) && Number.isInteger(month) && month >= 1 && month <= 12;

/** The server's look back on each month that is over. */
export class MonthlyReport extends Container {
  static override readonly containerId = 'MonthlyReport';

  readonly #service = new LumetoService();
  readonly #seen = new SeenReports(this.#service);
  readonly #loading = new LoadingNote();
  readonly #picker = new MonthPicker((month) => this.#change(month));
  readonly #modal = new Modal({
    id: 'monthlyReportContainer',
    closeButtonId: 'closeMonthlyReport',
    fadeMs: 100,
    onDismiss: () => (this.#picker.isOpen ? this.#picker.open(false) : this.close()),
  });
  readonly #list: MonthList = { months: [], isLoading: false, hasFailed: false, shown: null };
  #report: Report | null = null;
  #hasFailed = false;
  #isChanging = false;
  /** Only the report asked for last is shown. */
  #generation = 0;
  #monthsUnderWay: Promise<void> | null = null;
  #lookTimer = 0;
  #subscriptions: Remover[] = [];

  override onInit(): void {
    this.#picker.attach(() => this.#list.months);
    UiElement.onEvent(document.body, 'keydown', 'monthlyReport', (event) => this.#turn(event as unknown as KeyboardEvent));
    this.#render();
    this.#subscriptions = [
      EventBus.subscribe('MonthlyReport:OpenLatest', () => this.openLatest()),
      EventBus.subscribe('MonthlyReport:RequestAvailability', () => this.loadMonths()),
      EventBus.subscribe('MonthlyReport:ProductTourClose', () => this.close({ isSilent: true })),
      EventBus.subscribe('MonthlyReport:ProductTourReset', () => this.#reset()),
      // A month may have ended, or its rows may have come or changed.
      EventBus.subscribe('Realtime:ResourcesChanged', ({ resources }) => {
        if (resources.some((name) => ['transactions', 'budgets', 'restEasy', 'cards'].includes(name))) this.#follow();
      }),
      EventBus.subscribe('RecentChanges:Record', () => this.#follow()),
    ];
    void this.loadMonths();
    this.#lookTimer = window.setTimeout(() => void this.#openUnread(), firstLookMs);
  }

  override onDestroy(): void {
    window.clearTimeout(this.#lookTimer);
    for (const unsubscribe of this.#subscriptions) unsubscribe();
    this.close({ isSilent: true });
  }

  /** One request at a time; whoever asks meanwhile waits for it. */
  loadMonths(): Promise<void> {
    this.#monthsUnderWay ??= this.#readMonths().finally(() => (this.#monthsUnderWay = null));
    return this.#monthsUnderWay;
  }

  async openLatest(): Promise<void> {
    if (this.#modal.isOpen) return this.close();
    // News keep the list up to date, but say nothing when a month ends.
    if (!isLastMonth(this.#list.months[0])) await this.loadMonths();
    const [latest] = this.#list.months;
    if (latest) return this.open(latest);
    sayWhyThereIsNone(this.#list.hasFailed);
  }

  async open(month: MonthlyReportMonth): Promise<void> {
    this.#report = null;
    this.#list.shown = month;
    this.#modal.open();
    await this.#load(month, 'Loading report');
  }

  close({ isSilent = false } = {}): void {
    if (!this.#modal.isOpen) return;
    this.#generation += 1;
    this.#isChanging = false;
    this.#picker.open(false);
    this.#loading.cancel();
    this.#modal.close();
    const period = this.#report?.period ?? null;
    // The list may be missing by now.
    const month = this.#list.months.find((each) => isSameMonth(each, period)) ?? period;
    if (!isSilent && month) this.#seen.mark(month);
  }

  async #readMonths(): Promise<void> {
    this.#list.isLoading = this.#list.months.length === 0;
    this.#renderHead();
    const reply = await this.#service.getMonthlyReportMonths().catch(() => null);
    const isRead = reply?.success === true && Array.isArray(reply.reports);
    if (!isRead) console.error('Failed to fetch monthly report months');
    this.#list.months = isRead ? reply.reports!.filter(isMonth) : [];
    Object.assign(this.#list, { isLoading: false, hasFailed: !isRead });
    this.#seen.synchronise(this.#list.months);
    this.#renderHead();
    EventBus.emit('MonthlyReport:Availability', { error: !isRead, hasReports: this.#list.months.length > 0, isLoading: false });
  }

  async #load(month: MonthlyReportMonth, words: string): Promise<void> {
    const generation = ++this.#generation;
    const note = this.#loading.start(words);
    this.#hasFailed = false;
    this.#render();
    const report = await this.#read(month);
    await this.#loading.finish(note);
    if (generation !== this.#generation) return;
    this.#report = report;
    this.#hasFailed = report === null;
    this.#render();
  }

  async #read({ year, month }: MonthlyReportMonth): Promise<Report | null> {
    const reply = await this.#service.getMonthlyReport(year, month).catch(() => null);
    if (reply?.success === true && reply.report) return reply.report;
    console.error('Failed to fetch monthly report');
    return null;
  }

  /** Another month in the open dialog, one at a time. */
  async #change(month: MonthlyReportMonth | undefined): Promise<void> {
    // One that couldn't be read can be asked for again.
    if (!month || this.#isChanging || (isSameMonth(month, this.#list.shown) && !this.#hasFailed)) return;
    this.#isChanging = true;
    try {
      const body = UiElement.getId('monthlyReportBody');
      body.animate({ opacity: [1, 0] }, changeMs);
      await pause(changeMs);
      if (!this.#modal.isOpen) return;
      this.#report = null;
      this.#list.shown = month;
      await this.#load(month, 'Changing report');
      body.scrollTop(0).animate({ opacity: [0, 1] }, changeMs);
    } finally {
      this.#isChanging = false;
    }
  }

  /** To the right are the older months, as in the list further down. */
  #turn(event: KeyboardEvent): void {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    if (!step || !this.#modal.isOpen || event.defaultPrevented || event.ctrlKey || event.metaKey || event.altKey) return;
    event.preventDefault();
    const index = this.#list.months.findIndex((month) => isSameMonth(month, this.#list.shown));
    this.#picker.open(false);
    if (index >= 0) void this.#change(this.#list.months[index + step]);
  }

  /** Shows what news have made of the month on show, without a word. */
  #follow(): void {
    void this.loadMonths();
    const { shown, months } = this.#list;
    const month = months.find((each) => isSameMonth(each, shown));
    if (!this.#modal.isOpen || !month || !(this.#report || this.#hasFailed)) return;
    const generation = ++this.#generation;
    void this.#read(month).then((report) => {
      if (generation !== this.#generation || !report) return;
      this.#report = report;
      this.#hasFailed = false;
      this.#render();
    });
  }

  /** Once after the start, and never in the way of somebody who is busy. */
  async #openUnread(): Promise<void> {
    if (!UserState.HAS_SEEN_INTRO || isUserBusy()) {
      this.#lookTimer = window.setTimeout(() => void this.#openUnread(), firstLookMs);
      return;
    }
    await this.loadMonths();
    const [latest] = this.#list.months;
    if (!latest || this.#seen.has(latest) || this.#modal.isOpen) return;
    const report = await this.#read(latest);
    if (!report || this.#modal.isOpen) return;
    if (isUserBusy()) {
      this.#lookTimer = window.setTimeout(() => void this.#openUnread(), firstLookMs);
      return;
    }
    this.#report = report;
    this.#list.shown = latest;
    this.#hasFailed = false;
    this.#render();
    this.#modal.open();
    this.#seen.mark(latest);
  }

  async #reset(): Promise<void> {
    this.close({ isSilent: true });
    Object.assign(this.#list, { months: [], hasFailed: false, shown: null });
    this.#report = null;
    this.#hasFailed = false;
    this.#render();
    await this.loadMonths();
  }

  #renderHead(): void {
    const { shown, months } = this.#list;
    const label = this.#report?.period.label || months.find((month) => isSameMonth(month, shown))?.label;
    UiElement.getId('monthlyReportTitle').text(label ? `What happened in ${label}` : 'What happened');
    UiElement.getId('monthlyReportEyebrow').text(label && shown ? `Monthly Report · ${label} ${shown.year}` : 'Monthly Report');
    this.#picker.render(this.#list);
  }

  #render(): void {
    this.#renderHead();
    const body = document.getElementById('monthlyReportBody')!;
    if (this.#hasFailed) write(body, html`<p class="monthlyReportEmpty muted">Unable to load this monthly report.</p>`);
    else if (!this.#report) write(body, html``);
    else if (!this.#report.sections?.length) write(body, html`<p class="monthlyReportEmpty muted">Select a completed month.</p>`);
    else write(body, reportPage(this.#report));
  }
}
