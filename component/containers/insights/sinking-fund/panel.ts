import type { ContainerEntry } from '#core/containers/containerHost';

export const sinkingFundPanel: ContainerEntry[] = [];
