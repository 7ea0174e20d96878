import { DialogKeyboard } from '#containers/shared-ui/dialogKeyboard';
import { workspaceUncovered } from '#containers/shared-ui/workspaceUncovered';
import { Platform } from '#core/constants';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus } from '#core/eventBus';
import { LumetoService } from '#core/service/lumetoService';
import { UserState } from '#core/state/userState';
import { drawLogo, playExit } from './introMotion';

declare module '#core/eventBus' {
  interface Topics {
    /** The whole tour, on example data. */
    'ProductTour:Start': { scope?: string; source?: string } | undefined;
  }
}

type IntroState = 'hidden' | 'visible' | 'closing';

/** The first welcome, over the workspace until it has been answered once. */
export class Intro extends Container {
  static override readonly containerId = 'Intro';

  private readonly lumetoService = new LumetoService();
  private readonly keyboard = new DialogKeyboard();
  private readonly backdrop: HTMLElement;
  private readonly dialog: HTMLElement;
  private readonly logo: Element;
  private readonly skipButton: HTMLButtonElement;
  private readonly tourButton: HTMLButtonElement;
  private isCompletingIntro = false;
  private isClosingIntro = false;

  constructor(host: HTMLElement) {
    super(host);
    this.backdrop = host.querySelector('#introContainer')!;
    this.dialog = host.querySelector('#introDialog')!;
    this.logo = host.querySelector('#introLogo')!;
    this.skipButton = host.querySelector('#introSkipButton')!;
    this.tourButton = host.querySelector('#introStartTourButton')!;
  }

  override onInit(): void {
    UiEvents.onClick('#introSkipButton', () => this.completeIntro());
    UiEvents.onClick('#introStartTourButton', () => this.startProductTour());
    UiElement.getId('introDocsShortcut').text(`${Platform.CONTROL_KEY} + D`);
    this.offerGuides();
    if (!UserState.HAS_SEEN_INTRO) this.open();
  }

  override onDestroy(): void {
    this.keyboard.release();
  }

  /** What leads to a guide shows once that guide is part of the workspace. */
  private offerGuides(): void {
    for (const element of this.backdrop.querySelectorAll<HTMLElement>('[data-needs]')) {
      void customElements.whenDefined(element.dataset.needs!).then(() => {
        element.hidden = false;
        if (element === this.tourButton) this.skipButton.classList.remove('button-primary');
      });
    }
  }

  private open(): void {
    this.setState('visible');
    new UiElement(this.backdrop).fadeIn(100, 'flex', 0, null, false);
    const uncovered = workspaceUncovered();
    drawLogo(this.logo, uncovered);
    void uncovered.then(() => {
      if (this.backdrop.dataset.introState !== 'visible') return;
      this.keyboard.take(this.backdrop, this.tourButton.hidden ? this.skipButton : this.tourButton);
    });
  }

  private setState(state: IntroState): void {
    this.backdrop.dataset.introState = state;
    this.backdrop.inert = state !== 'visible';
    this.backdrop.ariaHidden = String(state !== 'visible');
  }

  private setUsable(usable: boolean): void {
    for (const button of [this.skipButton, this.tourButton]) button.disabled = !usable;
  }

  private async completeIntro(): Promise<void> {
    if (this.isCompletingIntro) return;
    this.isCompletingIntro = true;
    this.setUsable(false);
    try {
      const { success, message } = await this.lumetoService.markIntroSeen();
      if (!success) throw new Error(message || 'Unable to save intro.');
      UserState.HAS_SEEN_INTRO = true;
      await this.closeIntro();
      void celebrate();
    } catch (failure) {
      console.warn('Unable to save intro completion.', failure);
      this.setUsable(true);
      this.skipButton.focus();
    } finally {
      this.isCompletingIntro = false;
    }
  }

  /** The tour's end, not its start, counts as having seen the intro. */
  private async startProductTour(): Promise<void> {
    if (this.isCompletingIntro || this.isClosingIntro) return;
    this.isCompletingIntro = true;
    this.setUsable(false);
    try {
      UserState.HAS_SEEN_INTRO = false;
      await this.closeIntro();
      EventBus.emit('ProductTour:Start');
    } catch (failure) {
      console.warn('Unable to start product tour.', failure);
      this.setUsable(true);
    } finally {
      this.isCompletingIntro = false;
    }
  }

  private async closeIntro(): Promise<void> {
    if (this.isClosingIntro) return;
    this.isClosingIntro = true;
    this.keyboard.release();
    this.setState('closing');
    await playExit(this.backdrop, this.dialog);
    this.setState('hidden');
    this.backdrop.style.display = 'none';
    this.isClosingIntro = false;
  }
}

/** Its code comes with the one occasion for it. */
async function celebrate(): Promise<void> {
  const { Confetti } = await import('#core/motion/confetti');
  await Confetti.burstBottomCentre({ area: { width: 100, height: 100 }, particleCount: 220 });
}
