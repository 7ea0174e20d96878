import type { ContainerEntry } from '#core/containers/containerHost';

export const loansPanel: ContainerEntry[] = [];
