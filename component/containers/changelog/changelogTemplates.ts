import { Maker } from '#core/maker';
import { escapeHtml, html, type Markup, type MarkupValue } from '#core/markup';
import { isRecord } from '#domain/json';
import { releaseNoteTags as tags } from '#domain/releaseNotes';

const deepestLevel = 16;
const mostNodes = 15_000;
const longestLink = 2048;

/** The address to open, or empty for one that nobody should follow. */
function link(href: unknown): string {
  if (typeof href !== 'string' || href.length > longestLink || /[\s\\\p{Cc}]/u.test(href)) return '';
  const address = /^\/(?!\/)/.test(href) ? `${Maker.websiteOrigin}${href}` : href;
  if (!URL.canParse(address)) return '';
  const { href: text, password, protocol, username } = new URL(address);
  return ['https:', 'mailto:'].includes(protocol) && !username && !password ? text : '';
}

function element(node: Record<string, unknown>, children: () => Markup): MarkupValue {
  const tag = tags.find((known) => known === node.tag);
  if (!tag) return null;
  if (tag === 'br') return html`<br />`;
  if (tag !== 'a') return html`<${tag}>${children()}</${tag}>`;
  const href = link(node.href);
  return href ? html`<a href="${href}" target="_blank" rel="noopener noreferrer">${children()}</a>` : children();
}

/** Draws what the allow-list knows, and leaves out the rest together with its content. */
function richText(nodes: unknown, controlKey: string, depth = 0, seen = { nodes: 0 }): Markup {
  if (!Array.isArray(nodes) || depth > deepestLevel) return html``;
  const draw = (node: unknown): MarkupValue => {
    seen.nodes += 1;
    if (!isRecord(node) || seen.nodes > mostNodes) return null;
    if (typeof node.text === 'string') return node.text.replaceAll('{CONTROL_KEY}', controlKey);
    return element(node, () => richText(node.children, controlKey, depth + 1, seen));
  };
  return html`${nodes.map(draw)}`;
}

export const changelogTemplates = {
  tags,
  escape: escapeHtml,
  link,
  richText,
  notes: (nodes: unknown, controlKey: string) => html`<div class="changelogNotes">${richText(nodes, controlKey)}</div>`,
  empty: (message: string) => html`<p class="changelogEmpty">${message}</p>`,
};
