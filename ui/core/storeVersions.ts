import type { ResourceName, ResourceVersions } from '#domain/resources';

/** The resources whose data the page keeps whole in its stores. */
export const storedResources = ['config', 'cards', 'budgets', 'transactions', 'sinkingFunds', 'portfolio', 'merchantMap'] as const;

export type StoredResource = (typeof storedResources)[number];

const appliedVersions: ResourceVersions = {};

/**
 * Remembers that the stores now hold the data of these resources. The versions are those from before the read:
 * one that rose meanwhile must still count as news.
 */
export function noteApplied(names: readonly ResourceName[], versions: ResourceVersions): void {
  for (const name of names) appliedVersions[name] = versions[name] ?? 0;
}

/** Per resource, the version whose data the stores hold. */
export function getAppliedVersions(): ResourceVersions {
  return { ...appliedVersions };
}

/** Never read since the page started: what the store shows is only its empty start. */
export function isUnread(name: StoredResource): boolean {
  return !(name in appliedVersions);
}
