import { Container } from '#core/container';

/** The strip between the overview and the ledger. */
export class ToolBar extends Container {
  static override readonly containerId = 'ToolBar';
}
