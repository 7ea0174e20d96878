import { workspaceShown } from '#core/charts/workspaceShown';
import { Container } from '#core/containers/container';
import { EventBus, type Remover } from '#core/eventBus';
import { UserState } from '#core/state/userState';
import type { TourLaunchOptions, TourRunner } from './run/tourRunner';

declare module '#core/eventBus' {
  interface Topics {
    'ProductTour:Start': { scope?: string; source?: string } | undefined;
  }
}

/** The guided tours. Most people never take one, so nearly all of it comes with the first. */
export class ProductTour extends Container {
  static override readonly containerId = 'ProductTour';

  private runner: Promise<TourRunner> | null = null;
  private isGone = false;
  private unsubscribe: Remover = () => {};

  override onInit(): void {
    this.unsubscribe = EventBus.subscribe('ProductTour:Start', (options) => this.start(options));
    // The welcome offers the tour, once the start has done with its own reading.
    if (!UserState.HAS_SEEN_INTRO) void workspaceShown().then(() => this.load().catch(() => {}));
  }

  override onDestroy(): void {
    this.isGone = true;
    this.unsubscribe();
    void this.runner?.then((runner) => runner.destroy());
  }

  private async start(options?: TourLaunchOptions): Promise<void> {
    if ((await EventBus.emitAsync('Workspace:LeaveWork', { endsPage: false })).includes(false)) return;
    try {
      const runner = await this.load();
      if (!this.isGone) await runner.startTour(options);
    } catch (failure) {
      console.warn('The product tour could not be fetched.', failure);
      const message = 'A part of Lumeto is missing. Restart Lumeto, then try again.';
      EventBus.emit('Notification:Show', { tone: 'error', title: 'Product tour unavailable', message });
    }
  }

  private load(): Promise<TourRunner> {
    this.runner ??= import('./run/createTour').then(({ createTour }) => createTour());
    return this.runner;
  }
}
