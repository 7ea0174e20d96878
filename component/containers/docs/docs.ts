import '#containers/notification/notificationRecords';
import { workspaceShown } from '#core/charts/workspaceShown';
import { Container } from '#core/containers/container';
import { EventBus, type Remover } from '#core/eventBus';
import { contactSupport, openExternalLink } from '#core/hostBridge';
import { Maker } from '#core/maker';
import { guideOf, safeAddress } from '#domain/guideMarkup';
import { DocsPreviewGesture } from './docsPreviewGesture';
import { DocsSearch } from './docsSearch';
import { documentationStore, type DocsNode } from './documentationStore';
import { GuideArticle } from './guideArticle';
import { GuideNavigation } from './guideNavigation';
import { SidePanel } from './sidePanel';

declare module '#core/eventBus' {
  interface Topics {
    'Docs:Open': { docsKey?: string };
    'ProductTour:Start': { scope?: string; source?: string } | undefined;
  }
}

const firstGuide = 'documentationIntro';

/** The guides beside the ledger, from the server or from the copy that was saved last. */
export class Docs extends Container {
  static override readonly containerId = 'Docs';

  private readonly model = documentationStore;
  private panel!: SidePanel;
  private search!: DocsSearch;
  private gesture!: DocsPreviewGesture;
  private navigation!: GuideNavigation;
  private article!: GuideArticle;
  private current: string | null = null;
  private renderedRevision = 0;
  private readonly listening = new AbortController();
  private subscriptions: Remover[] = [];

  override onInit(): void {
    const { signal } = this.listening;
    const element = document.getElementById('docsSideContainer')!;
    this.panel = new SidePanel(element, document.getElementById('docsSideContent')!, signal, () => this.dismiss());
    this.search = new DocsSearch(this.model, (id) => this.openGuide(id, { keepsSearch: true }));
    this.navigation = new GuideNavigation(this.model);
    this.article = new GuideArticle(this.model, () => this.search.index);
    this.gesture = new DocsPreviewGesture(this.model, this.panelForGesture(), signal);

    element.addEventListener('click', (event) => this.click(event));
    document.getElementById('closeDocsContainer')!.addEventListener('click', () => this.close());
    document.getElementById('docsRetry')!.addEventListener('click', () => void this.model.refresh(true));
    window.addEventListener('focus', () => void this.model.refresh(), { signal });
    document.addEventListener('visibilitychange', () => document.hidden || void this.model.refresh(), { signal });
    this.subscriptions = [
      EventBus.subscribe('Docs:Open', (request) => this.openGuide(request?.docsKey ?? firstGuide)),
      this.model.subscribe(() => this.followNews()),
    ];
    this.followNews();
    // The start has enough to read.
    void workspaceShown().then(() => this.model.refresh());
  }

  override onDestroy(): void {
    this.listening.abort();
    for (const end of this.subscriptions) end();
  }

  private panelForGesture(): ConstructorParameters<typeof DocsPreviewGesture>[1] {
    const { panel } = this;
    return {
      get isOpen() {
        return panel.isOpen;
      },
      contains: (target) => target instanceof Node && panel.element.contains(target),
      open: (id) => this.openGuide(id),
      close: () => this.close(),
    };
  }

  private openGuide(id: string, { keepsSearch = false } = {}): void {
    this.current = id;
    this.gesture.reset();
    if (!keepsSearch) this.search.close({ clears: true });
    // It would hide half of the guide.
    EventBus.emit('Notification:CloseHistory');
    this.panel.open();
    this.render();
    // The link that led here was on the page before.
    if (document.activeElement === document.body) document.getElementById('docsSideContent')!.focus({ preventScroll: true });
    void this.model.refresh();
  }

  private close(): void {
    if (!this.panel.isOpen) return;
    this.search.close({ clears: true });
    this.panel.close();
  }

  /** Escape ends a search first. */
  private dismiss(): void {
    if (this.search.isSearching) this.search.close({ clears: true });
    else this.close();
  }

  private followNews(): void {
    const revision = this.model.manifest?.metadata.revision ?? 0;
    if (revision !== this.renderedRevision) {
      this.renderedRevision = revision;
      this.search.rebuild();
      if (this.panel.isOpen) this.render();
      else this.navigation.render(this.current);
    }
    this.renderStatus();
    this.gesture.refresh();
  }

  private render(): void {
    this.renderStatus();
    const guides = this.model.nodes;
    const node = guides.get(this.current ?? '') ?? guides.get(firstGuide) ?? guides.values().next().value ?? null;
    // Until there are any, the guide that was asked for stays so.
    if (node) this.current = node.id;
    const ancestors: DocsNode[] = [];
    for (let above = node?.parent; above; above = ancestors[0]!.parent) ancestors.unshift(guides.get(above)!);
    this.article.render(node, ancestors);
    this.navigation.render(this.current, node ? [...ancestors, node] : []);
  }

  private renderStatus(): void {
    const { error, manifest, pending } = this.model;
    if (manifest) this.showStatus(error ? 'Showing saved documentation. The latest copy could not be loaded.' : '');
    else this.showStatus(error || 'Loading documentation…');
    const button = document.getElementById('docsRetry') as HTMLButtonElement;
    button.disabled = Boolean(pending);
    button.ariaBusy = String(Boolean(pending));
    button.title = pending ? 'Refreshing documentation…' : 'Refresh documentation';
  }

  private showStatus(text: string): void {
    const line = document.getElementById('docsReadStatus')!;
    line.textContent = text;
    line.hidden = !text;
  }

  private click(event: MouseEvent): void {
    const target = event.target as Element;
    const found = (attribute: string) => target.closest(`[${attribute}]`)?.getAttribute(attribute);
    const result = found('data-docs-search-key');
    if (result) return this.search.select(result);
    if (!target.closest('#docsSearchShell')) this.search.close();
    const guide = found('data-docs-guide-key');
    const section = found('data-docs-section-id');
    const link = target.closest('#docsSideContent a[href]');
    const tour = found('data-tour-scope');
    if (tour) this.startTour(tour);
    else if (guide) this.openGuide(guide);
    else if (section) this.article.scrollTo(section);
    else if (link) {
      event.preventDefault();
      void this.follow(safeAddress(link.getAttribute('href')));
    }
  }

  private startTour(scope: string): void {
    this.close();
    EventBus.emit('ProductTour:Start', { scope, source: 'docs' });
  }

  private async follow(address: string): Promise<void> {
    const guide = guideOf(address);
    if (guide && this.model.get(guide)) return this.openGuide(guide);
    if (guide) return this.showStatus('This linked guide is not available on Client.');
    try {
      if (address.toLowerCase() === `mailto:${Maker.supportEmail}`) await contactSupport();
      else if (address.startsWith('https:')) await openExternalLink(address);
    } catch {
      this.showStatus('This link could not be opened.');
    }
  }
}
