import { isUserBusy } from '#containers/shared-ui/unfinished/userBusy';
import { EventBus, type Remover } from '#core/eventBus';
import { bindBridge } from '#core/hostBridge';
import { pause } from '#core/motion/motion';
import type { LumetoService } from '#core/service/lumetoService';
import { getStored } from '#core/state/storage';
import { UserState } from '#core/state/userState';

declare module '#core/eventBus' {
  interface Topics {
    'Review:Open': void;
    'Review:DismissPrompt': void;
    'Review:SessionReady': void;
  }
}

const idStart = 'review-prompt:';
const lookMs = 1000;
const isToastShown = () => document.querySelector('#notificationToast.is-visible') !== null;
const shared = { eyebrow: 'Review Lumeto', duration: 0 } as const;

/** Asks for a review, once in a session and never again after a no; leads there at once when a link asks for it. */
export class ReviewPrompt {
  #isReady = false;
  #isDismissing = false;
  readonly #removers: (Remover | undefined)[];

  constructor(
    private readonly service: LumetoService,
    openReview: () => void,
  ) {
    this.#removers = [
      EventBus.subscribe('Review:Open', openReview),
      EventBus.subscribe('Review:SessionReady', () => this.#start(openReview)),
      EventBus.subscribe('Notification:DismissEntry', (id) => id.startsWith(idStart) && this.#dismiss()),
      EventBus.subscribe('Review:DismissPrompt', () => this.#dismiss()),
      bindBridge('reviewLink', 'onOpen')?.(() => void (this.#isReady && this.#openPending(openReview))),
    ];
  }

  stop(): void {
    this.#isReady = false;
    for (const remove of this.#removers) remove?.();
  }

  get #isDismissed(): boolean {
    return UserState.CONFIG.notifications?.reviewPromptDismissed === true;
  }

  async #start(openReview: () => void): Promise<void> {
    if (this.#isReady) return;
    this.#isReady = true;
    const userId = getStored('userId');
    if ((await this.#openPending(openReview)) || this.#isDismissed || !userId) return;
    const reply = await this.service.ask('GET /api/reviews/mine').catch(() => null);
    // It would take the place of a warning, or disturb.
    while (reply?.shouldPrompt === true && (isUserBusy() || isToastShown())) await pause(lookMs);
    if (reply?.shouldPrompt !== true || !this.#isReady || this.#isDismissed || getStored('userId') !== userId) return;
    EventBus.emit('Notification:Toast', {
      ...shared,
      id: idStart + userId,
      title: 'Leave us a review!',
      message: 'Tell us about your experience with Lumeto.',
      tone: 'info',
      actionLabel: 'Review Lumeto',
      actionEvent: 'Review:Open',
    });
  }

  /** True when a link has brought the user here for a review. */
  async #openPending(openReview: () => void): Promise<boolean> {
    const isPending = (await bindBridge('reviewLink', 'takePending')?.().catch(() => false)) === true;
    if (isPending) openReview();
    return isPending;
  }

  async #dismiss(): Promise<void> {
    if (!this.#isReady || this.#isDismissing || this.#isDismissed) return;
    this.#isDismissing = true;
    const notifications = { reviewPromptDismissed: true };
    const reply = await this.service.insert({ feature_flag: { notifications } }, 'config').catch(() => null);
    this.#isDismissing = false;
    if (!this.#isReady) return;
    if (reply?.success === true) {
      UserState.CONFIG = { ...UserState.CONFIG, notifications: { ...UserState.CONFIG.notifications, ...notifications } };
      return;
    }
    EventBus.emit('Notification:Toast', {
      ...shared,
      title: 'Review reminder could not be dismissed',
      message: 'Your choice could not be saved. Try again to stop future reminders.',
      tone: 'error',
      actionLabel: 'Try again',
      actionEvent: 'Review:DismissPrompt',
    });
  }
}
