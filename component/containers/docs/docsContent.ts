/*
 * Reduces guide markup to a fixed set of tags and derives plain text, summaries and page sections
 * from the result. The shared sanitiser yields a node tree, which is then written out anew as a
 * string, so an attribute survives only where the code here writes it. Functions that need
 * structure parse that string again and work on the copy.
 */
import { sanitiseFragment } from '#core/elements/sanitise';
import { escapeHtml, Markup } from '#core/markup';
import type { DocsSnippet } from '#domain/documentation';
import { guideTags, safeAddress } from '#domain/guideMarkup';

export interface DocsSection {
  id: string;
  title: string;
  body: Markup;
}

const deepest = 25;
/**
 * After these, plainText adds a space, or "<p>A</p><p>B</p>" would read "AB". So plain a pattern
 * is enough because the rebuilt tags are lower case and closing tags have no attributes.
 */
const blocks = /<\/(?:h2|h3|h4|p|div|li|pre|blockquote)>|<br>/g;

/** Builds the markup anew from what is allowed. Everything else goes, with all that it holds. */
export function sanitiseGuide(markup: string): Markup {
  return new Markup(rebuild(sanitiseFragment(markup), 1));
}

function rebuild(parent: Node, depth: number): string {
  // Top-level nodes have depth 1. An element at depth 25 is still written, but its children, text
  // included, become an empty string.
  return depth > deepest ? '' : Array.from(parent.childNodes, (node) => rebuildNode(node, depth)).join('');
}

function rebuildNode(node: Node, depth: number): string {
  // The parser has already decoded the text, so it must be escaped again, or "&lt;img&gt;" would
  // turn into a tag.
  if (node instanceof Text) return escapeHtml(node.data);
  if (!(node instanceof Element)) return '';
  const tag = node.localName.toLowerCase();
  if (!guideTags.has(tag)) return '';
  if (tag === 'br') return '<br>';
  const inner = rebuild(node, depth + 1);
  if (tag !== 'a') return `<${tag}>${inner}</${tag}>`;
  const address = safeAddress(node.getAttribute('href'));
  // A link with a refused address loses its tag but keeps its content.
  return address ? `<a href="${escapeHtml(address)}">${inner}</a>` : inner;
}

function parse({ text }: Markup): DocumentFragment {
  // Content of a template is inert: parsing it runs no scripts and loads no images.
  const template = document.createElement('template');
  template.innerHTML = text;
  return template.content;
}

export function plainText(markup: string): string {
  const spaced = new Markup(sanitiseGuide(markup).text.replace(blocks, '$& '));
  return (parse(spaced).textContent ?? '').replace(/\s+/g, ' ').trim();
}

/** The first paragraph, which says what the whole guide is about. */
export function summaryOf(markup: string): string {
  return plainText(parse(sanitiseGuide(markup)).querySelector('p')?.innerHTML ?? '') || plainText(markup);
}

export function shorten(text: string, limit: number): string {
  // The dots count towards the limit: at 210, up to 207 characters come before them.
  return text.length <= limit ? text : `${text.slice(0, limit - 3).trimEnd()}...`;
}

/** A guide begins with an intro if its first part is nothing but paragraphs; every other part is a section. */
export function pageOf(snippets: readonly DocsSnippet[]): { intro: Markup | null; sections: DocsSection[] } {
  let intro: Markup | null = null;
  const sections: DocsSection[] = [];
  snippets.forEach(({ id, content, metadata }, position) => {
    const markup = sanitiseGuide(content);
    const { children } = parse(markup);
    // The length is tested because every() is true for an empty list. An empty first part thus
    // becomes a section.
    if (position === 0 && children.length > 0 && Array.from(children).every((child) => child.localName === 'p')) intro = markup;
    else sections.push(sectionOf(`docs-block-${id}`, metadata.title, markup));
  });
  return { intro, sections };
}

function sectionOf(id: string, title: string, body: Markup): DocsSection {
  const content = parse(body);
  const heading = content.firstElementChild;
  if (!heading?.matches('h2, h3, h4')) return { id, title, body };
  // The heading becomes the title, so it has to leave the body or it would appear twice.
  heading.remove();
  const rest = document.createElement('div');
  rest.append(content);
  return { id, title: heading.textContent ?? '', body: new Markup(rest.innerHTML) };
}
