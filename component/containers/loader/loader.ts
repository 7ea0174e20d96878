import { offerClosing } from '#containers/shared-ui/closeButton';
import { loadContainers, type LoaderStatus } from '#core/containers/containerHost';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus } from '#core/eventBus';
import { requestWindowResize } from '#core/hostBridge';
import { warmFadeEngine } from '#core/motion/fadeEngine';
import { nextFrame, reducedMotion } from '#core/motion/motion';
import { LoaderPage, type ErrorReport, type LoaderContext } from './loaderPage';
import { LoadingBar } from './loadingBar';
import { LoadingLogoAnimation } from './loadingLogoAnimation';
import { fadeOpacity, setOpacity } from './opacity';
import { graphRevealLeadMs, revealTiming } from './revealTiming';

interface LoaderDisplayOptions {
  context?: LoaderContext;
  fadeIn?: boolean;
  /** Draws the logo again although this is no cold start. */
  replayLogo?: boolean;
}

const { wait } = UiEvents;

/**
 * The cover over everything that isn't ready yet. It has a page but no object:
 * there is one in a window, and its state outlives its element.
 */
export abstract class Loader {
  static readonly containerId = 'Loader';
  static readonly selector = 'loader-container';
  static readonly registry = [{ container: Loader, name: 'Loader' }];

  static readonly loadingLogoFadeDuration = 260;
  static readonly resizeSettleDelay = 70;
  static readonly resizeStartFallbackMs = 100;

  /** Every show, removal, reveal and error state takes the next value; steps of an older one stop. */
  private static hideToken = 0;
  private static coldStartCompleted = false;
  private static replayLogo = false;
  private static removing = false;
  private static preservingBackdrop = false;
  private static motionQuery: MediaQueryList | null = null;
  private static cancelLogoReveal = () => {};
  private static readonly bar = new LoadingBar();

  static initStatusSubscription(): void {
    EventBus.subscribe('Loader:Status', (status) => this.handleStatus(status));
  }

  static async toggle(show: boolean, options: LoaderDisplayOptions = {}): Promise<void> {
    await (show ? this.show(options) : this.remove());
  }

  /** Draws the logo out, gives the window its workspace size and uncovers the workspace. */
  static async revealWorkspace({ resize = true } = {}): Promise<void> {
    const token = await this.startRemoval(true);
    if (token === null) return;
    await wait(LoadingLogoAnimation.getRemainingIntroDuration());
    if (token !== this.hideToken) return;

    this.bar.hide(0, 100);
    LoadingLogoAnimation.startOutro();
    await wait(LoadingLogoAnimation.getOutroDuration());
    if (token !== this.hideToken) return;
    setOpacity(LoaderPage.logo, 0);
    this.bar.remove();

    if (resize) await Promise.all([this.resizeToWorkspace(), this.resizeStarted()]);
    await nextFrame();
    if (token !== this.hideToken) return;

    this.preservingBackdrop = false;
    const faded = this.fadeOut(token, 0, this.prefersStillness ? 150 : 280);
    if (!resize) await faded;
  }

  /** The maintenance screen. It lasts until the next show: nothing behind it is fit to go back to. */
  static async showErrorState(status: ErrorReport): Promise<void> {
    if (!(await this.takeOver())) return;
    LoaderPage.show(LoaderPage.context ?? 'workspace');
    LoadingLogoAnimation.start(false);
    setOpacity(LoaderPage.logo, 1);
    this.bar.setProgress(status.progress ?? 100);
    this.bar.remove();
    LoaderPage.showError(status);
    void offerClosing(LoaderPage.cover!);
  }

  private static async show({ context = 'workspace', fadeIn = false, replayLogo = false }: LoaderDisplayOptions) {
    const alreadyShowing = LoaderPage.isVisible && !this.removing && LoadingLogoAnimation.startedAt !== null;
    if (!(await this.takeOver())) return;

    this.replayLogo = replayLogo;
    LoaderPage.clearError();
    LoaderPage.show(context);
    if (alreadyShowing) return;
    const duration = this.prefersStillness ? 0 : 220;
    const covered = fadeIn ? fadeOpacity(LoaderPage.cover, 0, 1, { duration, easing: 'ease-out' }) : undefined;

    LoadingLogoAnimation.reset();
    setOpacity(LoaderPage.logo, 0);
    this.bar.prepare();
    this.bar.setProgress(0, 'Loading');
    if (context === 'workspace') {
      this.queueLogoReveal();
    } else {
      setOpacity(LoaderPage.logo, 1);
      this.bar.show();
      this.startLogo();
    }
    await covered?.finished.catch(() => {});
  }

  private static async remove(): Promise<void> {
    const token = await this.startRemoval(false);
    if (token === null) return;
    await wait(LoadingLogoAnimation.getRemainingIntroDuration());
    if (token !== this.hideToken) return;
    const { animated } = LoadingLogoAnimation;
    void this.fadeOut(token, LoadingLogoAnimation.startOutro(), animated ? 280 : 150);
  }

