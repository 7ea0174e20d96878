import type { ContainerEntry } from '#core/containers/containerHost';
import { budgetPanel } from './budget/panel';
import { loansPanel } from './loans/panel';
import { sinkingFundPanel } from './sinking-fund/panel';

/** What the planning area loads, each named in its own folder. Its tab shows as soon as there is something to show. */
export const fiscalPanels: ContainerEntry[] = [...budgetPanel, ...loansPanel, ...sinkingFundPanel];
