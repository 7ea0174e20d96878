import type { ContainerEntry } from '#core/containers/containerHost';
import { Loans } from './loans';

export const loansPanel: ContainerEntry[] = [{ container: Loans, interfaceSwitch: 'LOANS' }];
