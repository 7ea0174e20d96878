/** What moves when the budgets are drawn. Without a wish, only figures that have changed count to their new value. */
export interface BudgetMotion {
  /** The graph draws itself anew. */
  graph?: boolean;
  /** The bars grow from nothing. */
  indicators?: boolean;
  /** The card that comes in. */
  entryName?: string;
  /** Everything else stands at once: the user has just made this change and knows it. */
  isStatic?: boolean;
}

/** Of several refreshes only the last one draws, so it takes over what the others wished for. */
export function joinMotion(earlier: BudgetMotion, later: BudgetMotion): BudgetMotion {
  const isStatic = Boolean(earlier.isStatic || later.isStatic);
  return {
    isStatic,
    graph: !isStatic && Boolean(earlier.graph || later.graph),
    indicators: !isStatic && Boolean(earlier.indicators || later.indicators),
    entryName: later.entryName || earlier.entryName,
  };
}
