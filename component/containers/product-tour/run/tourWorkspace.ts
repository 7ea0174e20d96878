import { HalfTyped } from '#containers/shared-ui/unfinished/halfTyped';
import { EventBus } from '#core/eventBus';
import type { TourSandbox } from '../sandbox/tourSandbox';
import { withoutAnimations } from './animationsDone';
import { patience } from './patience';
import { WorkspacePresentation } from './workspacePresentation';

/** Somebody who leaves wants to go on. */
const longestReturnMs = 1200;

export type Sandbox = Pick<TourSandbox, 'load' | 'enter' | 'leave' | 'syncTourPresentationState'>;

/** The user's workspace, lent to one tour. Whatever changes hands does so behind a cover. */
export class TourWorkspace {
  /** From before the loading screen, which takes the focus away. */
  private readonly presentation = new WorkspacePresentation();
  private isLent = false;
  private lending: Promise<void> = Promise.resolve();

  constructor(private readonly sandbox: Sandbox) {}

  lend(): Promise<void> {
    this.presentation.capture();
    HalfTyped.interrupt();
    this.isLent = true;
    EventBus.set('ProductTour:Active', true);
    this.sandbox.enter();
    const drawn = patience();
    this.lending = withoutAnimations(async () => {
      await EventBus.emitAsync('Interface:Changed');
      if (!this.isLent) return;
      document.getElementById('restFilterOptions')?.click();
      await drawn(refreshWorkspace());
      if (!this.isLent) return;
      await drawn(EventBus.emitAsync('TransactionGraphs:SelectView', { view: 'cashflow', animate: false, refreshGraph: true }));
    });
    return this.lending;
  }

  /** Nothing to do when the tour never got as far as this. */
  async giveBack(closePanels: () => void): Promise<void> {
    if (!this.isLent) return;
    await this.lending.catch(() => {});
    try {
      // What fades out only now would take along what is opened next.
      await withoutAnimations(async () => closePanels());
    } finally {
      if (this.isLent) EventBus.set('ProductTour:Restoring', true);
      this.sandbox.leave();
    }
    try {
      const drawn = patience(longestReturnMs);
      await withoutAnimations(async () => {
        await EventBus.emitAsync('Interface:Changed');
        await this.presentation.restore(drawn);
        await drawn(refreshWorkspace({ isRestored: true }));
      });
      this.presentation.scroll();
    } finally {
      this.endTour();
    }
  }

  giveBackAtOnce(): void {
    this.sandbox.leave();
    this.endTour();
  }

  focus(): void {
    this.presentation.focus();
  }

  private endTour(): void {
    if (!this.isLent) return;
    this.isLent = false;
    EventBus.set('ProductTour:Restoring', false);
    EventBus.set('ProductTour:Active', false);
    HalfTyped.goOn();
  }
}

/** Lets every area read the stores again. */
async function refreshWorkspace({ isRestored = false } = {}): Promise<void> {
  EventBus.emit('Financial:ServerSummaryUpdated');
  EventBus.emit('Portfolio:Change');
  EventBus.emit('MainAccount:Change');
  await Promise.all([
    EventBus.emitAsync('Financial:SpendingList', { productTourRestore: isRestored, refreshRestEasy: isRestored }),
    EventBus.emitAsync('RestEasy:Change', { localOnly: isRestored }),
    EventBus.emitAsync('Loans:Change'),
  ]);
}
