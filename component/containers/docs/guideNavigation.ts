import { UiElement } from '#core/elements/element';
import { navigation } from './docsTemplates';
import type { DocsNode, DocumentationStore } from './documentationStore';

/** The tree of guides. What is open in it stays open, whatever news comes. */
export class GuideNavigation {
  private readonly expanded = new Set<string>();
  private written = '';
  private readonly list = document.getElementById('docsGuideNavigation')!;

  constructor(private readonly model: DocumentationStore) {
    const follow = ({ target }: Event) => {
      const { open, dataset } = target as HTMLDetailsElement;
      if (!dataset.docsBranch) return;
      if (open) this.expanded.add(dataset.docsBranch);
      else this.expanded.delete(dataset.docsBranch);
    };
    // It doesn't bubble.
    this.list.addEventListener('toggle', follow, { capture: true });
  }

  reveal(guides: readonly DocsNode[]): void {
    for (const { id } of guides) this.expanded.add(id);
  }

  render(current: string | null): void {
    const markup = navigation(this.model.manifest?.sections ?? []);
    if (markup.text !== this.written) new UiElement(this.list).html(markup);
    this.written = markup.text;
    for (const branch of this.list.querySelectorAll('details')) branch.open = this.expanded.has(branch.dataset.docsBranch!);
    for (const item of this.list.querySelectorAll<HTMLElement>('[data-docs-guide-key]')) {
      const isCurrent = item.dataset.docsGuideKey === current;
      item.classList.toggle('docsGuideNavItemActive', isCurrent);
      item.ariaCurrent = isCurrent ? 'page' : null;
      if (isCurrent) item.scrollIntoView({ block: 'nearest' });
    }
  }
}
