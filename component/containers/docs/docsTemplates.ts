/*
 * Builds the markup of the navigation, the article and the search from plain data, without
 * touching the page or keeping state. Small templates are nested in larger ones, and navigation
 * calls itself for each level of topics. The buttons carry ids in data attributes but no handlers,
 * so whoever inserts them has to deal with the clicks.
 */
import { html, type Markup } from '#core/markup';
import type { DocsPage } from '#domain/documentation';
import type { DocsSection } from './docsContent';
import type { DocsNode } from './documentationStore';
import type { DocsSearchEntry } from './searchIndex';

/**
 * The least that an outline needs. A DocsSection fits as well, by its shape.
 */
export interface OutlineEntry {
  id: string;
  title: string;
}

const arrow = html`<i class="icon-arrow-right" aria-hidden="true"></i>`;

/**
 * The label can differ from the title, as it does for the intro of a group.
 */
const guideItem = ({ id, title }: DocsPage, label = title) =>
  html`<button class="docsGuideNavItem" type="button" data-docs-guide-key="${id}"><span class="truncate">${label}</span></button>`;

export function navigation(pages: readonly DocsPage[]): Markup {
  const items = pages.map((page) => {
    // Missing and empty topics are treated alike: the page becomes a single button, not a group
    // that opens onto nothing.
    if (!page.topics?.length) return guideItem(page);
    // The summary only folds the group, so a page that has an intro gets a button of its own
    // inside, before its topics.
    return html`<details class="docsGuideNavGroup" data-docs-branch="${page.id}">
      <summary><span class="truncate">${page.title}</span><i class="icon-chevron-right" aria-hidden="true"></i></summary>
      <div class="docsGuideNavItems">${page.intro?.length ? guideItem(page, 'Intro') : ''}${navigation(page.topics)}</div>
    </details>`;
  });
  return html`${items}`;
}

export function article(sections: readonly DocsSection[]): Markup {
  const parts = sections.map(
    ({ id, title, body }) =>
      html`<section id="${id}" class="docsSideSection"><h2>${title}</h2><div class="docsSideSectionBody">${body}</div></section>`,
  );
  return html`${parts}`;
}

export function outline(entries: readonly OutlineEntry[]): Markup {
  return html`${entries.map(({ id, title }) => html`<button class="docsSideNavItem" type="button" data-docs-section-id="${id}">${title}</button>`)}`;
}

export function topicLinks(topics: readonly DocsPage[], entries: ReadonlyMap<string, DocsSearchEntry>): Markup {
  const links = topics.map(({ id, title }) => {
    // A guide that isn't in the index yet still gets its link, just without the small text.
    const excerpt = entries.get(id)?.excerpt;
    return html`<button class="docsTopicLink" type="button" data-docs-guide-key="${id}">
      <span><b>${title}</b>${excerpt ? html`<small>${excerpt}</small>` : ''}</span>${arrow}
    </button>`;
  });
  return html`<div class="docsTopicLinks">${links}</div>`;
}

export function breadcrumb(ancestors: readonly DocsNode[]): Markup {
  // Each step brings the slash before it, so no ancestors leave the bare word, and Planning gives
  // "Documentation / Planning".
  const steps = ancestors.map(
    ({ id, title }) =>
      html`<span aria-hidden="true">/</span><button class="link" type="button" data-docs-guide-key="${id}">${title}</button>`,
  );
  return html`<span>Documentation</span>${steps}`;
}

export function searchResults(results: readonly DocsSearchEntry[]): Markup {
  // DocsSearch finds these by their role and passes the id to aria-activedescendant. The tabindex
  // keeps them out of the tab order, as the arrows do the moving.
  const options = results.map(
    ({ id, title, meta, excerpt }) =>
      html`<button id="docs-result-${id}" class="docsSearchResult" type="button" role="option" tabindex="-1" aria-selected="false" data-docs-search-key="${id}">
        <span class="docsSearchResultMeta">${meta}</span><b>${title}</b><small>${excerpt}</small>
      </button>`,
  );
  return html`${options}`;
}

/**
 * Without the option role, this isn't counted as a result that could be highlighted.
 */
export const noResults = (query: string): Markup =>
  html`<div class="docsSearchResultEmpty">No matching docs for <b>${query}</b>.</div>`;
