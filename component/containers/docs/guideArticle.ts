import { UiElement } from '#core/elements/element';
import { html } from '#core/markup';
import { pageOf, plainText } from './docsContent';
import * as templates from './docsTemplates';
import type { DocsNode, DocumentationStore } from './documentationStore';
import { tourOfGuide } from './guideTours';
import type { DocsSearchEntry } from './searchIndex';

const wordsAMinute = 180;
const element = (id: string) => document.getElementById(id)!;

/** The guide on show, with what is on its page. */
export class GuideArticle {
  private outline: templates.OutlineEntry[] = [];
  private frame = 0;
  private readonly view = element('docsSideContent');

  constructor(
    private readonly model: DocumentationStore,
    private readonly entries: () => ReadonlyMap<string, DocsSearchEntry>,
  ) {
    this.view.addEventListener('scroll', () => this.followScroll(), { passive: true });
    // Signing out takes the panel away, which counts as a change of its size.
    new ResizeObserver(([{ target }]) => target.isConnected && this.layout()).observe(this.view);
  }

  render(node: DocsNode | null, ancestors: readonly DocsNode[]): void {
    const snippets = node ? this.model.content(node.id) : [];
    const { intro, sections } = pageOf(snippets);
    if (node?.topics)
      sections.push({ id: `docs-topics-${node.id}`, title: 'Topics', body: templates.topicLinks(node.topics, this.entries()) });
    const words = snippets.map(({ content }) => plainText(content)).join(' ').trim().split(/\s+/).length;

    UiElement.getId('mainDocsHeader').text(node?.title ?? 'Documentation');
    UiElement.getId('docsBreadcrumb').html(templates.breadcrumb(ancestors));
    const offer = html`<p>Connect to download the documentation. Once downloaded, it is available offline.</p>`;
    UiElement.getId('docsSideIntro').html(node ? (intro ?? html``) : offer);
    element('docsSideIntro').hidden = Boolean(node) && !intro;
    element('docsArticleReadTime').hidden = !node;
    element('docsArticleReadTime').textContent = `${Math.max(1, Math.ceil(words / wordsAMinute))} min read`;
    UiElement.getId('docsSideSections').html(templates.article(sections));
    this.renderTour([...ancestors, ...(node ? [node] : [])]);
    this.renderOutline(node, Boolean(intro), sections);
    this.view.scrollTop = 0;
    this.layout();
  }

  scrollTo(id: string): void {
    if (!this.outline.some((entry) => entry.id === id)) return;
    const top = this.view.scrollTop + element(id).getBoundingClientRect().top - this.view.getBoundingClientRect().top - this.padding;
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    this.view.scrollTo({ top: Math.max(0, top), behavior: isCalm ? 'auto' : 'smooth' });
    this.highlight(id);
  }

  private get padding(): number {
    return Number.parseFloat(getComputedStyle(this.view).paddingTop) || 0;
  }

  /** Once there is something that leads it. */
  private renderTour(lineage: readonly DocsNode[]): void {
    const tour = customElements.get('product-tour-container') && tourOfGuide(lineage.map(({ id }) => id));
    const button = element('docsProductTourButton');
    button.hidden = !tour;
    button.dataset.tourScope = tour ? tour.key : '';
    button.ariaLabel = tour ? `Take a tour: ${tour.label}` : null;
  }

  private renderOutline(node: DocsNode | null, hasIntro: boolean, sections: readonly templates.OutlineEntry[]): void {
    const isOverview = !node || node.id === 'documentationIntro' || Boolean(node.topics);
    const top = hasIntro ? [{ id: 'docsArticleOverview', title: 'Overview' }] : [];
    this.outline = isOverview ? [] : [...top, ...sections.map(({ id, title }) => ({ id, title }))];
    UiElement.getId('docsSideNavigation').html(templates.outline(this.outline));
    const list = element('docsOutline') as HTMLDetailsElement;
    list.hidden = this.outline.length < 2;
    list.open = false;
  }

  /** Room below the last section, so that it can be scrolled to the top as well. */
  private layout(): void {
    const last = element('docsSideSections').lastElementChild;
    const needed = this.outline.length > 1 && last ? this.view.clientHeight - last.clientHeight - this.padding - 16 : 0;
    element('docsSideScrollTail').style.height = `${Math.max(0, needed)}px`;
    this.followScroll();
  }

  private followScroll(): void {
    this.frame ||= requestAnimationFrame(() => {
      this.frame = 0;
      this.markCurrent();
    });
  }

  private markCurrent(): void {
    if (this.outline.length === 0) return;
    const { scrollTop, clientHeight, scrollHeight } = this.view;
    const line = this.view.getBoundingClientRect().top + this.padding + 8;
    const isAtEnd = scrollTop > 0 && scrollTop + clientHeight >= scrollHeight - 4;
    const current = isAtEnd ? null : this.outline.find(({ id }) => element(id).getBoundingClientRect().bottom > line);
    this.highlight((current ?? this.outline.at(-1)!).id);
  }

  private highlight(id: string): void {
    for (const button of element('docsSideNavigation').querySelectorAll<HTMLElement>('button')) {
      const isCurrent = button.dataset.docsSectionId === id;
      button.classList.toggle('docsSideNavItemActive', isCurrent);
      button.ariaCurrent = isCurrent ? 'location' : null;
    }
  }
}
