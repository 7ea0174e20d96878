import type { ContainerEntry } from '#core/containers/containerHost';
import { Budget } from './budget';

export const budgetPanel: ContainerEntry[] = [{ container: Budget, interfaceSwitch: 'BUDGETS' }];
