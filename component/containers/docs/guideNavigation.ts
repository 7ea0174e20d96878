import { write } from '#core/elements/write';
import { navigation } from './docsTemplates';
import type { DocsNode, DocumentationStore } from './documentationStore';

/** The tree of guides. What is open in it stays open, whatever news comes. */
export class GuideNavigation {
  private readonly list = document.getElementById('docsGuideNavigation')!;

  constructor(private readonly model: DocumentationStore) {}

  /** Opens the branches of these guides as well. */
  render(current: string | null, shown: readonly DocsNode[] = []): void {
    write(this.list, navigation(this.model.manifest?.sections ?? []));
    for (const branch of this.list.querySelectorAll('details')) branch.open ||= shown.some(({ id }) => id === branch.dataset.docsBranch);
    for (const item of this.list.querySelectorAll<HTMLElement>('[data-docs-guide-key]')) {
      const isCurrent = item.dataset.docsGuideKey === current;
      item.classList.toggle('docsGuideNavItemActive', isCurrent);
      item.ariaCurrent = isCurrent ? 'page' : null;
      if (isCurrent) item.scrollIntoView({ block: 'nearest' });
    }
  }
}
