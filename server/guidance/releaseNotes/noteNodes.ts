import type { ReleaseNoteNode } from '#domain/releaseNotes';

type Tag = Extract<ReleaseNoteNode, { tag: string }>['tag'];

const holdsText =
  (tag: Tag) =>
  (text: string): ReleaseNoteNode => ({ tag, children: [{ text }] });

/** What release notes are written with. In texts, "{CONTROL_KEY}" becomes the name of the reader's own key. */
export const p = holdsText('p');
export const h3 = holdsText('h3');
export const ul = (...items: string[]): ReleaseNoteNode => ({ tag: 'ul', children: items.map(holdsText('li')) });
