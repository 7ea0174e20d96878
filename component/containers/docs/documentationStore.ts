interface DocsNode {
  header: string;
  previewLabel?: string;
}

/** The guides that this copy of Lumeto holds, by their keys. */
export const documentationStore = {
  nodes: new Map<string, DocsNode>(),

  get(key: string): DocsNode | null {
    return this.nodes.get(key) ?? null;
  },
};
