import { Platform } from '#core/constants';
import { UiEvents } from '#core/elements/uiEvents';
import { bindBridge, controlWindow, hasSystemTitleBar } from '#core/hostBridge';
import { WindowClosing } from './windowClosing';
import type { WindowDragging } from './windowDragging';

const byId = (id: string) => document.getElementById(id);

/** The window's own buttons, the way each system has them. */
export class WindowControls {
  /** The system draws its own elsewhere. */
  private hasMacButtons = false;
  private readonly unsubscribers: (() => void)[] = [];
  private isFullscreen = false;
  private readonly closing = new WindowClosing();

  constructor(private readonly dragging: WindowDragging) {}

  async show(): Promise<void> {
    UiEvents.onClick('#winClose, #macWindowClose', () => this.closing.close());
    this.closing.watch();
    UiEvents.onClick('#winMin, #macWindowMinimise', () => controlWindow('min'));
    UiEvents.onClick('#winMax', () => controlWindow('max'));
    UiEvents.onClick('#macWindowFullscreen', ({ altKey }) => {
      if (this.isFullscreen) controlWindow('exit-fullscreen');
      else controlWindow(altKey ? 'max' : 'enter-fullscreen');
    });
    if (await hasSystemTitleBar()) return;
    this.hasMacButtons = Platform.OS === 'macOS';
    if (this.hasMacButtons) {
      byId('topBar')!.classList.add('has-mac-controls');
      // Above everything, dialogs included.
      document.body.append(byId('macWindowControls')!);
    } else {
      byId('windowsIcons')!.hidden = false;
    }
  }

  /** The host tells the present state at once, and every later one. */
  watch(): void {
    const stops = [
      bindBridge('win', 'onMaximisedChange')?.((isMaximised) => showMaximised(isMaximised)),
      this.hasMacButtons && bindBridge('win', 'onFullscreenChange')?.((isFullscreen) => this.showFullscreen(isFullscreen)),
    ];
    for (const stop of stops) if (stop) this.unsubscribers.push(stop);
  }

  destroy(): void {
    for (const unsubscribe of this.unsubscribers) unsubscribe();
    this.closing.stop();
    if (this.hasMacButtons) byId('macWindowControls')?.remove();
  }

  private showFullscreen(isFullscreen: boolean): void {
    this.isFullscreen = isFullscreen;
    this.dragging.isFullscreen = isFullscreen;
    if (isFullscreen) this.dragging.cancel();
    byId('macWindowControls')!.hidden = false;
    (byId('macWindowMinimise') as HTMLButtonElement).disabled = isFullscreen;
    const button = byId('macWindowFullscreen')!;
    button.dataset.fullscreen = String(isFullscreen);
    button.ariaLabel = isFullscreen ? 'Exit full screen' : 'Enter full screen';
  }
}

function showMaximised(isMaximised: boolean): void {
  const button = byId('winMax');
  if (!button) return;
  button.dataset.maximised = String(isMaximised);
  button.ariaLabel = isMaximised ? 'Restore window' : 'Maximise window';
}
