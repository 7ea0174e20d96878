import { Modal } from '#containers/shared-ui/modal';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { keepFocus } from '#core/elements/keepFocus';
import { UiEvents } from '#core/elements/uiEvents';
import { write } from '#core/elements/write';
import { EventBus, type Remover } from '#core/eventBus';
import '#core/ledger/ledgerTopics';
import { html } from '#core/markup';
import { LumetoService } from '#core/service/lumetoService';
import { resolveCacheVersionSignature } from '#core/service/serviceCache';
import type { ResourceName } from '#domain/resources';
import { normaliseEntry, type RecentChangeEntry } from './changeEntry';
import { changeList } from './changeTemplates';

declare module '#core/eventBus' {
  interface Topics {
    'RecentChanges:Open': void;
    'RecentChanges:Toggle': void;
  }
}

const pageSize = 50;
/** Every change of money raises one of these, whoever made it. */
const moneyResources: ResourceName[] = ['transactions', 'restEasy', 'sinkingFunds', 'loans', 'cards', 'budgets', 'portfolio'];

/** The server's record of every change to the user's money, newest first. */
export class RecentChanges extends Container {
  static override readonly containerId = 'RecentChanges';

  private entries: RecentChangeEntry[] = [];
  private currentOffset = 0;
  private hasNextPage = false;
  private isLoading = false;
  private loadError = false;
  /** The versions that the page on show was made from; null when it has to be read again. */
  private shownVersions: string | null = null;
  /** The newest read alone counts. */
  private generation = 0;
  private readonly lumetoService = new LumetoService();
  private readonly modal = new Modal({
    id: 'recentChangesContainer',
    closeButtonId: 'closeRecentChanges',
    fadeMs: 100,
    onDismiss: () => this.modal.close(),
  });
  private subscriptions: Remover[] = [];

  override onInit(): void {
    UiEvents.onClick('#recentChangesPrev', () => this.turnPage(-pageSize));
    UiEvents.onClick('#recentChangesNext', () => this.turnPage(pageSize));
    this.render();
    this.subscriptions = [
      EventBus.subscribe('RecentChanges:Open', () => this.open()),
      EventBus.subscribe('RecentChanges:Toggle', () => (this.modal.isOpen ? this.modal.close() : this.open())),
      EventBus.subscribe('RecentChanges:Record', () => this.refresh()),
      EventBus.subscribe('Realtime:ResourcesChanged', ({ resources }) => {
        if (resources.some((name) => moneyResources.includes(name))) void this.refresh();
      }),
      // The tour's samples are no changes of the user's.
      EventBus.subscribe('ProductTour:Active', () => this.refresh(0)),
    ];
  }

  override onDestroy(): void {
    for (const unsubscribe of this.subscriptions) unsubscribe();
    this.modal.close();
  }

  private open(): void {
    this.modal.open();
    if (this.shownVersions !== resolveCacheVersionSignature(moneyResources)) void this.refresh(0);
  }

  private turnPage(step: number): void {
    if (this.isLoading) return;
    void this.refresh(this.currentOffset + step);
  }

  private refresh(offset = this.currentOffset): Promise<void> {
    return keepFocus(() => this.read(offset), 'recentChangesNext', 'recentChangesPrev');
  }

  /** A closed panel reads when it is opened. */
  private async read(offset: number): Promise<void> {
    this.shownVersions = null;
    if (!this.modal.isOpen) return;
    const generation = ++this.generation;
    const versions = resolveCacheVersionSignature(moneyResources);
    const isOtherPage = offset !== this.currentOffset;
    this.currentOffset = Math.max(0, offset);
    this.isLoading = true;
    this.loadError = false;
    this.render();

    const reply = await this.lumetoService.getFinancialActivity(pageSize, this.currentOffset).catch(() => null);
    if (generation !== this.generation) return;
    const isRead = reply?.success === true && Array.isArray(reply.entries);
    if (isRead) this.shownVersions = versions;
    else console.error('Failed to fetch recent money changes');
    this.entries = isRead ? reply.entries!.map(normaliseEntry).filter((entry) => entry !== null) : [];
    this.hasNextPage = isRead && Boolean(reply.pagination?.hasNext);
    this.loadError = !isRead;
    this.isLoading = false;
    this.render();
    if (isOtherPage) UiElement.getId('recentChangesList').scrollTop(0);
  }

  private render(): void {
    const list = document.getElementById('recentChangesList');
    if (!list) return;
    this.renderPager();
    list.ariaBusy = String(this.isLoading);
    const keepsPage = this.isLoading && this.entries.length > 0;
    list.classList.toggle('recentChangesList--navigating', keepsPage);
    if (keepsPage) return;
    const message = this.isLoading ? 'Loading recent changes' : this.loadError ? 'Unable to load recent changes.' : 'No changes.';
    write(list, this.entries.length > 0 ? changeList(this.entries) : html`<p class="recentChangesEmpty muted">${message}</p>`);
  }

  private renderPager(): void {
    const page = `Page ${Math.floor(this.currentOffset / pageSize) + 1}`;
    const last = this.currentOffset + this.entries.length;
    const range = this.entries.length > 0 ? ` - Changes ${this.currentOffset + 1}-${last}` : '';
    UiElement.getId('recentChangesPageStatus').text(this.isLoading ? `Loading ${page.toLowerCase()}` : page + range);
    const enable = (id: string, isEnabled: boolean) => ((document.getElementById(id) as HTMLButtonElement).disabled = !isEnabled);
    enable('recentChangesPrev', !this.isLoading && this.currentOffset > 0);
    enable('recentChangesNext', !this.isLoading && this.hasNextPage);
  }
}
