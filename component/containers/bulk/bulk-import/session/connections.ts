import type { ImportSession } from './importSession';
import { getHeaderById } from './items';

/** One line from what the file says to what it means. */
export interface ConnectionPair {
  source: string;
  target: string;
}

const isHeaderSource = (session: ImportSession, id: string): boolean => getHeaderById(session, id) !== undefined;
export const isConditionSource = (id: string): boolean => id.startsWith('if_');
export const isConditionEntryTarget = (id: string): boolean => id.startsWith('if_') && id.endsWith('::entry');
/** Each row belongs to one ledger, but many things can say to which. */
const targetAllowsMultipleSources = (id: string): boolean => id.startsWith('ledger');

export function getConnectionPairs(session: ImportSession): ConnectionPair[] {
  return [...session.connections].flatMap(([source, targets]) => targets.map((target) => ({ source, target })));
}

export function getConnectionTargets(session: ImportSession, source: string): readonly string[] {
  return session.connections.get(source) ?? [];
}

export function getConnectionSources(session: ImportSession, target: string): string[] {
  return [...session.connections].filter(([, targets]) => targets.includes(target)).map(([source]) => source);
}

/** An IF block asks about a column, so nothing else leads into it. */
export function isConnectionAllowed(session: ImportSession, source: string, target: string): boolean {
  return !isConditionEntryTarget(target) || isHeaderSource(session, source);
}

/** Draws a line and takes away those that can't stand beside it. False when it stood already. */
export function setConnection(session: ImportSession, source: string, target: string): boolean {
  const targets = getConnectionTargets(session, source);
  if (targets.includes(target)) return false;
  removeCompetingTargetConnections(session, source, target);
  session.connections.set(source, isHeaderSource(session, source) ? [...targets, target] : [target]);
  return true;
}

export function removeConnection(session: ImportSession, source: string, target: string): void {
  const remaining = getConnectionTargets(session, source).filter((each) => each !== target);
  if (remaining.length) session.connections.set(source, remaining);
  else session.connections.delete(source);
}

function removeCompetingTargetConnections(session: ImportSession, source: string, target: string): void {
  if (targetAllowsMultipleSources(target)) return;
  for (const other of getConnectionSources(session, target)) {
    const share = target === 'merchant' && isConditionSource(source) && isConditionSource(other);
    if (other !== source && !share) removeConnection(session, other, target);
  }
}
