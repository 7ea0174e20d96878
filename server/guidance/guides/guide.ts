/**
 * A guide as it is written. Its text begins with paragraphs that stand on their own: search and preview show the first
 * alone. Every `<h2>` after them begins a section. `domain/guideMarkup.ts` says what else a text may hold.
 */
export interface Guide {
  /** What `data-docs` of the area says. */
  id: string;
  title: string;
  text: string;
  topics?: readonly Guide[];
}
