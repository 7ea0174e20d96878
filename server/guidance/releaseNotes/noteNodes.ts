import type { ReleaseNoteNode } from '#domain/releaseNotes';

type Part = string | ReleaseNoteNode;
type Tag = Extract<ReleaseNoteNode, { tag: string }>['tag'];

function element(tag: Tag, parts: readonly Part[]): ReleaseNoteNode {
  return { tag, children: parts.map((part) => (typeof part === 'string' ? { text: part } : part)) };
}

/** What release notes are written with. In texts, "{CONTROL_KEY}" becomes the reader's own key. */
export const p = (...parts: Part[]) => element('p', parts);
export const h3 = (title: string) => element('h3', [title]);
export const strong = (words: string) => element('strong', [words]);
export const code = (words: string) => element('code', [words]);
export const a = (href: string, words: string): ReleaseNoteNode => ({ tag: 'a', href, children: [{ text: words }] });
/** An item of several parts is a list of them. */
export const ul = (...items: (Part | Part[])[]) => element('ul', items.map((item) => element('li', [item].flat())));
