import type { StepAction } from '../steps/stepActions';
import type { TourStep } from '../steps/tourStep';
import { getNextSectionIndex, getSectionKey, getSteps } from '../tourCatalogue';
import type { TourView } from '../view/tourView';
import { TourUsage, type TourPlace } from './tourUsage';

/** Brings the workspace to what a step talks about. */
export interface StepRoutines {
  runStepAction(action: StepAction): Promise<void>;
  closeTransientPanels(): void;
}

const failedStep = 'The next part could not be opened. Try again, or exit the tour.';

/** From step to step, one at a time: whoever presses Next twice means it once. */
export class TourWalk {
  readonly steps: readonly TourStep[];
  private index = 0;
  private isMoving = false;
  private isOver = false;
  /** It may still be at work when the user has had enough. */
  private running: Promise<unknown> = Promise.resolve();

  constructor(
    readonly scope: string,
    readonly source: string,
    private readonly view: TourView,
    private readonly routines: StepRoutines,
    /** Whatever has come between the demo and its figures meanwhile. */
    private readonly refresh: () => void,
  ) {
    this.steps = getSteps(scope);
  }

  get place(): TourPlace {
    return { source: this.source, scope: this.scope, steps: this.steps, index: this.index };
  }

  get isAtEnd(): boolean {
    return this.index === this.steps.length - 1;
  }

  get isFree(): boolean {
    return !this.isMoving && !this.isOver;
  }

  /** Rejects when the step can't be shown. */
  async begin(): Promise<void> {
    await this.open(0, true);
  }

  async next(): Promise<void> {
    if (!this.isFree || this.isAtEnd) return;
    TourUsage.wentOn(this.place);
    await this.go(this.index + 1);
  }

  async previous(): Promise<void> {
    if (!this.isFree || this.index === 0) return;
    TourUsage.wentBack(this.place);
    await this.go(this.index - 1);
  }

  async skipSection(): Promise<void> {
    const next = getNextSectionIndex(this.steps, this.index, this.scope);
    if (!this.isFree || next < 0) return;
    TourUsage.skippedSection(this.place, getSectionKey(this.steps[this.index], this.scope));
    await this.go(next);
  }

  async startOver(): Promise<void> {
    if (!this.isFree) return;
    TourUsage.restarted(this.place);
    await this.go(0);
  }

  /** Settles once no routine of a step touches the workspace any more. */
  async stop(): Promise<void> {
    this.isOver = true;
    await this.running.catch(() => {});
  }

  private async go(index: number): Promise<void> {
    this.isMoving = true;
    this.view.lock(true);
    try {
      await this.open(index);
    } catch (failure) {
      if (this.isOver) return;
      console.warn('Unable to show a step of the product tour.', failure);
      // What the words on show are about may have been put away already.
      await this.run(this.index).catch(() => {});
      if (!this.isOver) this.view.say(failedStep);
    } finally {
      this.isMoving = false;
    }
    if (this.isOver) return;
    this.view.lock(false);
    this.view.position();
    this.view.focusControls();
  }

  private async open(index: number, isInstant = false): Promise<void> {
    await this.run(index);
    if (this.isOver) return;
    this.index = index;
    this.view.renderStep(this.steps, index, this.scope, isInstant);
    TourUsage.viewed(this.place);
  }

  private async run(index: number): Promise<void> {
    this.running = this.routines.runStepAction(this.steps[index].action);
    await this.running;
    if (!this.isOver) this.refresh();
  }
}
