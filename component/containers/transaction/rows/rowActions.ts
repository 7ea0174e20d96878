type RowAction = 'edit' | 'track' | 'report';

/** What rows offer besides being read and deleted. Whoever brings an action to life adds it here, and its buttons show. */
export const offeredActions = new Set<RowAction>();
