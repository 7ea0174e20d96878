export const docsPlatforms = ['Client', 'Mobile', 'Web'] as const;
export type DocsPlatform = (typeof docsPlatforms)[number];

/** A guide in the tree. One with topics is a branch, whose own text is its intro. */
export interface DocsPage {
  id: string;
  title: string;
  /** Those of the page above it, unless it names its own. */
  platforms?: readonly DocsPlatform[];
  topics?: readonly DocsPage[];
  /** Ids of snippets. */
  intro?: readonly string[];
  content?: readonly string[];
}

export interface DocsIndexEntry {
  revision: number;
  /** "sha256:" and the digest of the snippet's content. */
  hash: string;
}

/** The tree of all guides, and which version of each of their texts belongs to it. */
export interface DocsManifest {
  metadata: { schemaVersion: 1; revision: number };
  sections: readonly DocsPage[];
  snippetIndex: Readonly<Record<string, DocsIndexEntry>>;
}

/** A part of a guide's text. */
export interface DocsSnippet extends DocsIndexEntry {
  id: string;
  type: 'html';
  content: string;
  metadata: { title: string; updatedAt: string };
}
