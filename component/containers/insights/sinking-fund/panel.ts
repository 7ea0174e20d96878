import type { ContainerEntry } from '#core/containers/containerHost';
import { SinkingFund } from './sinking-fund';

export const sinkingFundPanel: ContainerEntry[] = [{ container: SinkingFund, interfaceSwitch: 'SINKING_FUND' }];
