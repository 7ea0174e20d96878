/*
 * Checks the connection on a timer and, while there is none, lays a cover over the window and
 * keeps focus and keys inside it. Timers, window events and the bus all lead to verifyConnection,
 * which hands its answer to setBlocked; that one changes the state, the page lock and the cover
 * together and announces the change. The key and focus handlers act only while isBlocked is true.
 * onInit starts the listening and the first timer, and onDestroy undoes timers, listeners and
 * lock.
 */
import { Container } from '#core/containers/container';
import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import { controlWindow, explainOutage, isOnline } from '#core/hostBridge';
import { PageLock } from './pageLock';

declare module '#core/eventBus' {
  interface Topics {
    /** The network is lost, or somebody suspects so. */
    'Network:Offline': void;
    'Network:Restored': void;
  }
}

const cover = () => document.getElementById('noConnectionBlocker');
const closeButton = () => document.getElementById('noConnectionClose');

/** The cover itself has the focus until somebody wants its button. */
function takeFocus(): void {
  if (!cover()?.contains(document.activeElement)) cover()?.focus();
}

/** Covers the window while there is no network: nearly everything in it needs the server. */
export class NoConnection extends Container {
  static override readonly containerId = 'NoConnection';

  static readonly offlineRetryMs = 2500;
  /**
   * Both the wait before the first check and the time a suspected loss gets to pass.
   */
  static readonly offlineConfirmMs = 5000;
  static readonly onlineVerifyMs = 15000;
  static readonly hideAnimationMs = 180;

  /** Null until the first check has answered. */
  private isBlocked: boolean | null = null;
  private isChecking = false;
  private monitorTimer: number | undefined;
  private offlineConfirmTimer: number | undefined;
  private blockerHideTimer: number | undefined;
  private readonly page = new PageLock('no-connection-container');
  private readonly listening = new AbortController();
  private unsubscribe = () => {};

  override onInit(): void {
    this.attachListeners();
    this.scheduleCheck(NoConnection.offlineConfirmMs);
  }

  override onDestroy(): void {
    for (const timer of [this.monitorTimer, this.offlineConfirmTimer, this.blockerHideTimer]) window.clearTimeout(timer);
    this.listening.abort();
    this.unsubscribe();
    this.page.release();
  }

  private attachListeners(): void {
    const { signal } = this.listening;
    // While blocked there is nothing left to confirm, so only the next retry is set anew.
    const suspectLoss = () => {
      if (this.isBlocked) this.scheduleCheck(NoConnection.offlineRetryMs);
      else this.confirmLoss();
    };
    this.unsubscribe = EventBus.subscribe('Network:Offline', suspectLoss);
    window.addEventListener('offline', suspectLoss, { signal });
    window.addEventListener('online', () => void this.verifyConnection({ allowBlock: false }), { signal });
    // Capture on the window comes before handlers further in, so stopping the event there keeps it
    // from the rest of the page.
    window.addEventListener('keydown', (event) => this.holdKey(event), { capture: true, signal });
    document.addEventListener('focusin', (event) => this.holdFocus(event), { capture: true, signal });
    closeButton()?.addEventListener('click', () => controlWindow('close'), { signal });
  }

  private scheduleCheck(delay: number): void {
    window.clearTimeout(this.monitorTimer);
    this.monitorTimer = window.setTimeout(() => void this.verifyConnection(), delay);
  }

  private confirmLoss(): void {
    // Each new suspicion starts the wait again: with events at 0 and 3000 ms, this timer fires at
    // 8000.
    window.clearTimeout(this.offlineConfirmTimer);
    const check = () => void this.verifyConnection();
    this.offlineConfirmTimer = window.setTimeout(check, NoConnection.offlineConfirmMs);
  }

  /** The platform's own "online" may come too early, so it never blocks by itself. */
  private async verifyConnection({ allowBlock = true } = {}): Promise<void> {
    // A second call is dropped, as the running check schedules the next one itself.
    if (this.isChecking) return;
    this.isChecking = true;
    // This check answers the suspicion, so the one still waiting isn't needed.
    window.clearTimeout(this.offlineConfirmTimer);
    const online = await isOnline({ trustNavigatorState: false });
    if (!online) this.explain(await explainOutage());
    // Coming from the online event, a failed check only starts the wait of 5000 ms; a timed check
    // blocks at its first failure.
    if (!online && !allowBlock && !this.isBlocked) this.confirmLoss();
    else this.setBlocked(!online);
    this.isChecking = false;
    this.scheduleCheck(this.isBlocked ? NoConnection.offlineRetryMs : NoConnection.onlineVerifyMs);
  }

  private setBlocked(blocked: boolean): void {
    if (blocked === this.isBlocked) {
      if (!blocked) return;
      // Elements may have been added since the last check; locking again takes them in.
      this.page.lock();
      takeFocus();
      return;
    }
    // Set before the emit below: this container listens to Network:Offline too, and has to find
    // itself blocked already.
    this.isBlocked = blocked;
    document.body.dataset.network_status = blocked ? 'offline' : 'online';
    if (blocked) this.show();
    else this.hide();
    EventBus.emit(blocked ? 'Network:Offline' : 'Network:Restored');
  }

  /** Nobody should look for their Wi-Fi when it is Lumeto's own server that doesn't answer. */
  private explain(outage: string): void {
    cover()?.classList.toggle('isOwnOutage', Boolean(outage));
    write('noConnectionEyebrow', outage ? 'Not Ready' : 'No Connection');
    write('noConnectionMessage', outage || 'Internet connection is required. Please reconnect to Wi-Fi.');
  }

  private show(): void {
    window.clearTimeout(this.blockerHideTimer);
    this.page.lock();
    const element = cover();
    if (!element) return;
    // The fading animation fills forwards, so its opacity of 0 would outlast it and keep the cover
    // invisible.
    for (const animation of element.getAnimations()) animation.cancel();
    element.ariaHidden = 'false';
    element.style.display = 'grid';
    requestAnimationFrame(takeFocus);
  }

  private hide(): void {
    window.clearTimeout(this.blockerHideTimer);
    this.page.release();
    const element = cover();
    if (!element) return;
    element.ariaHidden = 'true';
    // When the first check finds the network working, there is no cover to fade.
    if (getComputedStyle(element).display === 'none') return;
    const duration = NoConnection.hideAnimationMs;
    element.animate({ opacity: [1, 0], transform: ['none', 'translateY(6px)'] }, { duration, easing: 'ease-in', fill: 'forwards' });
    this.blockerHideTimer = window.setTimeout(() => {
      if (!this.isBlocked) element.style.display = 'none';
    }, duration + 40);
  }

  /** Whoever is typing when the cover comes must not close the window by it: only Tab leads to the button. */
  private holdKey(event: KeyboardEvent): void {
    if (!this.isBlocked) return;
    const isPress = event.key === 'Enter' || event.key === ' ';
    // A key held down since before the cover came sends repeats, which don't count as a press.
    if (event.target === closeButton() && isPress && !event.repeat) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (event.key === 'Tab') closeButton()?.focus();
    else takeFocus();
  }

  private holdFocus(event: FocusEvent): void {
    if (!this.isBlocked || cover()?.contains(event.target as Node)) return;
    event.stopImmediatePropagation();
    takeFocus();
  }
}
