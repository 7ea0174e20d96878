import type { ResourceName, ResourceVersions } from '#domain/resources';

const applied: ResourceVersions = {};
/** Own changes whose turn has not come: one before them is still missing. */
const ownChanges: Partial<Record<ResourceName, number[]>> = {};

/**
 * Remembers that the page now shows these resources. The versions are those from before they were read: one that
 * rose meanwhile must still count as news.
 */
export function noteApplied(names: readonly ResourceName[], versions: ResourceVersions): void {
  for (const name of names) applied[name] = Math.max(getAppliedVersion(name), Number(versions[name]) || 0);
}

/**
 * Remembers a change that the page made itself and shows already. Every change raises a version by one, so a version
 * that was left out belongs to a change made elsewhere: the page is only as new as the last one before it.
 */
export function noteOwnChange(name: ResourceName, version: number): void {
  const own = [...(ownChanges[name] ?? []), version];
  while (own.includes(getAppliedVersion(name) + 1)) applied[name] = getAppliedVersion(name) + 1;
  ownChanges[name] = own.filter((later) => later > getAppliedVersion(name));
}

/** The version whose data the page shows; 0 when it has none. */
export function getAppliedVersion(name: ResourceName): number {
  return applied[name] ?? 0;
}

/** Not read since the page started: a store then shows only its empty start. */
export function isUnread(name: ResourceName): boolean {
  return !(name in applied);
}

/** The store no longer tells what the server holds, until it has been read again. */
export function forgetRead(name: ResourceName): void {
  delete applied[name];
  delete ownChanges[name];
}

/** For tests, which share one page. */
export function forgetApplied(): void {
  for (const name of Object.keys(applied) as ResourceName[]) forgetRead(name);
}
