import { getConnectionPairs, removeConnection } from '../session/connections';
import type { ImportSession } from '../session/importSession';
import {
  getConditionBlock,
  getConditionEntryId,
  getCsvValueById,
  getDeletedKey,
  getHeaderById,
  isDeleted,
  type ItemType,
} from '../session/items';
import type { ImportWorkspace } from '../workspace';

interface Deletion {
  items: { type: ItemType; id: string | number }[];
  /** Begins the notification: "Payee header" deleted, or restored. */
  name: string;
  /** What has become of it, in other words than "deleted". */
  outcome?: string;
}

/** Takes things out of the import in a way that can be undone. False when they are out already. */
export function deleteItems(workspace: ImportWorkspace, { items, name, outcome = 'deleted' }: Deletion): boolean {
  const { session } = workspace;
  const present = items.filter(({ type, id }) => !isDeleted(session, type, id));
  if (!present.length) return false;
  workspace.change({ undone: `${name} restored.`, redone: `${name} ${outcome}.` }, () => {
    for (const { type, id } of present) {
      session.deletedItems.add(getDeletedKey(type, id));
      removeLinesOf(session, String(id));
    }
  });
  workspace.say(`${name} ${outcome}.`);
  return true;
}

/** What a delete button on the first two pages means. */
export function findDeletion(session: ImportSession, type: string, id: string): Deletion | null {
  switch (type) {
    case 'header': {
      const header = getHeaderById(session, id);
      return header ? { items: [{ type, id }], name: `${header.label} header` } : null;
    }
    case 'csvValue': {
      const value = getCsvValueById(session, id);
      return value ? { items: [{ type, id }], name: `${value.label} value` } : null;
    }
    case 'conditionBlock':
      return { items: [{ type, id }], name: 'IF block' };
    case 'condition':
      return { items: [{ type, id }], name: 'IF condition' };
    case 'labelBlock':
      return { items: [{ type, id }], name: 'Label' };
    default:
      return null;
  }
}

function removeLinesOf(session: ImportSession, id: string): void {
  const block = getConditionBlock(session, id);
  const sources = new Set(block ? block.conditions.map((condition) => condition.id) : [id]);
  const entry = block && getConditionEntryId(block);
  for (const { source, target } of getConnectionPairs(session))
    if (sources.has(source) || target === entry) removeConnection(session, source, target);
}