  /** Stops whatever runs and claims the screen; false when it can't be had or somebody newer wants it. */
  private static async takeOver(): Promise<boolean> {
    this.cancelPending();
    this.removing = false;
    this.preservingBackdrop = false;
    const token = ++this.hideToken;
    EventBus.set('Loader:Active', true);
    return (await this.ensureHost()) && token === this.hideToken;
  }

  /** Gives the removal's token, or null when there is nothing to remove. */
  private static async startRemoval(preserveBackdrop: boolean): Promise<number | null> {
    if (!LoaderPage.cover || this.removing || LoaderPage.showsError) return null;
    this.removing = true;
    this.preservingBackdrop = preserveBackdrop;
    this.cancelPending();
    const token = ++this.hideToken;
    await this.ensureHost();
    await warmFadeEngine();
    if (token !== this.hideToken) return null;

    if (LoadingLogoAnimation.startedAt === null) this.startLogo();
    this.coldStartCompleted = true;
    setOpacity(LoaderPage.logo, 1);
    return token;
  }

  /** Settles once the cover has faded or a newer step has taken over. */
  private static async fadeOut(token: number, delay: number, duration: number): Promise<void> {
    if (delay > graphRevealLeadMs) {
      await wait(delay - graphRevealLeadMs);
      return this.fadeOut(token, graphRevealLeadMs, duration);
    }
    const { cover } = LoaderPage;
    if (!cover || token !== this.hideToken) return;

    EventBus.emit('Loader:RevealStart', revealTiming(delay, duration));
    const easing = 'cubic-bezier(0.645, 0.045, 0.355, 1)';
    fadeOpacity(cover, Number(getComputedStyle(cover).opacity), 0, { delay, duration, easing });
    await wait(delay + duration);
    if (token !== this.hideToken) return;
    LoadingLogoAnimation.reset();
    cover.closest(this.selector)?.remove();
    this.removing = false;
    this.preservingBackdrop = false;
    EventBus.set('Loader:Active', false);
  }

  private static handleStatus(status: LoaderStatus): void {
    if (status === 'Start') {
      this.bar.cancelHide();
      if (!LoaderPage.isVisible) return this.bar.prepare();
      this.bar.setProgress(0, 'Loading');
      return this.bar.show();
    }
    if (typeof status !== 'object' || status === null) return;
    if ('state' in status || status.name === 'Error') {
      void this.resizeToWorkspace().then(() => this.showErrorState(status));
      return;
    }
    const done = status.name === 'Done';
    if (!done && LoaderPage.isVisible) this.bar.show();
    this.bar.setProgress(status.progress, done ? 'Done' : `Loading: ${status.name}`);
    if (done && LoaderPage.isVisible && LoaderPage.context !== 'product-tour') this.bar.hide();
  }

  /** The logo waits until the window has stopped changing size. */
  private static queueLogoReveal(): void {
    let loadingLogoRevealTimer: number | undefined;
    const reveal = () => {
      this.cancelLogoReveal();
      this.startLogo();
      const way = { duration: this.loadingLogoFadeDuration, easing: 'ease-out' };
      fadeOpacity(LoaderPage.logo, 0, 1, way);
      this.bar.fadeIn(way);
    };
    const restart = () => {
      window.clearTimeout(loadingLogoRevealTimer);
      loadingLogoRevealTimer = window.setTimeout(reveal, this.resizeSettleDelay);
    };
    this.cancelLogoReveal = () => {
      window.clearTimeout(loadingLogoRevealTimer);
      window.removeEventListener('resize', restart);
    };
    window.addEventListener('resize', restart);
    restart();
  }

  private static startLogo(): void {
    LoadingLogoAnimation.start((this.replayLogo || !this.coldStartCompleted) && !this.prefersStillness);
  }

  private static cancelPending(): void {
    this.cancelLogoReveal();
    this.bar.cancelHide();
  }

  /** False when the page can't be loaded; the loader can't show that of itself. */
  private static async ensureHost(): Promise<boolean> {
    const find = () => document.querySelector<HTMLElement & { ready?: Promise<void> }>(this.selector);
    if (!find()) await loadContainers(this.registry);
    try {
      await find()?.ready;
    } catch {
      return false;
    }
    return LoaderPage.cover !== null;
  }

  private static async resizeToWorkspace(): Promise<void> {
    try {
      await requestWindowResize({ animate: true, isLogin: false });
    } catch {
      console.warn('Workspace resize did not complete before reveal.');
    }
  }

  private static resizeStarted(): Promise<void> {
    return new Promise((resolve) => {
      const settle = () => {
        window.clearTimeout(timer);
        window.removeEventListener('resize', settle);
        resolve();
      };
      const timer = window.setTimeout(settle, this.resizeStartFallbackMs);
      window.addEventListener('resize', settle);
    });
  }

  private static get prefersStillness(): boolean {
    if (!this.motionQuery) {
      this.motionQuery = reducedMotion;
      this.motionQuery.addEventListener('change', ({ matches }) => matches && this.calmDown());
    }
    return this.motionQuery.matches;
  }

  private static calmDown(): void {
    if (!LoaderPage.logo || LoadingLogoAnimation.startedAt === null) return;
    LoadingLogoAnimation.start(false);
    if (this.removing && !this.preservingBackdrop) void this.fadeOut(++this.hideToken, 0, 150);
  }
}
